// tools/models/ordnance.cpp
#include "tools/models/ordnance.h"

#include "tools/models/gun_parts.h"
#include "tools/models/recipes.h"
#include "tools/models/view_rig.h"

namespace models {
namespace {

Mesh Upright(Vec3 foot, float height, float radius, int sides) {
    return Tube(foot, foot + Vec3{0, 0, height}, radius, radius, sides).Smooth();
}

Mesh ShellBody(int sides) {
    return Turning({{0, -0.16f}, {0.01f, -0.16f}, {0.012f, -0.06f}, {0.03f, 0.02f}, {0.026f, 0.08f}, {0, 0.14f}}, sides,
                   {});
}

// Moves what `add_shape` adds.
void AddAt(Level& level, Vec3 place, void (*add_shape)(Level&, int), int sides) {
    const size_t first = level.pieces.size();
    add_shape(level, sides);
    for (Piece& piece : std::span(level.pieces).subspan(first)) piece.mesh = piece.mesh.Moved(place);
}

// The charges have their origin in the middle of their underside here.

void SatchelShape(Level& level, int sides) {
    const Mesh strap = Box({-0.094f, 0.05f, -0.002f}, {0.094f, 0.075f, 0.084f});
    level.Add(kKhaki, BevelledBox({-0.09f, -0.13f, 0}, {0.09f, 0.13f, 0.08f}, 0.018f));
    level.Add(kLeather, strap.BothSides());
    level.Add(kGunMetal,
              Box({-0.03f, -0.025f, 0.08f}, {0.03f, 0.025f, 0.1f}) + Upright({0.02f, 0, 0.1f}, 0.07f, 0.002f, 4));
    level.Add(kRed, Upright({-0.012f, 0, 0.1f}, 0.006f, 0.007f, sides));
}

void ClaymoreShape(Level& level, int) {
    const Mesh wing = Box({-0.018f, 0, 0.07f}, {0.018f, 0.11f, 0.16f}).Turned(Axis::kZ, 10);
    const Mesh leg = Rod({{-0.06f, 0.08f, 0}, {-0.014f, 0.08f, 0.075f}, {0.03f, 0.08f, 0}}, 0.003f, 4);
    level.Add(kDarkOlive, wing.BothSides());
    level.Add(kIron, leg.BothSides() + Box({-0.012f, -0.012f, 0.16f}, {0.012f, 0.012f, 0.175f}));
    level.Add(kAmber, Box({-0.02f, 0, 0.108f}, {0.02f, 0.07f, 0.12f}).Turned(Axis::kZ, 10).BothSides());
}

void MineShape(Level& level, int sides) {
    level.Add(kOlive, Lathe({{0, 0}, {0.14f, 0}, {0.14f, 0.05f}, {0.11f, 0.07f}, {0, 0.07f}}, 2 * sides).Smooth(30));
    level.Add(kGunMetal, Upright({0, 0, 0.07f}, 0.018f, 0.055f, sides));
}

ModelPlan Loose(std::string_view name, void (*add_shape)(Level&, int)) {
    ModelPlan plan(name, "gnrc");
    add_shape(plan.AddLevels({0}).front(), 8);
    return plan;
}

// It can be shot at, but is in nobody's way.
ModelPlan Laid(std::string_view name, void (*add_shape)(Level&, int), SurfaceKind surface) {
    ModelPlan plan = Loose(name, add_shape);
    const Bounds bounds = plan.levels.front().Whole().Extent();
    plan.AddScreen(surface, Box(bounds.min, bounds.max));
    return plan;
}

}  // namespace

void AddKnife(Level& level, int sides) {
    const auto forward = [](const Mesh& upright) { return upright.Turned(Axis::kY, 55); };
    level.Add(kRubber, forward(Upright({0, 0, -0.06f}, 0.11f, 0.014f, sides)));
    level.Add(kGunMetal, forward(Box({-0.028f, -0.008f, 0.05f}, {0.028f, 0.008f, 0.058f})));
    level.Add(kSteel,
              forward(Plate(
                  0.002f, {{-0.014f, 0.058f}, {0.016f, 0.058f}, {0.016f, 0.17f}, {-0.01f, 0.23f}, {-0.014f, 0.18f}})));
}

void AddMissileLauncher(Level& level, int sides) {
    const Vec3 axis = {0, 0, kBore + 0.015f};
    level.Add(kOlive, Turning({{0, -0.6f}, {0.048f, -0.6f}, {0.048f, 0.5f}, {0, 0.5f}}, sides, axis));
    for (const float x : {-0.62f, 0.44f})
        level.Add(kRubber, Turning({{0, x}, {0.062f, x}, {0.062f, x + 0.08f}, {0, x + 0.08f}}, sides, axis));
    level.Add(kAmber, Turning({{0.05f, 0.3f}, {0.05f, 0.33f}}, sides, axis));
    level.Add(kGunMetal, Grip() + BevelledBox({-0.03f, -0.02f, 0.025f}, {0.28f, 0.02f, 0.05f}, 0.006f));
    level.Add(kRubber, Grip().Moved({0.22f, 0, 0}));

    if (sides >= kCloseUpSides) {
        level.Add(kWhite, Turning({{0, -0.05f}, {0.034f, -0.05f}, {0.034f, 0.36f}, {0, 0.45f}}, sides, axis),
                  kViewMagazine);
    }

    // An open frame to look through, beside the tube.
    const Mesh bar = Box({0.16f, -0.022f, 0.018f}, {0.166f, 0.022f, 0.022f});
    level.Add(kGunMetal, bar.Around(Axis::kX, 4).Moved({0, 0.075f, kSightLine}) +
                             Box({0.14f, 0.03f, 0.1f}, {0.19f, 0.08f, 0.116f}));
}

void AddMortar(Level& level, int sides) {
    const Vec3 foot = {0.05f, 0.06f, -0.35f}, mouth = {0.42f, 0.06f, 0.22f};
    const Vec3 along = Unit(mouth - foot);
    level.Add(kOlive, Tube(foot, mouth, 0.036f, 0.036f, sides).Smooth());
    level.Add(kRubber, Tube(mouth - along * 0.03f, mouth + along * 0.002f, 0.041f, 0.041f, sides).Smooth());
    level.Add(kKhaki, Tube(foot + along * 0.36f, foot + along * 0.54f, 0.04f, 0.04f, sides).Smooth());
    level.Add(kGunMetal, Upright(foot - Vec3{0, 0, 0.03f}, 0.03f, 0.1f, sides) + Grip() +
                             Rod({{0, 0, 0.03f}, foot + along * 0.42f}, 0.012f, sides));
    if (sides < kCloseUpSides) return;

    // The shell that he loads, as it lies in the mouth.
    const Frame in_mouth = {mouth - along * 0.15f, Facing(along, {0, 0, 1})};
    level.Add(kDarkOlive, in_mouth * ShellBody(sides), kViewMagazine);
}

void AddFlare(Level& level, int sides) {
    level.Add(kRed, Upright({0, 0, -0.07f}, 0.2f, 0.016f, sides));
    level.Add(kWhite, Upright({0, 0, 0.13f}, 0.03f, 0.018f, sides));
}

void AddStone(Level& level, int) { level.Add(kKhaki, Ellipsoid({}, {0.042f, 0.034f, 0.038f}, 7).Roughened(0.005f, 3)); }

void AddSatchel(Level& level, int sides) { AddAt(level, {0.09f, 0.1f, -0.04f}, SatchelShape, sides); }
void AddClaymore(Level& level, int sides) { AddAt(level, {0.03f, 0.1f, -0.11f}, ClaymoreShape, sides); }
void AddMine(Level& level, int sides) { AddAt(level, {0.09f, 0.11f, -0.03f}, MineShape, sides); }

void AddDetonator(Level& level, int sides) {
    level.Add(kDarkOlive, BevelledBox({-0.018f, -0.02f, -0.05f}, {0.018f, 0.02f, 0.075f}, 0.005f));
    level.Add(kRed, Upright({0, -0.005f, 0.075f}, 0.01f, 0.009f, sides));
    level.Add(kSteel, Upright({0.008f, 0.013f, 0.075f}, 0.09f, 0.002f, 4));
}

// His hand closes round its lower part.
void AddRadio(Level& level, int sides) {
    level.Add(kOlive, BevelledBox({-0.018f, -0.017f, -0.07f}, {0.018f, 0.014f, 0.055f}, 0.005f) +
                          BevelledBox({-0.02f, -0.032f, 0.05f}, {0.022f, 0.032f, 0.16f}, 0.006f));
    level.Add(kRubber,
              Box({-0.022f, -0.022f, 0.07f}, {0, 0.022f, 0.11f}) + Upright({0, 0.018f, 0.16f}, 0.16f, 0.004f, sides));
    level.Add(kAmber, Box({-0.022f, -0.022f, 0.122f}, {0, 0.022f, 0.142f}));
}

ModelPlan Shell() {
    return Loose("shell", [](Level& level, int sides) {
        const Mesh fin = Plate(0.002f, {{-0.16f, 0.008f}, {-0.1f, 0.008f}, {-0.13f, 0.03f}, {-0.16f, 0.03f}});
        level.Add(kDarkOlive, ShellBody(sides));
        level.Add(kIron, fin.Around(Axis::kX, 4));
    });
}

ModelPlan BurningFlare() {
    return Loose("flarelit", [](Level& level, int sides) {
        level.Add(kLampLight, Ellipsoid({}, {0.09f, 0.09f, 0.09f}, sides));
    });
}

ModelPlan ThrownStone() { return Loose("stonefly", AddStone); }
ModelPlan LaidSatchel() { return Laid("satchelset", SatchelShape, SurfaceKind::kCloth); }
ModelPlan LaidClaymore() { return Laid("claymoreset", ClaymoreShape, SurfaceKind::kMetal); }
ModelPlan LaidMine() { return Laid("mineset", MineShape, SurfaceKind::kMetal); }

}  // namespace models
