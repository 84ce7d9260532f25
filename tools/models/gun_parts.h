// tools/models/gun_parts.h
//
// What the recipes of the weapons share. The origin is in the grip, and the barrel lies along x.
#pragma once

#include "tools/models/model_plan.h"

namespace models {

inline constexpr float kBore = 0.075f, kSightLine = 0.138f;  // above the grip
inline constexpr float kPistolSightLine = 0.092f, kLauncherSightAside = 0.06f;

// Of what is round, on the model before its owner's eye.
inline constexpr int kCloseUpSides = 20;

inline Mesh AlongBore(float from, float to, float radius, int sides) {
    return Tube({from, 0, kBore}, {to, 0, kBore}, radius, radius, sides).Smooth();
}

// An outline in the side view, reaching equally far to both sides.
inline Mesh Plate(float half_width, const std::vector<Vec2>& outline) { return Slab(outline, -half_width, half_width); }

// A body of revolution that lies along x, from (radius, x) points.
inline Mesh Turning(const std::vector<Vec2>& profile, int sides, Vec3 origin) {
    return Lathe(profile, sides).Smooth(50).Turned(Axis::kY, 90).Moved(origin);
}

inline Mesh Grip() {
    const auto at = [](float x, float z, float depth) { return Oval({x, 0, z}, {depth, 0.015f, 0}, 8, 3); };
    return Loft({at(0.005f, 0.036f, 0.023f), at(-0.012f, -0.018f, 0.023f), at(-0.03f, -0.071f, 0.024f)}).Smooth();
}

}  // namespace models
