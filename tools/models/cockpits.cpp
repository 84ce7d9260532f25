// tools/models/cockpits.cpp
#include "tools/models/cockpits.h"

namespace models {

Mesh Seat(const Level& level, Vec3 rider) {
    const auto pad = [&](Vec3 min, Vec3 max) {
        return level.index == 0 ? BevelledBox(min, max, 0.04f).Smooth() : Box(min, max);
    };
    return (pad({-0.2f, -0.24f, -0.26f}, {0.3f, 0.24f, -0.12f}) +
            pad({-0.28f, -0.24f, -0.2f}, {-0.16f, 0.24f, 0.46f}).Turned(Axis::kY, -10))
        .Moved(rider);
}

void AddInstruments(Level& level, Vec3 middle, float half_width) {
    constexpr float kSpacing = 0.15f, kFront = -0.035f;
    const auto add = [&](const Paint& paint, const Mesh& upright) {
        level.Add(paint, upright.Turned(Axis::kY, 25).Moved(middle));
    };
    const auto before_board = [](const Ring& outline, float distance) {
        const Mesh flat = Polygon(outline).Moved({kFront - distance, 0, 0});
        return flat.triangles[0][0].normal.x < 0 ? flat : flat.InsideOut();
    };
    const auto hand = [&](float from, float to, float distance) {
        return before_board({{0, -0.003f, from}, {0, 0.003f, from}, {0, 0.003f, to}, {0, -0.003f, to}}, distance);
    };
    const int dials = static_cast<int>(2 * half_width / kSpacing - 0.3f);
    Mesh rims, faces, marks, needles;
    for (int i = 0; i < dials; ++i) {
        const float radius = i % 3 == 1 ? 0.06f : 0.045f, place = static_cast<float>(i) - 0.5f * (dials - 1);
        const Vec3 centre = {0, kSpacing * place, 0.01f};
        rims += before_board(Oval(centre, {0, 1.15f * radius, 1.15f * radius}, 14), 0.002f);
        faces += before_board(Oval(centre, {0, radius, radius}, 14), 0.004f);
        for (int hour = 0; hour < 8; ++hour)
            marks += hand(0.72f * radius, 0.92f * radius, 0.006f).Turned(Axis::kX, 40.0f * hour - 140).Moved(centre);
        needles += hand(-0.2f * radius, 0.75f * radius, 0.008f).Turned(Axis::kX, 67.0f * (i % 4) - 110).Moved(centre);
    }
    add(kGunMetal, Box({kFront, -half_width, -0.1f}, {0.05f, half_width, 0.1f}));
    add(kSteel, rims);
    add(kRubber, faces + BevelledBox({-0.1f, -half_width, 0.095f}, {0.06f, half_width, 0.12f}, 0.01f));
    add(kWhite, marks);
    add(kAmber, needles);
}

Mesh SteeringWheel(Vec3 middle) {
    const Mesh rim = Lathe({{0.16f, 0}, {0.19f, 0}, {0.19f, 0.03f}, {0.16f, 0.03f}, {0.16f, 0}}, 16).Smooth();
    const Mesh spokes = Box({0, -0.015f, 0}, {0.17f, 0.015f, 0.02f}).Around(Axis::kZ, 3);
    return (rim + spokes + Rod({{0, 0, -0.3f}, {}}, 0.025f, 6)).Turned(Axis::kY, -58).Moved(middle);
}

Mesh ControlStick(Vec3 foot) {
    return Rod({foot, foot + Vec3{0.04f, 0, 0.22f}, foot + Vec3{-0.02f, 0, 0.38f}}, 0.014f, 6).Smooth() +
           Ellipsoid(foot + Vec3{-0.025f, 0, 0.43f}, {0.026f, 0.024f, 0.06f}, 8);
}

}  // namespace models
