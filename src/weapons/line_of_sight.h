// weapons/line_of_sight.h
//
// Whether anything stands between two points. All answers are true for a clear line.
#pragma once

#include <optional>

#include "core/types.h"

struct DCB;
enum class PoolId : uint8_t;

// One end of a line, and the object that is there and does not count as being in the way.
struct LineEnd {
    FixVec3 point;
    const DCB* object = nullptr;
};

// The ground, with both ends lowered by `drop`. It is in nobody's way when both objects are indoors, nor when an object
// is missing and an end lies under the ground already.
bool los_TerrainClear(LineEnd from, LineEnd to, int32_t drop);

// The objects near the first one: buildings only, unless `all_kinds`.
bool los_TraceObject(LineEnd from, LineEnd to, int32_t extra_radius, bool all_kinds);

// The ground and the buildings.
bool los_CheckPair(LineEnd from, LineEnd to, int32_t drop);

struct LosSegment {
    FixVec3 start, end;
    int32_t extra_radius;
};

// Nothing for a segment too short to be traced.
std::optional<LosSegment> los_InitSegment(FixVec3 start, FixVec3 end, int32_t extra_radius);

// The objects of one pool; those that are never a target only with `include_untargeted`.
bool los_TracePool(PoolId pool, LosSegment& segment, bool include_untargeted);
