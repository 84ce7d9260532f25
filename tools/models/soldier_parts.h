// tools/models/soldier_parts.h
//
// What the recipes of the soldiers' bodies and heads share.
#pragma once

#include "tools/models/body_frame.h"
#include "tools/models/model_plan.h"

namespace models {

struct Kit {
    Paint cloth, armour, webbing, face;
};

struct Slice {
    Vec3 centre;
    float depth, width;  // half of each
};
using Slices = std::vector<Slice>;

inline Mesh Trunk(const Level& level, const Slices& slices, float squareness = 2) {
    std::vector<Ring> rings;
    for (const Slice& s : slices) rings.push_back(Oval(s.centre, {s.depth, s.width, 0}, level.Sides(12), squareness));
    return Loft(rings).Smooth();
}

enum class Headgear { kHelmet, kBeret, kWoollenCap };  // long hair shows under the last two

// With the neck.
void AddHead(Level& level, const Kit& kit, Headgear headgear = Headgear::kHelmet);

}  // namespace models
