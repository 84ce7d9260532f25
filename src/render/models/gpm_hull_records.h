// render/models/gpm_hull_records.h
//
// The small records of a model's collision hull and of its occluders, which are the same in the file and in memory.
// render/models/gpm_collision.h and render/models/gpm_occluder.h put them together.
#pragma once

#include "core/types.h"
#include "render/models/surface_kind.h"

// Collision: world axes

inline constexpr int kGpmCVertexOne = 1 << 8;  // so a hull reaches 128 m from its origin
inline constexpr int kGpmCNormalOne = 1 << 14;

struct GpmCVertex {
    int16_t x, y, z;
    int16_t spare;
};
static_assert(sizeof(GpmCVertex) == 8);

// The two axes on which a face is tested for holding a point: those in which its normal is smallest.
enum class GpmProjection : int16_t { kXY = 1, kXZ = 2, kYZ = 4 };

struct GpmCNormal {
    int16_t x, y, z;
    GpmProjection projection;
};
static_assert(sizeof(GpmCNormal) == 8);

// A side of a volume. A point p lies (n . p >> 14) + distance outside it.
struct GpmCPlane {
    uint8_t spare[2];
    int16_t x, y, z;
    int32_t distance;
};
static_assert(sizeof(GpmCPlane) == 12);

struct GpmBox {
    FixVec3 min, max;

    friend constexpr bool operator==(const GpmBox&, const GpmBox&) = default;
};

inline constexpr uint32_t kGpmFaceTwoSided = 0x1;
inline constexpr uint32_t kGpmFaceIgnoredByLines = 0x2;
inline constexpr uint32_t kGpmFaceNoScar = 0x4;
inline constexpr uint32_t kGpmFaceNotCollidable = 0x100;
inline constexpr uint32_t kGpmFaceOneSided = 0x800;

// A triangle, anticlockwise from outside. The indices count within its part.
struct GpmCFace {
    uint16_t vertices[3];
    uint16_t normal;
    int32_t distance;  // as in GpmCPlane
    GpmBox box;
    uint32_t flags;
    SurfaceKind surface;
    uint8_t spare[3];
};
static_assert(sizeof(GpmCFace) == 44);

// A kind that has no name here is solid.
enum class GpmVolumeKind : uint32_t {
    kPlain = 0,
    kSolid = 1,  // the only kind that stops a line
    kLadder = 4,
    kContact = 5,
    kArmoury = 6,
    kVehicleSolid = 7,
    kInterior = 8,
    kDoorTrigger = 9,
    kCaptureArea = 10,
    kVehicleBay = 11,
    kConditionalSolid = 12,
    kServiceFace = 13,
    kHeavyHazard = 16,
    kMediumHazard = 17,
    kLightHazard = 18,
    kConditionalSolid2 = 19,
};

// The flags of an interior volume: what can be seen from within it.
inline constexpr uint32_t kGpmInteriorSeesTerrain = 0x2;
inline constexpr uint32_t kGpmInteriorSeesSky = 0x4;

// Occluders: device axes

enum class GpmOccluderKind : uint8_t {
    kSolid = 0,
    kWithOpenings = 1,  // hides what is not seen through the building's windows and doors
    kExteriorPortal = 2,
    kInteriorPortal = 3,
};

// An edge names its two vertices, the same way round in both faces that share it, and which way this face runs.
inline constexpr uint16_t kGpmEdgeForward = 0x8000;  // from the first vertex to the second
inline constexpr int kGpmMaxEdgeVertex = 0x7F;

constexpr int gpm_EdgeFirst(uint16_t edge) { return edge & 0xFF; }
constexpr int gpm_EdgeSecond(uint16_t edge) { return edge >> 8 & kGpmMaxEdgeVertex; }
constexpr uint16_t gpm_MakeEdge(int from, int to) {
    return static_cast<uint16_t>(from < to ? from | to << 8 | kGpmEdgeForward : to | from << 8);
}

// A triangle. (v1 - v0) x (v2 - v0) points along its plane's normal: outwards, or from a portal's room A to room B.
struct GpmOccluderFace {
    uint8_t vertices[3];
    uint8_t plane;
    uint16_t edges[3];
    uint16_t spare;
};
static_assert(sizeof(GpmOccluderFace) == 12);
