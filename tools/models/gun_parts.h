// tools/models/gun_parts.h
//
// What the recipes of the weapons share. The origin is in the grip, and the barrel lies along x.
#pragma once

#include "tools/models/model_plan.h"

namespace models {

inline constexpr float kBore = 0.075f, kSightLine = 0.138f;  // above the grip
inline constexpr float kPistolSightLine = 0.092f, kShotgunSightLine = 0.112f, kLauncherSightAside = 0.06f;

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

// Screws, vents and rails are for the model before the owner's eye, which has the most sides.
inline bool IsCloseUp(int sides) { return sides >= kCloseUpSides; }

Mesh Trigger(float top = 0.035f);
Mesh Row(const Mesh& first, int count, float spacing);  // so many, one behind the other
Mesh Rail(float from, int teeth, float z);
Mesh Pin(float x, float z, float half_length, float radius = 0.0035f);  // through the weapon from side to side
Mesh Dot(Vec3 place, float radius);                                     // a speck that faces the eye

// What he aims through. They stand on the receiver, with their middle on the line of sight.
void AddReflexSight(Level& level, int sides);
void AddScope(Level& level, int sides);
Mesh PeepSight(Vec3 at, int sides);

}  // namespace models
