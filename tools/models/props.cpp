// tools/models/props.cpp
//
// Small things that stand about, and the lights of the sky.
#include "tools/models/recipes.h"

namespace models {
namespace {

constexpr Vec3 kStreetLight = {0.95f, 0, 4.2f};

// A square that turns to the camera.
ModelPlan SkySprite(std::string_view name, const Paint& paint, float size) {
    ModelPlan sprite(name, "gnrc");
    sprite.parts[0].faces_camera = true;
    sprite.AddLevels({0}).front().Add(paint, Card(size, size).Moved({0, 0, -size / 2}));
    return sprite;
}

}  // namespace

// It faces +x. The pane is a part of its own, so that it is heard to break.
ModelPlan GlazedWall() {
    ModelPlan wall("glazedwall", "bldg");
    const int pane = wall.AddPart({});
    const Mesh pier = Box({-0.2f, 0.8f, -0.6f}, {0.2f, 3, 2.5f});
    const Mesh blocks[] = {pier, pier.Mirrored(), Box({-0.2f, -0.8f, -0.6f}, {0.2f, 0.8f, 0.8f}),
                           Box({-0.2f, -0.8f, 2.1f}, {0.2f, 0.8f, 2.5f})};
    const Mesh glass = Box({-0.005f, -0.8f, 0.8f}, {0.005f, 0.8f, 2.1f});
    const Mesh frame = Box({-0.05f, 0.74f, 0.8f}, {0.05f, 0.8f, 2.1f}) + Box({-0.05f, 0, 2.04f}, {0.05f, 0.74f, 2.1f}) +
                       Box({-0.24f, 0, 0.8f}, {0.24f, 0.8f, 0.85f});

    Level& level = wall.AddLevels({0}).front();
    for (const Mesh& block : blocks) {
        level.Add(kStonework, block);
        wall.AddSolid(SurfaceKind::kStone, block);
    }
    level.Add(kWhite, frame.BothSides());
    level.Add(kRoofTiles, Box({-0.26f, -3.06f, 2.5f}, {0.26f, 3.06f, 2.58f}));
    level.Add(kWindowPane, glass, pane);
    wall.AddSolid(SurfaceKind::kGlass, glass, pane);
    return wall;
}

// Glass cracks only in models that the game knows by name (effects/scars/hits.cpp).
ModelPlan GlassShelter() {
    ModelPlan shelter("eurhr1", "bldg");
    const Mesh post = Box({-0.04f, 1.5f, -0.5f}, {0.04f, 1.58f, 2.4f});
    const Mesh roof = Box({-0.15f, -1.7f, 2.4f}, {1.4f, 1.7f, 2.48f});
    const Mesh glass = Box({-0.005f, -1.5f, 0.2f}, {0.005f, 1.5f, 2.4f});

    Level& level = shelter.AddLevels({0}).front();
    for (const Mesh& bar :
         {post, post.Mirrored(), post.Moved({1.25f, 0, 0}), post.Mirrored().Moved({1.25f, 0, 0}), roof}) {
        level.Add(kIron, bar);
        shelter.AddSolid(SurfaceKind::kMetal, bar);
    }
    const int pane = shelter.AddPart({});
    level.Add(kWindowPane, glass, pane);
    shelter.AddSolid(SurfaceKind::kGlass, glass, pane);
    shelter.points = {{"GLASS", {0, 0, 1.3f}}};
    return shelter;
}

ModelPlan Crate() {
    ModelPlan crate("crate", "gnrc");
    const Mesh post = Box({0.41f, 0.41f, 0}, {0.5f, 0.5f, 1});
    const Mesh rail = Box({0.41f, -0.41f, 0}, {0.5f, 0.41f, 0.09f});
    const Mesh brace = Box({0.46f, -0.58f, -0.04f}, {0.49f, 0.58f, 0.04f}).Turned(Axis::kX, 45).Moved({0, 0, 0.5f});
    const Mesh pane = Polygon({{0, -1, -1}, {0, 1, -1}, {0, 1, 1}, {0, -1, 1}}), lid = pane.Turned(Axis::kY, -90);
    for (Level& level : crate.AddLevels({8, 4, 0})) {
        // A dark box, on which the planks leave the frame free. Those of the lid lie lower, or their light wood would
        // show as a line along the top.
        if (level.index == 1) {
            const Mesh side = pane.Scaled({1, 0.49f, 0.5f}).Moved({0.49f, 0, 0.5f}),
                       flat_brace = pane.Scaled({1, 0.58f, 0.04f}).Turned(Axis::kX, 45).Moved({0.53f, 0, 0.5f});
            level.Add(kDarkWood,
                      (side + flat_brace).Around(Axis::kZ, 4) + lid.Scaled({0.49f, 0.49f, 1}).Moved({0, 0, 0.94f}));
            level.Add(kPlanks, pane.Scaled({1, 0.41f, 0.41f}).Moved({0.51f, 0, 0.5f}).Around(Axis::kZ, 4) +
                                   lid.Scaled({0.41f, 0.41f, 1}).Moved({0, 0, 0.97f}));
            continue;
        }
        level.Add(kPlanks, Box({-0.47f, -0.47f, 0}, {0.47f, 0.47f, 0.97f}));
        if (level.index == 0)
            level.Add(kDarkWood, (post + rail + rail.Moved({0, 0, 0.91f}) + brace).Around(Axis::kZ, 4));
    }
    crate.AddSolid(SurfaceKind::kWood, Box({-0.5f, -0.5f, 0}, {0.5f, 0.5f, 1}));
    return crate;
}

// Its sides have fallen outwards, one leans on what is left of the bottom.
ModelPlan BurstCrate() {
    ModelPlan heap("crate_x", "gnrc");
    const Mesh plank = Box({-0.09f, -0.46f, 0}, {0.09f, 0.46f, 0.03f});
    const Mesh rail = Box({-0.45f, -0.05f, 0.03f}, {0.45f, 0.05f, 0.08f});
    const auto side = [&](const Level& level, int planks) {
        if (level.index > 0) return Box({-0.46f, -0.46f, 0}, {-0.48f + 0.19f * planks, 0.46f, 0.03f});
        Mesh boards;
        for (int i = 0; i < planks; ++i)
            boards += plank.Turned(Axis::kZ, 3.0f * (i % 3 - 1)).Moved({-0.38f + 0.19f * i, 0.04f * (i % 2), 0});
        return boards;
    };
    const struct {
        int planks;
        float lean, heading;
        Vec3 place;
    } sides[] = {{5, 4, 12, {-0.05f, 0, 0}},
                 {4, -9, 80, {0.55f, 0.3f, 0.05f}},
                 {5, 14, 200, {-0.5f, -0.35f, 0.12f}},
                 {3, 38, 300, {0.05f, 0.25f, 0.3f}}};

    for (Level& level : heap.AddLevels({16, 0})) {
        for (const auto& [planks, lean, heading, place] : sides) {
            const auto laid = [&](const Mesh& mesh) {
                return mesh.Turned(Axis::kY, lean).Turned(Axis::kZ, heading).Moved(place);
            };
            level.Add(kPlanks, laid(side(level, planks)));
            level.Add(kDarkWood, laid(rail.Moved({0, 0.3f, 0}) + rail.Moved({0, -0.3f, 0})));
        }
    }
    heap.AddSolid(SurfaceKind::kWood, Box({-0.6f, -0.6f, 0}, {0.6f, 0.6f, 0.25f}));
    return heap;
}

ModelPlan Barrel() {
    ModelPlan barrel("barrel", "gnrc");
    for (Level& level : barrel.AddLevels({20, 6, 0})) {
        const int sides = level.Sides(18);
        level.Add(kRedPaint, Lathe({{0, 0}, {0.29f, 0}, {0.29f, 0.87f}, {0, 0.87f}}, sides).Smooth());
        if (level.index == 2) continue;
        const std::vector<Vec2> flat = {{0.305f, -0.01f}, {0.305f, 0.025f}},
                                rounded = {{0.275f, 0}, {0.305f, 0.005f}, {0.305f, 0.025f}, {0.275f, 0.03f}};
        const Mesh hoop = Lathe(level.index == 0 ? rounded : flat, sides).Smooth();
        for (const float z : {0.0f, 0.28f, 0.58f, 0.86f}) level.Add(kGunMetal, hoop.Moved({0, 0, z}));
        level.Add(kSteel, Tube({0.17f, 0, 0.87f}, {0.17f, 0, 0.89f}, 0.035f, 0.035f, 6));
    }
    barrel.AddSolid(SurfaceKind::kMetal, Tube({0, 0, 0}, {0, 0, 0.89f}, 0.31f, 0.31f, 8));
    barrel.AddFender(0.45f, 0.89f);
    return barrel;
}

ModelPlan LampPost() {
    ModelPlan post("lamppost", "gnrc");
    for (Level& level : post.AddLevels({60, 30, 0})) {
        const int sides = level.Sides(10);
        if (level.index == 2) {
            level.Add(kGunMetal, Lathe({{0.17f, -0.4f}, {0.055f, 1.05f}, {0.04f, 4.4f}}, sides).Smooth() +
                                     Tube({0, 0, 4.4f}, {0.93f, 0, 4.55f}, 0.045f, 0.045f, sides));
            level.Add(kDarkOlive, Lathe({{0.32f, 0}, {0, 0.28f}}, sides).Moved(kStreetLight));
            continue;
        }
        level.Add(
            kGunMetal,
            Lathe({{0.15f, -0.4f}, {0.15f, 0.12f}, {0.1f, 0.2f}, {0.09f, 0.95f}, {0.06f, 1.05f}, {0.04f, 4.1f}}, sides)
                .Smooth(40));
        level.Add(kGunMetal,
                  Rod({{0, 0, 4.05f}, {0.08f, 0, 4.4f}, {0.35f, 0, 4.62f}, {0.72f, 0, 4.62f}, {0.95f, 0, 4.42f}},
                      0.036f, sides)
                      .Smooth());
        level.Add(kDarkOlive,
                  Lathe({{0, 0.04f}, {0.32f, 0}, {0.12f, 0.14f}, {0.07f, 0.27f}, {0, 0.28f}}, level.Sides(14))
                      .Smooth(40)
                      .Moved(kStreetLight));
        level.Add(kWhite, Ellipsoid(kStreetLight, {0.12f, 0.12f, 0.1f}, sides));
    }
    post.AddSolid(SurfaceKind::kMetal, Tube({0, 0, 0}, {0, 0, 4.3f}, 0.13f, 0.07f, 4));
    post.AddFender(0.45f, 4);
    return post;
}

// What burns in a lamp post that stands in the same place.
ModelPlan StreetLight() {
    ModelPlan light("streetlight", "gnrc");
    for (Level& level : light.AddLevels({60, 0}))
        level.Add(kStreetLamp, Ellipsoid(kStreetLight, {0.13f, 0.13f, 0.11f}, level.Sides(10)));
    light.lamps.push_back({.position = kStreetLight - Vec3{0, 0, 0.2f},
                           .radius = 9,
                           .color = 0xFF605038,
                           .switched_by = SwitchOf(Finish::kStreetLamp)});
    return light;
}

ModelPlan Sun() { return SkySprite("msun", kSunDisc, 12); }
ModelPlan Moon() { return SkySprite("fmoon4", kMoonDisc, 6); }
ModelPlan SunGlare() { return SkySprite("mglare", kGlare, 56); }
ModelPlan Star() { return SkySprite("mstar", kStarPoint, 1.6f); }
ModelPlan PointOfLight() { return SkySprite("upl", kStarPoint, 2); }

}  // namespace models
