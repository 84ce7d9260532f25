// render/models/gpm_collision.h
//
// A model's collision hull: parts that can move or break off, each with triangles for rounds and lines of sight and
// with convex volumes for bodies. Lengths are 16.16, in the model's frame and the world's axes.
// The reader has checked every index, so the tests that walk a hull need not.
#pragma once

#include <span>

#include "core/memory/mem.h"
#include "render/models/gpm_hull_records.h"

struct GpmCVolume {
    GpmVolumeKind kind;
    uint32_t flags;
    GpmBox box;
    std::span<const GpmCPlane> planes;
};

// In a building, part n is room n and part 0 its outside. In a soldier it is a bone, of which only the sphere counts.
struct GpmCObject {
    uint32_t file_word;
    std::span<const GpmCVertex> vertices;
    std::span<const GpmCFace> faces;
    std::span<const GpmCNormal> normals;
    std::span<const GpmCVolume> volumes;
    int first_vehicle_solid;  // among its volumes; -1 without one

    int32_t spare[3];
    int parent;  // a part of the same hull
    FixVec3 pivot;
    GpmBox box;
    FixVec3 centre;
    int32_t radius;
};

struct GpmFootprint {
    int32_t min_x, max_x, min_y, max_y;

    friend constexpr bool operator==(const GpmFootprint&, const GpmFootprint&) = default;
};

struct GpmCModel {
    GpmBox box = {};
    int32_t spare[3] = {};
    GpmFootprint upper_footprint = {};  // of the solid volumes that begin in the lower half: the body
    GpmFootprint lower_footprint = {};  // of those that begin in the lowest eighth: wheels, tracks, skids

    std::span<const GpmCObject> objects;

    // The records of all parts, one part after another.
    std::span<const GpmCVertex> vertices;
    std::span<const GpmCNormal> normals;
    std::span<const GpmCFace> faces;
    std::span<const GpmCPlane> planes;
    std::span<const GpmCVolume> volumes;
    std::span<const FixVec3> translations;

    MemBytes block;  // holds all of the tables; none when they are all empty
};
