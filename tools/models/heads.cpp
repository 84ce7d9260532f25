// tools/models/heads.cpp
//
// The soldiers' heads.
#include <cmath>

#include "tools/models/faces.h"
#include "tools/models/soldier_parts.h"

namespace models {
namespace {

// The face's picture, laid on from the front.
Mesh WithFace(const Mesh& mesh) {
    return mesh.WithEachCorner([](Corner& corner) { corner.uv = PlaceInFace(corner.position); });
}

// How far it lies before and behind the head's axis, and to its sides, from the chin up.
struct Contour {
    float z, front, back, side;
};
constexpr Contour kHead[] = {
    {0.597f, 0.05f, -0.01f, 0.018f},    {0.602f, 0.072f, 0, 0.03f},          {0.612f, 0.083f, -0.01f, 0.04f},
    {0.624f, 0.086f, -0.03f, 0.05f},    {0.635f, 0.087f, -0.05f, 0.057f},    {0.645f, 0.09f, -0.064f, 0.061f},
    {0.651f, 0.0895f, -0.07f, 0.063f},  {0.657f, 0.0905f, -0.075f, 0.0645f}, {0.665f, 0.09f, -0.08f, 0.067f},
    {0.671f, 0.09f, -0.083f, 0.069f},   {0.678f, 0.09f, -0.086f, 0.071f},    {0.687f, 0.09f, -0.088f, 0.073f},
    {0.697f, 0.089f, -0.091f, 0.0745f}, {0.707f, 0.088f, -0.093f, 0.0755f},  {0.717f, 0.09f, -0.095f, 0.076f},
    {0.727f, 0.094f, -0.096f, 0.0765f}, {0.745f, 0.094f, -0.097f, 0.077f},   {0.775f, 0.088f, -0.096f, 0.075f},
};

// What stands out of the face, or lies in it: (y, z) of its middle on the left, how far it reaches, and how high.
struct Feature {
    Vec2 place, reach;
    float height;
};
constexpr Feature kFeatures[] = {
    {{0, 0.677f}, {0.0105f, 0.011f}, 0.02f},       // the nose's tip
    {{0, 0.695f}, {0.0085f, 0.017f}, 0.012f},      // and its back
    {{0.013f, 0.674f}, {0.007f, 0.008f}, 0.006f},  // nostrils
    {{0.032f, 0.709f}, {0.015f, 0.009f}, -0.009f}, {{0.03f, 0.725f}, {0.022f, 0.006f}, 0.003f},
    {{0.046f, 0.688f}, {0.016f, 0.012f}, 0.004f},  {{0, 0.6555f}, {0.018f, 0.004f}, 0.004f},  // lips
    {{0, 0.6435f}, {0.016f, 0.0045f}, 0.0045f},    {{0, 0.614f}, {0.016f, 0.01f}, 0.005f},
};

float StandsOut(float y, float z) {
    float height = 0;
    for (const auto& [place, reach, most] : kFeatures) {
        const float across = (std::abs(y) - place.u) / reach.u, up = (z - place.v) / reach.v;
        height += most * std::exp(-across * across - up * up);
    }
    return height;
}

// The rows and columns lie close where the face is uneven.
Mesh Skull() {
    constexpr float kDegrees[] = {4, 9, 15, 22, 31, 42, 56, 75, 100, 135, 180};
    std::vector<Ring> rings;
    for (const Contour& row : kHead) {
        std::vector<Vec2> left;
        for (const float degrees : kDegrees) {
            const Vec3 way = Turned({1, 0, 0}, Axis::kZ, degrees);
            const float y = row.side * way.y, middle = 0.01f;
            const float x = way.x > 0
                                ? middle + (row.front - middle) * std::pow(way.x, 0.8f) + StandsOut(y, row.z) * way.x
                                : middle - (middle - row.back) * std::pow(-way.x, 0.8f);
            left.push_back({x, y});
        }
        Ring ring;
        for (const auto& [x, y] : left) ring.push_back({x, y, row.z});
        for (size_t i = left.size() - 1; i-- > 0;) ring.push_back({left[i].u, -left[i].v, row.z});
        rings.push_back(ring);
    }
    return Loft(rings).Smooth(80);
}

void AddHelmet(Level& level, const Kit& kit) {
    const std::vector<Vec2> dome = {{0, 0.01f},       {0.112f, 0},      {0.1115f, 0.014f}, {0.107f, 0.034f},
                                    {0.098f, 0.062f}, {0.082f, 0.086f}, {0.055f, 0.106f},  {0, 0.117f}};
    const std::vector<Vec2> rough_dome = {{0, 0.01f}, {0.112f, 0}, {0.098f, 0.06f}, {0.066f, 0.1f}, {0, 0.116f}};
    const Mesh helmet = Lathe(level.index == 0 ? dome : rough_dome, level.Sides(20))
                            .Smooth()
                            .Scaled({1.16f, 0.98f, 1})
                            .Turned(Axis::kY, -11);
    level.Add(kit.armour, helmet.Moved({0.008f, 0, 0.734f}), kPartHead);
    if (level.index > 0) return;

    Ring goggles;  // pushed up on the helmet
    for (const float degrees : {90.0f, 72.0f, 54.0f, 36.0f, 18.0f, -2.0f}) {
        const Vec3 way = Turned({1, 0, 0}, Axis::kZ, degrees);
        goggles.push_back({0.006f + 0.112f * way.x, 0.1f * way.y, 0.773f + 0.022f * way.x});
    }
    const Ring chin_strap = {{0, 0.082f, 0.735f}, {0.025f, 0.066f, 0.645f}, {0.06f, 0.03f, 0.603f}, {0.065f, 0, 0.6f}};
    const Mesh frame = Ellipsoid({0.117f, 0.031f, 0.796f}, {0.016f, 0.034f, 0.022f}, 10);
    const Mesh lens = Ellipsoid({0.124f, 0.031f, 0.797f}, {0.014f, 0.027f, 0.016f}, 10);
    level.Add(kRubber, (Rod(goggles, 0.009f, 4).Smooth() + frame).BothSides(), kPartHead);
    level.Add(kGlass, lens.BothSides(), kPartHead);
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
    const Slices plain_skull = {{{0.05f, 0, 0.605f}, 0.042f, 0.032f},
                                {{0.022f, 0, 0.645f}, 0.08f, 0.064f},
                                {{0.01f, 0, 0.71f}, 0.096f, 0.077f},
                                {{0.008f, 0, 0.78f}, 0.09f, 0.074f}};
    level.Add(kSkin, neck.Smooth(), kPartNeck);
    level.Add(kit.cloth, scarf.Smooth(), kPartNeck);
    const auto [front, back] = (level.index == 0 ? Skull() : Trunk(level, plain_skull)).Split([](Vec3, Vec3 normal) {
        return normal.x > 0.1f;
    });
    level.Add(kit.face, WithFace(front), kPartHead);
    level.Add(kSkin, back, kPartHead);
    if (level.index == 0) {
        const Mesh ear = Ellipsoid({-0.004f, 0.077f, 0.694f}, {0.014f, 0.007f, 0.026f}, 8);
        level.Add(kSkin, ear.BothSides(), kPartHead);
    }
    if (headgear == Headgear::kHelmet) return AddHelmet(level, kit);
    AddLongHair(level);
    headgear == Headgear::kBeret ? AddBeret(level, kit) : AddWoollenCap(level, kit);
}

}  // namespace models
