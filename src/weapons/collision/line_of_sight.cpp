// weapons/collision/line_of_sight.cpp
#include "weapons/line_of_sight.h"

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "session/game_flags.h"
#include "terrain/query.h"
#include "weapons/collide.h"
#include "weapons/collision/posed_hull.h"
#include "weapons/hull_traces.h"

namespace {

constexpr int32_t kAtHisSide = 3 * kFixOne;

bool IsUnderGround(FixVec3 point) {
    constexpr int32_t kRounding = kFixOne / 64;
    return point.z < polytrn_GetHeightInterp(point.x, point.y) - kRounding;
}

bool IsIndoors(const DCB& object) { return object.flags.Has(DcbFlag::kIndoors); }

const DCB* VehicleOrLoad(const DCB* object) {
    if (!object) return nullptr;
    return object->controlled ? object->controlled : object->carried;
}

std::optional<SegmentTrace> SegmentBetween(LineEnd from, LineEnd to, int32_t extra_radius) {
    std::optional<SegmentTrace> segment = los_InitSegment(from.point, to.point, extra_radius);
    if (segment) segment->skip = {from.object, to.object, VehicleOrLoad(from.object), VehicleOrLoad(to.object)};
    return segment;
}

bool CrossesSolid(DCB& object, const SegmentTrace& segment) {
    const PosedHull hull(object);
    for (int index = 0; index < hull.PartCount(); ++index) {
        const std::optional<PosedPart> part = hull.WithVolumes(index);
        if (!part) continue;
        const FixVec3 start = part->Local(segment.start), end = part->Local(segment.end);
        const int32_t margin = part->LocalLength(segment.extra_radius);
        const FixBox box = FixBox::Between(start, end).Grown(margin);
        for (const GpmCVolume& volume : part->shape.volumes) {
            if (volume.kind != GpmVolumeKind::kSolid || !box.Overlaps(volume.box)) continue;
            if (hull_VolumeEntry(volume, start, end, margin)) return true;
        }
    }
    return false;
}

bool IsInTheWay(DCB& object, const SegmentTrace& segment, bool include_untargeted) {
    if (object.bound_radius == 0) return false;
    if (!segment.MayMeet(object.loc.pos, object.bound_radius + std::max(segment.extra_radius, 0))) return false;
    if (!object.def || object.flags.Has(DcbFlag::kHidden) || segment.Skips(&object)) return false;
    // What is no target hides nobody either, a convoy's car included, on purpose: fights are balanced by it.
    if (object.flags.Has(DcbFlag::kNoTarget) && !include_untargeted) return false;
    if (object.parent && (object.parent == segment.skip[0] || object.parent == segment.skip[1])) return false;
    if (!dcb_IsPerson(object)) return CrossesSolid(object, segment);

    const DCB* looker = segment.skip[0];
    return !looker || looker->team != object.team || math_Distance(object.loc.pos, segment.start) >= kAtHisSide;
}

bool PoolIsClear(PoolId pool, const SegmentTrace& segment) {
    for (DCB& object : dcb_Objects(pool)) {
        if (IsInTheWay(object, segment, false)) return false;
    }
    return true;
}

LineHit AsLineHit(const RoundQuery& query, FixVec3 end) {
    return query.hit ? LineHit{true, query.hit_dcb, query.HitPoint()} : LineHit{false, nullptr, end};
}

// The object whose face is nearest among those that `scan` finds in each pool.
DCB* NearestInPools(HullRay ray, HullRay& (*scan)(PoolId, HullRay&), std::initializer_list<PoolId> pools) {
    DCB* nearest = nullptr;
    int32_t distance = INT32_MAX;
    for (const PoolId pool : pools) {
        if (!scan(pool, ray).hit || ray.hit_distance >= distance) continue;
        nearest = ray.hit_dcb;
        distance = ray.hit_distance;
    }
    return nearest;
}

}  // namespace

bool los_TerrainClear(LineEnd from, LineEnd to, int32_t drop) {
    const bool out_of_reach = from.object && to.object ? IsIndoors(*from.object) && IsIndoors(*to.object)
                                                       : IsUnderGround(from.point) || IsUnderGround(to.point);
    const FixVec3 down = {0, 0, drop};
    return out_of_reach || polytrn_RayHit(from.point - down, to.point - down).clear;
}

bool los_TraceObject(LineEnd from, LineEnd to, int32_t extra_radius, bool all_kinds) {
    if (!from.object || from.object->pair_count == 0) return true;
    const std::optional<SegmentTrace> segment = SegmentBetween(from, to, extra_radius);
    return !segment || std::ranges::none_of(collide_Partners(*from.object), [&](DCB* partner) {
        const bool counts = all_kinds || (partner->def && partner->def->type == ItemType::kBuilding);
        return counts && IsInTheWay(*partner, *segment, all_kinds);
    });
}

// Here and below, the number that lowers the line over the ground also widens the objects, on purpose.
bool los_CheckPair(LineEnd from, LineEnd to, int32_t drop) {
    return los_TerrainClear(from, to, drop) && los_TraceObject(from, to, drop, false);
}

bool los_TraceFrom(LineEnd from, LineEnd to, int32_t drop) {
    if (!los_TerrainClear(from, to, drop)) return false;
    const std::optional<SegmentTrace> segment = SegmentBetween(from, to, drop);
    return !segment || (PoolIsClear(PoolId::kStatics, *segment) && PoolIsClear(PoolId::kVehicles, *segment));
}

LineHit los_TraceHits(FixVec3 start, FixVec3 end, const DCB* shooter, bool include_untargeted) {
    std::optional<SegmentTrace> segment = los_InitSegment(start, end, 0);
    if (!segment) return {false, nullptr, end};
    const DCB* vehicle = shooter ? shooter->controlled : nullptr;
    segment->skip = {shooter, vehicle, vehicle ? vehicle->parent : nullptr};

    if (game_Flags.Has(GameFlag::kPreciseHullTraces)) {
        DCB* object =
            NearestInPools(*segment, objhull_SegmentAnyHit, {PoolId::kStatics, PoolId::kVehicles, PoolId::kPeople});
        return {object != nullptr, object, end};
    }

    los_TracePool(PoolId::kStatics, *segment, include_untargeted);
    los_TracePool(PoolId::kVehicles, *segment, include_untargeted);
    if (RoundQuery people = *segment; rounds_HitTestDynamic(people, 0).hit) return AsLineHit(people, end);
    return {segment->hit, segment->hit_dcb, segment->end};
}

LineHit los_TraceSimple(FixVec3 start, FixVec3 end, const DCB* skip) {
    RoundQuery query = {Segment::Between(start, end)};
    query.skip[0] = skip;
    return AsLineHit(rounds_HitTestWorld(query), end);
}

DCB* los_NearestHit(FixVec3 start, FixVec3 end, const DCB* ignore) {
    std::optional<HullRay> ray = rounds_InitQuery(start, end);
    if (!ray) return nullptr;
    ray->skip[0] = ignore;
    return NearestInPools(*ray, objhull_SegmentNearestHit, {PoolId::kStatics, PoolId::kVehicles});
}

std::optional<SegmentTrace> los_InitSegment(FixVec3 start, FixVec3 end, int32_t extra_radius) {
    const std::optional<RoundQuery> query = rounds_InitQuery(start, end);
    if (!query) return std::nullopt;
    return SegmentTrace{*query, extra_radius};
}

bool los_TraceOne(DCB& object, SegmentTrace& segment, bool include_untargeted) {
    if (!IsInTheWay(object, segment, include_untargeted)) return true;

    // The centre of something large may lie behind the start or beyond the end.
    segment.CutAt(segment.At(std::clamp(segment.Along(object.loc.pos), 0, segment.length)));
    segment.hit = true;
    segment.hit_distance = segment.length;
    segment.hit_dcb = &object;
    return false;
}

bool los_TracePool(PoolId pool, SegmentTrace& segment, bool include_untargeted) {
    bool clear = true;
    for (DCB& object : dcb_Objects(pool)) clear &= los_TraceOne(object, segment, include_untargeted);
    return clear;
}

bool los_TracePoolTagged(PoolId pool, SegmentTrace& segment) {
    bool clear = true;
    for (DCB& object : dcb_Objects(pool)) {
        if (object.flags.Has(DcbFlag::kIndestructible) && !dcb_IsVehicle(object))
            clear &= los_TraceOne(object, segment, false);
    }
    return clear;
}
