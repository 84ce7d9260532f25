// tools/models/plants.cpp
//
// Trees, whose crown is a part of its own, and the plants that the terrain scatters.
#include "tools/models/recipes.h"
#include "tools/noise.h"

namespace models {
namespace {

struct Clump {
    Vec3 centre;
    float radius;
};

constexpr Clump kOakClumps[] = {
    {{0.1f, 0, 6.5f}, 1.9f},       {{1.9f, 0.5f, 5}, 1.6f},     {{-1.7f, 1, 5.2f}, 1.65f},
    {{-0.7f, -1.9f, 4.8f}, 1.55f}, {{0.4f, 2.1f, 4.5f}, 1.35f}, {{1.3f, -1.6f, 5.7f}, 1.35f},
};

// A wood is many trees at once, so the player's choice of less detail must act on them. Whatever he chooses, the game
// keeps a model's last level for what is no larger than the size before it: so trees have one more, which is never
// seen, and those from this one on are blots with a stem.
constexpr int kFirstFarTree = 3;

// Sprays of leaves stand out of a clump on all sides and fray its outline. From afar a few large ones will do.
Mesh SpraysOn(const Clump& clump, const Level& level, uint32_t seed) {
    constexpr int kSprays = 30;
    constexpr float kGoldenAngle = 137.5f;
    Mesh sprays;
    const bool is_far = level.index == 2;
    for (int i = 0; i < kSprays; i += is_far ? 6 : 1) {
        const float size = clump.radius * ((is_far ? 1.3f : 0.95f) + 0.3f * WhiteNoise(i, 0, seed));
        const Mesh card = Card(size, size).Moved({0, 0, -size / 2}).Turned(Axis::kY, 30 + 45 * WhiteNoise(i, 1, seed));
        sprays += card.Turned(Axis::kZ, 360 * WhiteNoise(i, 2, seed))
                      .Moved({0, 0, 0.86f * clump.radius})
                      .Turned(Axis::kY, 15 + 125.0f * i / kSprays)
                      .Turned(Axis::kZ, kGoldenAngle * i);
    }
    return sprays.Moved(clump.centre);
}

// Three crossed pictures, cut round what they show: the card takes as long over their empty corners as over the rest.
// The terrain draws plants at half their height, and keeps the fewer of them the more vertices they have. The pictures
// reach into the ground, for their lowest tenth is empty.
ModelPlan Tuft(std::string_view name, const Paint& paint, float width, float height, const std::vector<Vec2>& outline) {
    ModelPlan tuft(name, "gnrc");
    const Mesh cards = Card(width, 2 * height, outline).Moved({0.1f * width, 0, -0.22f * height}).Around(Axis::kZ, 3);
    tuft.AddLevels({0}).front().Add(paint, cards.WithEachCorner([](Corner& c) { c.normal = {0, 0, 1}; }));
    return tuft;
}

// A palm's leaf along +x: it leaves the crown at that slope, arches over, and has a leaflet to each side at every step.
Mesh Frond(float length, float degrees) {
    constexpr int kSteps = 9;
    Mesh left;
    Vec3 at = {};
    for (int step = 0; step < kSteps; ++step) {
        const float along = float(step) / kSteps, reach = length * (0.1f + 0.55f * along * (1 - along));
        const Vec3 next = at + Turned({length / kSteps, 0, 0}, Axis::kY, 75 * along - degrees - 15);
        left += Polygon({at, next, next + Vec3{0.1f, reach, -0.45f * reach}});
        at = next;
    }
    return (left + left.InsideOut()).BothSides();
}

// What stands up from a broken trunk.
Mesh Splinters(float radius) {
    Mesh splinters = Tube({0, 0, -0.01f}, {0, 0, 0.02f}, radius, radius, 8);
    for (int i = 0; i < 7; ++i) {
        const Vec3 foot = Turned({0.62f * radius, 0, 0}, Axis::kZ, 51.0f * i);
        const Vec3 tip = foot * 1.2f + Vec3{0, 0, radius * (0.6f + 1.8f * WhiteNoise(i, 0, 3))};
        splinters += Tube(foot, tip, 0.36f * radius, 0.02f * radius, 4);
    }
    return splinters;
}

}  // namespace

ModelPlan Pine() {
    constexpr int kTiers = 9;
    constexpr float kHeight = 11;
    constexpr float kShortOfWrapping = 0.96f;  // else the picture's solid top row shows as specks along the hem
    ModelPlan pine("pine", "tree");
    const int crown = pine.AddPart({.pivot = {0, 0, 2.2f}});
    for (Level& level : pine.AddLevels({70, 30, 8, 1, 0})) {
        if (level.index >= kFirstFarTree) {
            const Mesh cone = Lathe({{2.4f, 2.2f}, {0, kHeight}}, 5, 2);  // in the picture's upper half, which is dense
            level.Add(kPineBoughs, cone.WithEachCorner([](Corner& c) { c.uv.v *= 0.5f; }).ShadedFrom({}), crown);
            if (level.index == kFirstFarTree) level.Add(kBark, Tube({0, 0, -0.6f}, {0, 0, 2.6f}, 0.42f, 0.2f, 4));
            continue;
        }
        level.Add(kBark,
                  Lathe({{0.42f, -0.6f}, {0.27f, 0.4f}, {0.2f, 3}, {0.02f, kHeight - 0.6f}}, level.Sides(10)).Smooth());
        for (int tier = 0; tier < kTiers; ++tier) {
            const float up = float(tier) / (kTiers - 1);
            const float radius = 3.2f - 2.55f * up, depth = 2.3f - 0.9f * up, top = 4.3f + (kHeight - 4.3f) * up;
            std::vector<Vec2> slope = {{radius, -depth}, {0.45f * radius, -0.58f * depth}, {0, 0}};
            if (level.index == 2) slope.erase(slope.begin() + 1);  // nobody sees it curve
            const Mesh skirt = Lathe(slope, level.Sides(12), 4 - tier / 4).WithEachCorner([](Corner& c) {
                c.uv.v *= kShortOfWrapping;
            });
            const Mesh placed = skirt.Turned(Axis::kZ, 47.0f * tier).Moved({0, 0, top}).Roughened(0.1f * radius, tier);
            level.Add(kPineBoughs, placed.ShadedFrom({0, 0, top - 1.5f * depth}), crown);
        }
    }
    pine.AddSolid(SurfaceKind::kWood, Tube({0, 0, 0}, {0, 0, 8}, 0.32f, 0.1f, 6));
    pine.AddFender(0.5f, 4);
    pine.AddScreen(SurfaceKind::kFoliage, Lathe({{0, 2.4f}, {2.5f, 2.4f}, {0, kHeight}}, 6), crown);
    return pine;
}

ModelPlan Oak() {
    constexpr Vec3 kFork = {0.1f, 0, 2.5f}, kHeart = {0, 0, 4.2f};
    ModelPlan oak("oak", "tree");
    const int crown = oak.AddPart({.pivot = kFork});
    for (Level& level : oak.AddLevels({60, 24, 5, 1, 0})) {
        if (level.index >= kFirstFarTree) {
            if (level.index == kFirstFarTree) level.Add(kBark, Tube({0, 0, -0.6f}, {0, 0, 3.5f}, 0.45f, 0.35f, 4));
            level.Add(kLeafMass, Ellipsoid({0, 0, 5.5f}, {3.6f, 3.6f, 2.9f}, 6).ShadedFrom({0, 0, 3.4f}), crown);
            continue;
        }
        // From afar the clumps are larger for the sprays that they have lost.
        const bool is_far = level.index == 2;
        const Vec3 share = is_far ? Vec3{1.1f, 1.1f, 0.95f} : Vec3{0.86f, 0.86f, 0.73f};
        const Mesh trunk =
            Lathe({{0.75f, -0.6f}, {0.44f, 0.35f}, {0.35f, 1.3f}, {0.38f, 2.5f}, {0, 3.2f}}, level.Sides(12));
        level.Add(kBark, trunk.Smooth().Roughened(0.07f, 5));
        for (uint32_t seed = 0; const Clump& clump : kOakClumps) {
            const Mesh mass =
                Ellipsoid(clump.centre, share * clump.radius, level.Sides(is_far ? 8 : 12)).Roughened(0.25f, 9);
            level.Add(kLeafMass, mass.ShadedFrom(kHeart), crown);
            level.Add(kLeafSpray, SpraysOn(clump, level, ++seed).ShadedFrom(kHeart), crown);
            const Mesh branch =
                Tube(kFork - Vec3{0.05f, 0, 0.4f}, clump.centre, 0.22f, 0.06f, is_far ? 3 : level.Sides(6));
            level.Add(kBark, branch.Smooth(95), crown);
        }
    }
    oak.AddSolid(SurfaceKind::kWood, Tube({0, 0, 0}, {0, 0, 3.2f}, 0.48f, 0.36f, 6));
    oak.AddFender(0.6f, 3.2f);
    oak.AddScreen(SurfaceKind::kFoliage, Ellipsoid({0, 0, 5.5f}, {3.1f, 3.1f, 2.5f}, 8), crown);
    return oak;
}

// The parts are those that the class "palm" knows: stump, upper trunk and crown, then the splinters that a break
// leaves on the stump, under the upper trunk and on top of it.
ModelPlan Palm() {
    constexpr Vec3 kLowBreak = {0.12f, 0, 1.7f}, kHighBreak = {0.75f, 0, 6.9f}, kHeart = {0.8f, 0, 7.3f};
    ModelPlan palm("palm", "psec");
    const int trunk = palm.AddPart({}), crown = palm.AddPart({});
    const int on_stump = palm.AddPart({}), under_trunk = palm.AddPart({}), on_trunk = palm.AddPart({});
    for (Level& level : palm.AddLevels({50, 0})) {
        const int sides = level.Sides(10);
        level.Add(kBark, (Tube({0, 0, -0.6f}, {0.02f, 0, 0.4f}, 0.42f, 0.25f, sides) +
                          Tube({0.02f, 0, 0.4f}, kLowBreak, 0.25f, 0.21f, sides))
                             .Smooth());
        level.Add(kBark,
                  (Tube(kLowBreak, {0.36f, 0, 4.4f}, 0.21f, 0.17f, sides) +
                   Tube({0.36f, 0, 4.4f}, kHighBreak, 0.17f, 0.15f, sides))
                      .Smooth(),
                  trunk);
        level.Add(kBark, Tube(kHighBreak, kHeart, 0.15f, 0.26f, sides).Smooth(), crown);
        level.Add(kDarkWood, Ellipsoid({0.24f, 0, -0.2f}, {0.14f, 0.14f, 0.16f}, 6).Around(Axis::kZ, 4).Moved(kHeart),
                  crown);
        const Mesh fronds = Frond(3.1f, 5).Around(Axis::kZ, 7) +
                            Frond(2.7f, 38).Turned(Axis::kZ, 25).Around(Axis::kZ, 6) +
                            Frond(1.9f, 68).Turned(Axis::kZ, 50).Around(Axis::kZ, 3);
        level.Add(kLeafMass, fronds.Moved(kHeart), crown);
        level.Add(kKhaki, Splinters(0.2f).Moved(kLowBreak), on_stump);
        level.Add(kKhaki, Splinters(0.2f).Turned(Axis::kX, 180).Moved(kLowBreak), under_trunk);
        level.Add(kKhaki, Splinters(0.14f).Moved(kHighBreak), on_trunk);
    }
    palm.AddSolid(SurfaceKind::kWood, Tube({0, 0, 0}, kLowBreak, 0.3f, 0.23f, 6));
    palm.AddFender(0.5f, kLowBreak.z);
    palm.AddSolid(SurfaceKind::kWood, Tube(kLowBreak, kHighBreak, 0.23f, 0.19f, 6), trunk);
    palm.AddScreen(SurfaceKind::kWood, Ellipsoid(kHeart, {0.6f, 0.6f, 0.5f}, 6), crown);
    palm.offsets = {kLowBreak, kHighBreak};
    return palm;
}

ModelPlan Stump() {
    ModelPlan stump("stump", "gnrc");
    Level& level = stump.AddLevels({0}).front();
    level.Add(kBark,
              Lathe({{0.75f, -0.6f}, {0.44f, 0.35f}, {0.38f, 0.8f}, {0, 0.8f}}, 12).Smooth().Roughened(0.05f, 5));
    level.Add(kKhaki, Splinters(0.35f).Moved({0, 0, 0.78f}));
    stump.AddSolid(SurfaceKind::kWood, Tube({0, 0, 0}, {0, 0, 0.8f}, 0.48f, 0.38f, 6));
    return stump;
}

// It lies half in the ground.
ModelPlan Boulder() {
    ModelPlan boulder("boulder", "tree");
    const auto stone = [](int sides) { return Ellipsoid({0, 0, 0.6f}, {1.3f, 0.9f, 0.8f}, sides); };
    for (Level& level : boulder.AddLevels({30, 6, 0})) {
        const int sides = level.index == 0 ? 12 : level.index == 1 ? 8 : 5;
        level.Add(kMossyRock, stone(sides).Roughened(0.24f, 4));
    }
    boulder.AddSolid(SurfaceKind::kStone, stone(6));
    return boulder;
}

ModelPlan Grass() {
    return Tuft("grass", kGrassBlades, 2, 0.72f, {{0.02f, 0.89f}, {0.9f, 0.89f}, {0.94f, 0.05f}, {0.1f, 0.05f}});
}

ModelPlan Bush() {
    return Tuft("bush", kBushLeaves, 1.9f, 1.45f, {{0.11f, 0.88f}, {0.99f, 0.88f}, {0.79f, 0.05f}, {0.1f, 0.05f}});
}

}  // namespace models
