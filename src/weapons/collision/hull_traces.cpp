// weapons/collision/hull_traces.cpp
#include "weapons/hull_traces.h"

#include "code/dcb_pool.h"
#include "terrain/query.h"
#include "weapons/collide.h"
#include "weapons/collision/posed_hull.h"

namespace {

constexpr int32_t kLongestSight = 800 * kFixOne;
constexpr int kDeepestRider = 3;  // a gun on a turret on a hull

// Clips

std::optional<FixVec3> ClipToPart(const PosedPart& part, const Segment& segment) {
    const FixVec3 start = part.Local(segment.start);
    FixVec3 end = part.Local(segment.end);
    if (!FixBox::Between(start, end).Overlaps(part.shape.box)) return std::nullopt;

    bool clipped = false;
    for (const GpmCVolume& volume : part.shape.volumes) {
        if (volume.kind != GpmVolumeKind::kSolid || !FixBox::Between(start, end).Overlaps(volume.box)) continue;
        if (const std::optional<FixVec3> entry = hull_VolumeEntry(volume, start, end, 0)) {
            end = *entry;
            clipped = true;
        }
    }
    if (!clipped) return std::nullopt;
    return end == start ? segment.start : math_TransformPoint(part.to_world, end);
}

bool RidesOn(const DCB& object, const DCB* owner) {
    const DCB* carrier = object.parent;
    for (int depth = 0; carrier && depth < kDeepestRider; ++depth, carrier = carrier->parent) {
        if (carrier == owner) return true;
    }
    return false;
}

class NearestSolid {
public:
    NearestSolid(FixVec3 start, const DCB* owner, FixVec3 end) : owner_(owner) {
        if (!owner || !owner->flags.Has(DcbFlag::kIndoors)) end = polytrn_LineOfSight(start, end).point;
        segment_ = Segment::Between(start, end);
    }

    void Offer(const CollideRow& row) {
        if (!segment_.MayMeet(row.pos, row.radius)) return;
        if (row.object->flags.HasAny({DcbFlag::kHidden, DcbFlag::kRoundsPass}) || RidesOn(*row.object, owner_)) return;
        if (objhull_ClipSegment(*row.object, segment_)) nearest_ = row.object;
    }

    void Offer(const CollideList& list) {
        list.ForEachIn(segment_.box, [this](const CollideRow& row) {
            if (row.object != owner_) Offer(row);
        });
    }

    HullTrace Result() const { return {nearest_, segment_.end}; }

private:
    const DCB* owner_;
    Segment segment_;
    DCB* nearest_ = nullptr;
};

HullTrace Drop(const DCB& object, FixVec3 offset, int32_t depth) {
    const FixVec3 top = object.loc.pos + offset;
    return objhull_SegmentTest(top, object, top - FixVec3{0, 0, depth});
}

// Scans

HullRay& Scan(PoolId pool, HullRay& ray, FaceSearch search, bool only_obstacles) {
    FaceFilter filter = {.ignored_flags = kGpmFaceIgnoredByLines};
    // A second skipped object makes cloth count, on purpose.
    if (!ray.skip[1]) filter.ignored_surface = SurfaceKind::kCloth;

    ray.ForgetHit();
    for (DCB& object : dcb_Objects(pool)) {
        if (object.bound_radius == 0 || !ray.MayMeet(object.loc.pos, object.bound_radius)) continue;
        if (ray.Skips(&object)) continue;
        if (only_obstacles && (object.flags.Has(DcbFlag::kHidden) || ray.Skips(object.parent))) continue;
        if (hull_CrossFaces(object, object.graphic, ray, filter, search) && search == FaceSearch::kFirst) break;
    }
    return ray;
}

}  // namespace

bool objhull_ClipSegment(DCB& object, Segment& segment) {
    const PosedHull hull(object);
    bool clipped = false;
    for (int index = 0; index < hull.PartCount(); ++index) {
        const std::optional<PosedPart> part = hull.WithVolumes(index);
        if (const std::optional<FixVec3> entry = part ? ClipToPart(*part, segment) : std::nullopt) {
            segment.CutAt(*entry);
            clipped = true;
        }
    }
    return clipped;
}

HullTrace objhull_RangeTest(FixVec3 start, const DCB* owner, FixVec3 end) {
    NearestSolid search(start, owner, end);
    search.Offer(CollideSet.statics);
    search.Offer(CollideSet.movers);
    return search.Result();
}

HullTrace objhull_SegmentTest(FixVec3 start, const DCB& owner, FixVec3 end) {
    NearestSolid search(start, &owner, end);
    for (DCB* partner : collide_Partners(owner)) {
        if (partner->def) search.Offer({partner, partner->loc.pos, partner->bound_radius});
    }
    return search.Result();
}

int32_t objhull_DropTest(DCB& object, FixVec3 offset, int32_t depth) {
    const HullTrace support = Drop(object, offset, depth);
    object.parent = support.object;
    return support.point.z;
}

int32_t objhull_DropTest2(const DCB& object, FixVec3 offset, int32_t depth) {
    return Drop(object, offset, depth).point.z;
}

SurfaceBelow collide_TraceSegment(FixVec3 point, const DCB* ignore, bool indoors) {
    SurfaceBelow below = {point.z, nullptr};
    if (point.z > 0) {
        RoundQuery query = {Segment::Between(point, {point.x, point.y, 0})};
        query.dir = {};  // which leaves only the objects around the point
        query.skip[0] = ignore;
        if (ignore) query.query_flags = ignore->ammo_flags;  // what flies through leaves does not lie on them
        if (rounds_HitTestWorld(query).hit) below = {point.z - query.hit_distance, query.hit_dcb};
    }
    if (indoors) return below;

    const int32_t ground = polytrn_GetHeightInterp(point.x, point.y);
    if (!below.object || ground > below.height) below.height = ground;
    return below;
}

HullRay& objhull_SegmentNearestHit(PoolId pool, HullRay& ray) { return Scan(pool, ray, FaceSearch::kNearest, false); }
HullRay& objhull_SegmentAnyHit(PoolId pool, HullRay& ray) { return Scan(pool, ray, FaceSearch::kFirst, false); }
HullRay& objhull_SegmentBlocked(PoolId pool, HullRay& ray) { return Scan(pool, ray, FaceSearch::kFirst, true); }

bool objhull_LineOfSight(const DCB* viewer, FixVec3 from, const DCB* target, FixVec3 to) {
    std::optional<HullRay> ray = rounds_InitQuery(from, to);
    if (!ray) return true;
    if (ray->length >= kLongestSight) return false;

    ray->skip = {viewer, target};
    return !objhull_SegmentBlocked(PoolId::kStatics, *ray).hit && !objhull_SegmentBlocked(PoolId::kVehicles, *ray).hit;
}
