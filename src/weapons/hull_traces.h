// weapons/hull_traces.h
//
// Lines against the hulls of objects, in two families. The clips shorten a segment to where it first enters a solid
// volume: they tell what a body stands on or a range finder sees. The scans test it against the faces of a whole pool.
#pragma once

#include "weapons/round_query.h"

struct GpmCFace;
struct GpmCObject;

// Clips

struct HullTrace {
    DCB* object;    // the nearest that is in the way; null for the ground, and for nothing
    FixVec3 point;  // where the segment ends now
};

// Shortens the segment to where it enters the object, and answers whether it does. One that starts inside keeps no
// length.
bool objhull_ClipSegment(DCB& object, Segment& segment);

// Against the ground, unless the owner is indoors, and all statics and movers but those that ride on him.
HullTrace objhull_RangeTest(FixVec3 start, const DCB* owner, FixVec3 end);

// The same against his partners only, which is much quicker.
HullTrace objhull_SegmentTest(FixVec3 start, const DCB& owner, FixVec3 end);

// The height at which a probe from the object's position plus `offset` stops within `depth` below. The first makes
// what it stops on the object's `parent`.
int32_t objhull_DropTest(DCB& object, FixVec3 offset, int32_t depth);
int32_t objhull_DropTest2(const DCB& object, FixVec3 offset, int32_t depth);

struct SurfaceBelow {
    int32_t height;
    DCB* object;  // with the highest face below the point, also when the ground is higher still
};

// The highest face or ground straight below a point. Only objects whose sphere holds the point count. Indoors the
// ground does not, and the height is the point's own when there is no face.
SurfaceBelow collide_TraceSegment(FixVec3 point, const DCB* ignore, bool indoors);

// Scans. Faces count from either side, and wrecks with the hull that they had. Cloth is seen through unless the ray
// skips a second object. They answer with the ray.

using HullRay = RoundQuery;

HullRay& objhull_SegmentNearestHit(PoolId pool, HullRay& ray);
HullRay& objhull_SegmentAnyHit(PoolId pool, HullRay& ray);   // the first that is found
HullRay& objhull_SegmentBlocked(PoolId pool, HullRay& ray);  // likewise, but not what is hidden or on a skipped object

// Past the faces of the statics and the movers. Never clear over 800 m or more.
bool objhull_LineOfSight(const DCB* viewer, FixVec3 from, const DCB* target, FixVec3 to);

// Whether a point in the face's plane, in the frame of its part, lies within it.
bool objhull_PointInPolygon(const GpmCObject& part, const GpmCFace& face, FixVec3 point);
