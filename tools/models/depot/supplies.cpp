// tools/models/depot/supplies.cpp
//
// What a soldier picks up by walking into it, and a minefield with its markers.
#include <cmath>

#include "tools/models/depot/framework.h"

namespace models {
namespace {

// It reaches up to his body, which never touches what is as low as these things are.
void AddPickupZone(ModelPlan& thing) {
    thing.AddTrigger(GpmVolumeKind::kContact, Box({-0.4f, -0.4f, 0}, {0.4f, 0.4f, 1.1f}));
    thing.points.push_back({"EFFECT", {0, 0, 0.4f}, {0, 0, 1}});
}

// A case with two straps.
SmallModel Case(std::string_view name, const Paint& paint, Vec3 half) {
    SmallModel box(name, "gnrc");
    box.Add(paint, BevelledBox({-half.x, -half.y, 0}, {half.x, half.y, 2 * half.z}, 0.02f));
    box.Add(
        kGunMetal,
        Box({-half.x - 0.006f, 0.7f * half.y, 0}, {half.x + 0.006f, 0.78f * half.y, 2 * half.z + 0.006f}).BothSides());
    AddPickupZone(box);
    return box;
}

// A mine that lies open, with a pennant beside it.
ModelPlan MineMarker(std::string_view name, float radius, const Paint& pennant) {
    SmallModel marker(name, "gnrc");
    marker.Add(kDarkOlive,
               Lathe({{radius, -0.05f}, {radius, 0.05f}, {0.5f * radius, 0.07f}, {0.3f * radius, 0.1f}, {0, 0.1f}}, 10)
                   .Smooth(40));
    marker.Add(kWhite, Beam({0, radius + 0.1f, -0.1f}, {0, radius + 0.1f, 0.7f}, 0.012f));
    marker.Add(pennant, Slab({{0, 0.48f}, {0.3f, 0.59f}, {0, 0.7f}}, radius + 0.095f, radius + 0.105f));
    return marker;
}

Mesh SignPost(float from, float to) { return Beam({-0.05f, 0, from}, {-0.05f, 0, to}, 0.04f); }

Mesh SignPlate(float half, float depth) {
    return Slab({{-half, 1.3f + 0.55f * half}, {half, 1.3f + 0.55f * half}, {0, 1.3f - 1.1f * half}}, -depth, depth)
        .Turned(Axis::kZ, 90);
}

// It flies from a pole at the origin, in soft folds, and is seen from both sides.
Mesh HangingCloth(float length, float bottom, float top) {
    constexpr int kFolds = 8;
    const auto edge = [&](int fold, float height) {
        const float way = static_cast<float>(fold) / kFolds;
        return Vec3{way * length, 0.09f * way * std::sin(way * 9), height - 0.12f * way * way};
    };
    Mesh cloth;
    for (int fold = 0; fold < kFolds; ++fold) {
        const Ring strip = {edge(fold, bottom), edge(fold + 1, bottom), edge(fold + 1, top), edge(fold, top)};
        cloth += Polygon(strip) + Polygon({strip.rbegin(), strip.rend()});
    }
    return cloth;
}

// On a pole two metres high.
ModelPlan Flag(std::string_view name, const Paint& cloth) {
    SmallModel flag(name, "gnrc");
    flag.Add(kWhite, Tube({0, 0, 0}, {0, 0, 2.1f}, 0.02f, 0.015f, 8).Smooth());
    flag.Add(kAmber, Ellipsoid({0, 0, 2.12f}, {0.035f, 0.035f, 0.035f}, 8));
    flag.Add(cloth, HangingCloth(1.1f, 1.35f, 2.05f));
    AddPickupZone(flag);
    return flag;
}

// A stone mound that rises out of the grass, with a ring in its team's colour. Whoever carries a flag walks up to it.
ModelPlan FlagStand(std::string_view name, const Paint& ring) {
    constexpr float kTop = 0.3f;
    SmallModel stand(name, "gnrc");
    stand.AddBlock(kConcrete, SurfaceKind::kStone, Tube({0, 0, -0.3f}, {0, 0, kTop}, 1.9f, 1.1f, 16));
    stand.Add(ring, Lathe({{0.95f, kTop}, {0.9f, kTop + 0.03f}, {0.6f, kTop + 0.03f}, {0.55f, kTop}}, 20));
    stand.AddTrigger(GpmVolumeKind::kContact, Box({-0.8f, -0.8f, 0}, {0.8f, 0.8f, 1.4f}));
    return stand;
}

// Three courses, each laid over the joints of the one below.
void AddSandbags(SmallModel& post) {
    constexpr int kBags = 18;
    const Mesh bag = BevelledBox({1.82f, -0.36f, 0}, {2.18f, 0.36f, 0.27f}, 0.09f);
    for (int course = 0; course < 3; ++course) {
        for (int number = 2; number < kBags - 1 - course % 2; ++number) {
            const float at = 360.0f / kBags * (static_cast<float>(number) + (course % 2 ? 0.5f : 0));
            const Paint& sack = (number + course) % 3 == 0 ? kCanvas : kKhaki;
            post.Add(sack, bag.Moved({0, 0, 0.25f * static_cast<float>(course) - 0.02f}).Turned(Axis::kZ, at));
        }
    }
    for (int wall = 1; wall < 11; ++wall) {
        const Mesh solid = Box({1.8f, -0.52f, -0.3f}, {2.2f, 0.52f, 0.78f});
        post.AddSolid(SurfaceKind::kDirt, solid.Turned(Axis::kZ, 30.0f * static_cast<float>(wall) + 15));
    }
}

}  // namespace

ModelPlan BlueFlag() { return Flag("blueflag", kSeaBlue); }
ModelPlan RedFlag() { return Flag("redflag", kRed); }
ModelPlan PaleFlag() { return Flag("paleflag", kWhite); }

ModelPlan BlueFlagStand() { return FlagStand("bluestand", kSeaBlue); }
ModelPlan RedFlagStand() { return FlagStand("redstand", kRed); }

// A signal mast over a ring of sandbags, open to the front. Who stands about it takes it over.
ModelPlan Outpost() {
    SmallModel post("outpost", "gnrc");
    post.AddBlock(kWhite, SurfaceKind::kMetal, Tube({0, 0, -0.5f}, {0, 0, 7}, 0.08f, 0.05f, 8).Smooth());
    post.Add(kWhite, Beam({0, -1.1f, 5.6f}, {0, 1.1f, 5.6f}, 0.03f));
    post.Add(kIron, Beam({0, -1.1f, 5.6f}, {0, 0, 6.6f}, 0.012f) + Beam({0, 1.1f, 5.6f}, {0, 0, 6.6f}, 0.012f));
    post.Add(kAmber, HangingCloth(1.3f, 5.8f, 6.8f));
    post.Add(kLampLight, Ellipsoid({0, 1.05f, 5.42f}, {0.09f, 0.09f, 0.13f}, 8));
    post.Add(kLampLight, Ellipsoid({0, -1.05f, 5.42f}, {0.09f, 0.09f, 0.13f}, 8));

    AddSandbags(post);
    post.AddBlock(kArmyPaint, SurfaceKind::kMetal, BevelledBox({-1.3f, -0.5f, 0}, {-0.8f, 0.5f, 0.7f}, 0.03f));
    post.Add(kGunMetal, BevelledBox({-1.2f, -0.25f, 0.7f}, {-0.9f, 0.25f, 0.98f}, 0.02f));
    post.Add(kIron, Tube({-1.05f, 0.2f, 0.98f}, {-1.05f, 0.2f, 2.3f}, 0.012f, 0.005f, 5));
    post.AddTrigger(GpmVolumeKind::kCaptureArea, Box({-5, -5, -1}, {5, 5, 3}));
    return post;
}

ModelPlan FirstAidBox() {
    SmallModel box = Case("aidbox", kWhite, {0.2f, 0.3f, 0.14f});
    box.Add(kSeaBlue, Box({-0.205f, -0.035f, 0.04f}, {0.205f, 0.035f, 0.24f}) +
                          Box({-0.205f, -0.1f, 0.105f}, {0.205f, 0.1f, 0.175f}) +
                          Box({-0.11f, -0.035f, 0.2f}, {0.11f, 0.035f, 0.285f}).Around(Axis::kZ, 4));
    return box;
}

ModelPlan AmmoBox() {
    SmallModel box = Case("ammobox", kArmyPaint, {0.24f, 0.38f, 0.18f});
    box.Add(kAmber, Box({-0.245f, -0.18f, 0.15f}, {0.245f, 0.18f, 0.22f}));
    return box;
}

ModelPlan WeaponCase() {
    SmallModel box = Case("guncase", kPlanks, {0.22f, 0.7f, 0.11f});
    const ModelPlan rifle = HeldWeapon("marksman");
    for (const Piece& piece : rifle.levels.front().pieces) {
        box.levels.front().pieces.push_back(
            {piece.paint, piece.mesh.Turned(Axis::kX, 90).Turned(Axis::kZ, 90).Moved({-0.04f, -0.2f, 0.25f}), 0});
    }
    return box;
}

ModelPlan DispatchCase() {
    SmallModel box = Case("dispatch", kLeather, {0.06f, 0.22f, 0.16f});
    box.Add(kSteel, Rod({{0, -0.07f, 0.32f}, {0, -0.05f, 0.37f}, {0, 0.05f, 0.37f}, {0, 0.07f, 0.32f}}, 0.01f, 6));
    return box;
}

// Only its markers are ever drawn. The mesh gives it its size, and shows an editor where the mines are.
ModelPlan Minefield() {
    const Point mines[] = {
        {"smlmarked", {4, 0, 0}},      {"smlmarked", {3.5f, 3, 0}},     {"smlmarked", {3.8f, -3.2f, 0}},
        {"small", {1.5f, 1.4f, 0}},    {"small", {1.2f, -1.8f, 0}},     {"lrgmarked", {0, 4.2f, 0}},
        {"lrgmarked", {-0.4f, -4, 0}}, {"large", {-1, 0, 0}},           {"small", {-2.6f, 2.3f, 0}},
        {"small", {-3, -2.4f, 0}},     {"smlmarked", {-4.4f, 0.3f, 0}},
    };
    SmallModel field("minefield", "lndm");
    for (const Point& mine : mines) {
        field.points.push_back(mine);
        field.Add(kRed, Tube(mine.position, mine.position + Vec3{0, 0, 0.1f}, 0.9f, 0.9f, 6));
    }
    return field;
}

ModelPlan SmallMineMarker() { return MineMarker("smallmine", 0.1f, kAmber); }
ModelPlan LargeMineMarker() { return MineMarker("largemine", 0.2f, kRed); }

ModelPlan MineSign() {
    SmallModel sign("minesign", "gnrc");
    sign.AddBlock(kDarkWood, SurfaceKind::kWood, SignPost(-0.4f, 1.55f));
    sign.Add(kRed, SignPlate(0.36f, 0.012f));
    sign.Add(kWhite, SignPlate(0.17f, 0.018f));
    return sign;
}

// Its post has snapped, and the upper part lies behind it.
ModelPlan BrokenMineSign() {
    constexpr float kBreak = 0.4f;
    const auto fallen = [](const Mesh& mesh) {
        return mesh.Moved({0, 0, -kBreak}).Turned(Axis::kY, -88).Turned(Axis::kZ, 25).Moved({-0.2f, 0, 0.07f});
    };
    SmallModel sign("minesign_x", "gnrc");
    sign.AddBlock(kDarkWood, SurfaceKind::kWood, SignPost(-0.4f, kBreak));
    sign.Add(kDarkWood, fallen(SignPost(kBreak, 1.55f)));
    sign.Add(kRed, fallen(SignPlate(0.36f, 0.012f)));
    sign.Add(kWhite, fallen(SignPlate(0.17f, 0.018f)));
    return sign;
}

}  // namespace models
