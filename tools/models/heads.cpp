// tools/models/heads.cpp
//
// The soldiers' heads.
#include "tools/models/faces.h"
#include "tools/models/soldier_parts.h"

namespace models {
namespace {

// The face's picture, laid on from the front.
Mesh WithFace(const Mesh& mesh) {
    return mesh.WithEachCorner([](Corner& corner) { corner.uv = PlaceInFace(corner.position); });
}

void AddHelmet(Level& level, const Kit& kit) {
    const std::vector<Vec2> dome = {{0, 0.01f},      {0.112f, 0},    {0.107f, 0.02f},
                                    {0.098f, 0.06f}, {0.066f, 0.1f}, {0, 0.116f}};
    const Mesh helmet = Lathe(dome, level.Sides(14)).Smooth().Scaled({1.16f, 0.98f, 1}).Turned(Axis::kY, -11);
    level.Add(kit.armour, helmet.Moved({0.008f, 0, 0.734f}), kPartHead);
    if (level.index > 0) return;

    const Ring goggles = {// pushed up on the helmet
                          {0, 0.098f, 0.772f},
                          {0.076f, 0.07f, 0.786f},
                          {0.108f, 0.025f, 0.794f},
                          {0.11f, 0, 0.794f}};
    const Ring chin_strap = {{0, 0.082f, 0.735f}, {0.025f, 0.066f, 0.645f}, {0.06f, 0.03f, 0.603f}, {0.065f, 0, 0.6f}};
    level.Add(kRubber, Rod(goggles, 0.017f, 6).Smooth().BothSides(), kPartHead);
    level.Add(kit.webbing, Rod(chin_strap, 0.007f, 4).BothSides(), kPartHead);
}

// Down to the neck, where it is tied.
void AddLongHair(Level& level) {
    level.Add(kDarkWood, Ellipsoid({-0.022f, 0, 0.715f}, {0.09f, 0.1f, 0.1f}, level.Sides(12)), kPartHead);
    level.Add(kDarkWood, Ellipsoid({-0.112f, 0, 0.668f}, {0.034f, 0.036f, 0.04f}, level.Sides(8)), kPartHead);
}

// Pulled down to its right.
void AddBeret(Level& level, const Kit& kit) {
    const Mesh crown = Ellipsoid({}, {0.122f, 0.118f, 0.036f}, level.Sides(14)).Turned(Axis::kX, -10);
    level.Add(kRed, crown.Moved({-0.004f, -0.012f, 0.798f}), kPartHead);
    level.Add(kit.webbing, Tube({0.004f, 0, 0.765f}, {0.004f, 0, 0.795f}, 0.094f, 0.096f, level.Sides(14)).Smooth(),
              kPartHead);
}

void AddWoollenCap(Level& level, const Kit& kit) {
    const Mesh cap = Lathe({{0.098f, 0}, {0.096f, 0.03f}, {0.074f, 0.075f}, {0, 0.098f}}, level.Sides(12)).Smooth();
    level.Add(kit.armour, cap.Moved({0, 0, 0.76f}), kPartHead);
    level.Add(kit.webbing, Tube({0, 0, 0.755f}, {0, 0, 0.785f}, 0.102f, 0.102f, level.Sides(12)).Smooth(), kPartHead);
}

}  // namespace

void AddHead(Level& level, const Kit& kit, Headgear headgear) {
    const Mesh neck = Tube({-0.005f, 0, 0.53f}, {0.005f, 0, 0.67f}, 0.056f, 0.05f, level.Sides(8));
    const Mesh scarf = Tube({-0.004f, 0, 0.54f}, {-0.012f, 0, 0.615f}, 0.08f, 0.066f, level.Sides(10));
    const Slices skull = {{{0.05f, 0, 0.605f}, 0.042f, 0.032f},
                          {{0.022f, 0, 0.645f}, 0.08f, 0.064f},
                          {{0.01f, 0, 0.71f}, 0.096f, 0.077f},
                          {{0.008f, 0, 0.78f}, 0.09f, 0.074f}};
    level.Add(kSkin, neck.Smooth(), kPartNeck);
    level.Add(kit.cloth, scarf.Smooth(), kPartNeck);
    const auto [front, back] = Trunk(level, skull).Split([](Vec3, Vec3 normal) { return normal.x > 0.1f; });
    level.Add(kit.face, WithFace(front), kPartHead);
    level.Add(kSkin, back, kPartHead);
    if (level.index == 0) {
        const Mesh nose = Slab({{0.098f, 0.722f}, {0.098f, 0.675f}, {0.122f, 0.682f}}, -0.012f, 0.012f);
        level.Add(kit.face, WithFace(nose.Smooth(95)), kPartHead);
    }
    if (headgear == Headgear::kHelmet) return AddHelmet(level, kit);
    AddLongHair(level);
    headgear == Headgear::kBeret ? AddBeret(level, kit) : AddWoollenCap(level, kit);
}

}  // namespace models
