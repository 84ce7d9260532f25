// tools/models/gun_parts.h
//
// What the recipes of the weapons share. The origin is in the grip, and the barrel lies along x.
#pragma once

#include "tools/models/model_plan.h"

namespace models {

inline constexpr float kBore = 0.075f, kSightLine = 0.138f;  // above the grip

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
    return Plate(0.015f, {{0.028f, 0.035f}, {-0.018f, 0.035f}, {-0.052f, -0.068f}, {-0.008f, -0.075f}});
}

// A gloved fist with its sleeve, as the owner sees it.
inline void AddArm(Level& level, Vec3 fist, Vec3 fist_radii, Vec3 elbow) {
    const Vec3 wrist = fist + Unit(elbow - fist) * 0.075f;
    level.Add(kLeather, Ellipsoid(fist, fist_radii, 12) + Tube(fist, wrist, 0.026f, 0.029f, 12).Smooth());
    level.Add(kWoodlandCloth, Tube(wrist, elbow, 0.036f, 0.055f, 12).Smooth());
}

// The right hand is at the grip; the left one carries the weapon from below.
inline void AddRightArm(Level& level) {
    AddArm(level, {-0.02f, -0.012f, -0.02f}, {0.045f, 0.028f, 0.05f}, {-0.3f, -0.16f, -0.17f});
}

inline void AddLeftArm(Level& level, Vec3 fist) {
    AddArm(level, fist, {0.052f, 0.032f, 0.026f}, fist + Vec3{-0.28f, 0.192f, -0.236f});
}

}  // namespace models
