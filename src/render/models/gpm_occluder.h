// render/models/gpm_occluder.h
//
// A model's occluders, simple closed shapes that stand for what cannot be seen through, and its portals, the openings
// between its rooms. Floats, in the model's frame and the device's axes. The reader has checked every index.
#pragma once

#include <span>

#include "render/models/gpm_hull_records.h"

struct GpmOccluder {
    GpmOccluderKind kind;
    uint8_t room_a, room_b;  // of a portal; room 0 is the outside
    Vec3 centre;
    float radius;
    float weight;  // scales its claim to be among the few occluders that a frame uses
    std::span<const Vec3> vertices;
    std::span<const Plane> planes;
    std::span<const GpmOccluderFace> faces;
};
