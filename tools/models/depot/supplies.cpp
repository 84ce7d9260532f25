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

// A flag on a pole, two metres high, that hangs in soft folds.
ModelPlan Flag(std::string_view name, const Paint& cloth) {
    SmallModel flag(name, "gnrc");
    flag.Add(kWhite, Tube({0, 0, 0}, {0, 0, 2.1f}, 0.02f, 0.015f, 8).Smooth());
    flag.Add(kAmber, Ellipsoid({0, 0, 2.12f}, {0.035f, 0.035f, 0.035f}, 8));
    constexpr int kFolds = 8;
    constexpr float kLength = 1.1f;
    const auto edge = [&](int fold, float height) {
        const float way = static_cast<float>(fold) / kFolds;
        return Vec3{way * kLength, 0.09f * way * std::sin(way * 9), height - 0.12f * way * way};
    };
    for (int fold = 0; fold < kFolds; ++fold) {
        const Ring strip = {edge(fold, 1.35f), edge(fold + 1, 1.35f), edge(fold + 1, 2.05f), edge(fold, 2.05f)};
        flag.Add(cloth, Polygon(strip) + Polygon({strip.rbegin(), strip.rend()}));
    }
    AddPickupZone(flag);
    return flag;
}

}  // namespace

ModelPlan BlueFlag() { return Flag("blueflag", kSeaBlue); }
ModelPlan RedFlag() { return Flag("redflag", kRed); }
ModelPlan PaleFlag() { return Flag("paleflag", kWhite); }

// A low round plinth. Whoever carries a flag walks up to it.
ModelPlan FlagStand() {
    SmallModel stand("flagstand", "gnrc");
    stand.Add(kIron, Lathe({{0.9f, -0.2f}, {0.9f, 0.05f}, {0.8f, 0.1f}, {0, 0.1f}}, 20).Smooth(40));
    stand.Add(kAmber, Lathe({{0.3f, 0.1f}, {0.3f, 0.13f}, {0, 0.13f}}, 16).Smooth(40));
    stand.AddTrigger(GpmVolumeKind::kContact, Box({-0.8f, -0.8f, 0}, {0.8f, 0.8f, 1.1f}));
    return stand;
}

// A mast over a ring of sandbags, open to the front. Who stands about it takes it over.
ModelPlan Outpost() {
    SmallModel post("outpost", "gnrc");
    post.AddBlock(kWhite, SurfaceKind::kMetal, Tube({0, 0, -0.5f}, {0, 0, 7}, 0.08f, 0.05f, 8).Smooth());
    for (int bag = 1; bag < 12; ++bag) {
        const Mesh wall = BevelledBox({1.8f, -0.52f, -0.3f}, {2.2f, 0.52f, 0.8f}, 0.12f);
        post.AddBlock(kKhaki, SurfaceKind::kDirt, wall.Turned(Axis::kZ, 30.0f * static_cast<float>(bag)));
    }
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
    const auto triangle = [](float half, float depth) {
        return Slab({{-half, 1.3f + 0.55f * half}, {half, 1.3f + 0.55f * half}, {0, 1.3f - 1.1f * half}}, -depth, depth)
            .Turned(Axis::kZ, 90);
    };
    sign.AddBlock(kDarkWood, SurfaceKind::kWood, Beam({-0.05f, 0, -0.4f}, {-0.05f, 0, 1.55f}, 0.04f));
    sign.Add(kRed, triangle(0.36f, 0.012f));
    sign.Add(kWhite, triangle(0.17f, 0.018f));
    return sign;
}

}  // namespace models
