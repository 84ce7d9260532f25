// weapons/line_of_sight.h
//
// Whether anything stands between two points, and what. Objects are in the way with their solid volumes, people with
// their spheres. A plain answer is true for a clear line, and a line too short to be traced is clear.
#pragma once

#include "weapons/round_query.h"

// One end of a line, and the object that is there and does not count as being in the way.
struct LineEnd {
    FixVec3 point;
    const DCB* object = nullptr;
};

// The ground, with both ends lowered by `drop`. It is in nobody's way when both objects are indoors, nor when an object
// is missing and an end lies under the ground already.
bool los_TerrainClear(LineEnd from, LineEnd to, int32_t drop);

// The partners of the first object: buildings only, unless `all_kinds`. A negative radius shrinks their volumes.
bool los_TraceObject(LineEnd from, LineEnd to, int32_t extra_radius, bool all_kinds);

// The ground and the buildings near the first object.
bool los_CheckPair(LineEnd from, LineEnd to, int32_t drop);

// The ground and all statics and movers, which `drop` makes thicker.
bool los_TraceFrom(LineEnd from, LineEnd to, int32_t drop);

// The same between the view points of two objects.
bool los_TraceForAiAlt(DCB& first, DCB& second);

struct LineHit {
    bool hit;
    DCB* object;
    FixVec3 point;  // without a hit, the line's end
};

// The nearest of the statics, movers and people, the shooter and his vehicle aside. The point on a person is where he
// is hit; on anything else it is the line's nearest to its centre.
LineHit los_TraceHits(FixVec3 start, FixVec3 end, const DCB* shooter, bool include_untargeted);
inline LineHit los_TraceHitsSimple(FixVec3 start, FixVec3 end, const DCB* shooter) {
    return los_TraceHits(start, end, shooter, false);
}

// The nearest face that a round would meet on the statics and movers.
LineHit los_TraceSimple(FixVec3 start, FixVec3 end, const DCB* skip);

// The static or mover with the nearest face; null for none.
DCB* los_NearestHit(FixVec3 start, FixVec3 end, const DCB* ignore);

// A segment that is traced step by step. Each hit shortens it to its nearest point to the object's centre, so that
// only nearer objects are hit after it. Those of the first skipped object's team within 3 m of the start are not hit.
struct SegmentTrace : RoundQuery {
    int32_t extra_radius = 0;
};

// Nothing for a segment too short to be traced.
std::optional<SegmentTrace> los_InitSegment(FixVec3 start, FixVec3 end, int32_t extra_radius);

// Objects that are never a target are in the way only with `include_untargeted`.
bool los_TraceOne(DCB& object, SegmentTrace& segment, bool include_untargeted);
bool los_TracePool(PoolId pool, SegmentTrace& segment, bool include_untargeted);
bool los_TracePoolTagged(PoolId pool, SegmentTrace& segment);  // only what is indestructible and no vehicle
