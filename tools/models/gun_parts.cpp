// tools/models/gun_parts.cpp
#include "tools/models/gun_parts.h"

namespace models {

// Builds small pieces in the weapon's own coordinates. Functions that return a Mesh leave its
// paint and bone to the caller; those that take a Level choose the paints and add the pieces
// themselves. Both sights add their body first and return there unless the model is a close-up, so
// the turrets and other small things come after that test.
Mesh Trigger(float top) {
    return Rod({{0.015f, 0, 0}, {0.07f, 0, -0.002f}, {0.085f, 0, 0.008f}, {0.09f, 0, top}}, 0.0035f, 6).Smooth() +
           Rod({{0.046f, 0, top}, {0.045f, 0, 0.02f}, {0.052f, 0, 0.009f}}, 0.003f, 6).Smooth();
}

// A count of zero gives an empty mesh.
Mesh Row(const Mesh& first, int count, float spacing) {
    Mesh row;
    for (int i = 0; i < count; ++i) row += first.Moved({spacing * static_cast<float>(i), 0, 0});
    return row;
}

// Teeth of 0.007 repeat every 0.012, so the base leaves out the last gap of 0.005: ten teeth from
// 0.02 end, as the base does, at 0.135.
Mesh Rail(float from, int teeth, float z) {
    return Box({from, -0.007f, z - 0.002f}, {from + 0.012f * static_cast<float>(teeth) - 0.005f, 0.007f, z + 0.003f}) +
           Row(Box({from, -0.0105f, z + 0.002f}, {from + 0.007f, 0.0105f, z + 0.006f}), teeth, 0.012f);
}

// half_length has to exceed half the width of the part it goes through, or the ends stay hidden
// inside.
Mesh Pin(float x, float z, float half_length, float radius) {
    return Tube({x, -half_length, z}, {x, half_length, z}, radius, radius, 8).Smooth();
}

// It is shaped large, since shapes leave out faces that are as small as its.
Mesh Dot(Vec3 place, float radius) {
    return Ellipsoid({}, {0.3f, 1, 1}, 10).Scaled({radius, radius, radius}).Moved(place);
}

// A hollow tube to be looked through, with the dot in it.
void AddReflexSight(Level& level, int sides) {
    const Vec3 rear = {0.05f, 0, kSightLine};
    level.Add(kRubber, Turning({{0.0185f, 0},
                                {0.0215f, 0},
                                {0.0215f, 0.008f},
                                {0.0205f, 0.01f},
                                {0.0205f, 0.034f},
                                {0.023f, 0.037f},
                                {0.023f, 0.046f},
                                {0.0205f, 0.046f},
                                {0.0185f, 0}},
                               2 * sides, rear));
    // Its top, at 0.1195, is level with the lowest point of the tube's inside, 0.138 - 0.0185, so
    // it holds the tube without rising into the view.
    level.Add(kGunMetal, BevelledBox({0.052f, -0.014f, 0.104f}, {0.094f, 0.014f, 0.1195f}, 0.003f));
    if (!IsCloseUp(sides)) return;

    const Mesh turret = Tube({0, 0, 0.0202f}, {0, 0, 0.028f}, 0.007f, 0.007f, 12).Smooth();
    level.Add(kGunMetal, (turret + turret.Turned(Axis::kX, 90)).Moved(rear + Vec3{0.022f, 0, 0}));
    level.Add(kIron, Pin(0.073f, 0.11f, 0.018f, 0.0045f));
    level.Add(kSightDot, Dot(rear + Vec3{0.04f, 0, 0}, 0.0009f));
}

void AddScope(Level& level, int sides) {
    const Vec3 eyepiece = {-0.05f, 0, kSightLine};
    const Mesh ring = Box({0.03f, -0.009f, 0.085f}, {0.044f, 0.009f, 0.128f}) +
                      AlongBore(0.03f, 0.044f, 0.0175f, sides).Moved({0, 0, kSightLine - kBore});
    // The rings span 0.03 to 0.044 and 0.128 to 0.142, within the narrow part of the tube, which
    // runs from 0.02 to 0.15.
    level.Add(kGunMetal, Row(ring, 2, 0.098f));
    level.Add(kRubber, Turning({{0, 0.004f},
                                {0.017f, 0.004f},
                                {0.017f, 0},
                                {0.021f, 0},
                                {0.021f, 0.05f},
                                {0.014f, 0.07f},
                                {0.014f, 0.2f},
                                {0.025f, 0.25f},
                                {0.025f, 0.3f},
                                {0, 0.3f}},
                               sides, eyepiece));
    if (!IsCloseUp(sides)) return;

    const Mesh turret = Tube({0, 0, 0.01f}, {0, 0, 0.031f}, 0.012f, 0.012f, 14).Smooth();
    level.Add(kGunMetal,
              (turret + turret.Turned(Axis::kX, 90) + turret.Turned(Axis::kX, -90)).Moved({0.086f, 0, kSightLine}));
    // The lens sits in the eyepiece's recess, between the rim at 0 and the closed back at 0.004.
    level.Add(kGlass, Turning({{0, 0.0015f}, {0.0168f, 0.0015f}, {0, 0.003f}}, sides, eyepiece));
    level.Add(kIron, Turning({{0.0216f, 0.034f}, {0.0216f, 0.046f}}, sides, eyepiece));
}

Mesh PeepSight(Vec3 at, int sides) {
    return Turning({{0.0062f, 0}, {0.0085f, 0}, {0.0085f, 0.004f}, {0.0062f, 0.004f}, {0.0062f, 0}}, sides, at);
}

}  // namespace models
