// weapons/collision/round_query.cpp
#include "weapons/round_query.h"

#include "code/dcb_pool.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "weapons/collide.h"
#include "weapons/collision/posed_hull.h"

namespace {

constexpr int32_t kLeastDrop = kFixOne / 10;  // a flatter segment tells nothing about where it went under the ground

// A bone's sphere holds all of its mesh; this much of it is taken for the body.
constexpr int32_t kBoneMargin = kFixOne / 20;
constexpr int kHeadBone = 14, kHeadPercent = 65, kBonePercent = 45;
constexpr int kHandBones[] = {15, 16};
constexpr int32_t kLargestHand = 0x3000;

int32_t HitRadius(int bone, int32_t radius, int32_t extra_radius) {
    const int64_t percent = bone == kHeadBone ? kHeadPercent : kBonePercent;
    const int32_t reach = extra_radius + kBoneMargin + static_cast<int32_t>(radius * percent / 100);
    return std::ranges::count(kHandBones, bone) ? std::min(reach, kLargestHand) : reach;
}

bool SharesGunGroup(const DCB& object, const DCB* other) {
    return other && object.gun_group != 0 && object.gun_group == other->gun_group;
}

bool IsPassedOver(const DCB& object, const RoundQuery& query) {
    return object.type_index == 0 || object.flags.HasAny({DcbFlag::kHidden, DcbFlag::kRoundsPass}) ||
           query.Skips(&object);
}

RoundQuery& TestFaces(DCB& object, int32_t radius, RoundQuery& query, FaceSides sides) {
    if (radius == 0 || !query.MayMeet(object.loc.pos, radius) || SharesGunGroup(object, query.skip[1])) return query;

    FaceFilter filter = {.ignored_flags = kGpmFaceNotCollidable, .sides = sides};
    if (query.query_flags.Has(AmmoFlag::kIgnoreFoliage)) filter.ignored_surface = SurfaceKind::kFoliage;
    hull_CrossFaces(object, hull_ModelOf(object), query, filter, FaceSearch::kNearest);
    return query;
}

void TestList(const CollideList& list, RoundQuery& query, FaceSides sides) {
    list.ForEachIn(query.box, [&](const CollideRow& row) {
        if (query.LinePasses(row.pos, row.radius)) rounds_HitTestFiltered(*row.object, query, sides);
    });
}

}  // namespace

std::optional<RoundQuery> rounds_InitQuery(FixVec3 start, FixVec3 end) {
    RoundQuery query = {Segment::Between(start, end)};
    if (query.length < kShortestSegment) return std::nullopt;
    query.ForgetHit();
    return query;
}

std::optional<int32_t> rounds_WaterCrossing(const Segment& segment) {
    const int32_t level = EnvDef.water_level;
    if (level == 0 || level <= segment.box.min.z || level >= segment.box.max.z) return std::nullopt;

    // Not by the direction: that of a long and flat segment has no height at all.
    return static_cast<int32_t>(int64_t{segment.length} * (segment.start.z - level) /
                                (segment.start.z - segment.end.z));
}

std::optional<int32_t> rounds_TerrainCrossing(const Segment& segment) {
    const GroundTrace ground = polytrn_LineOfSight(segment.start, segment.end);
    if (ground.clear) return std::nullopt;
    const int32_t distance = math_Distance(ground.point, segment.start);
    if (distance <= segment.length) return distance;

    // The search goes in whole steps, and has found a point beyond the end.
    const int32_t height = polytrn_GetHeightInterp(segment.end.x, segment.end.y);
    if (segment.end.z >= height) return std::nullopt;
    const int64_t drop = segment.box.max.z - segment.box.min.z;
    if (drop <= kLeastDrop) return segment.length;
    return static_cast<int32_t>(segment.length * std::min<int64_t>(math_Abs(height - segment.start.z), drop) / drop);
}

RoundQuery& rounds_HitTestObjects(const CollideList& list, RoundQuery& query, FaceSides sides) {
    query.ForgetHit();
    TestList(list, query, sides);
    return query;
}

RoundQuery& rounds_HitTestWorld(RoundQuery& query) {
    rounds_HitTestObjects(CollideSet.statics, query, FaceSides::kUnlessOneSided);
    TestList(CollideSet.movers, query, FaceSides::kUnlessOneSided);
    return query;
}

RoundQuery& rounds_ScanPool(PoolId pool, RoundQuery& query) {
    query.ForgetHit();
    for (DCB& object : dcb_Objects(pool)) {
        if (!object.graphic || object.flags.Has(DcbFlag::kHidden) || query.Skips(&object)) continue;
        const int32_t radius = math_MulFixRound(hull_ModelOf(object)->radius, hull_ScaleOf(object));
        TestFaces(object, radius, query, FaceSides::kFrontOnly);
    }
    return query;
}

RoundQuery& rounds_HitTestModel(DCB& object, RoundQuery& query, FaceSides sides) {
    return TestFaces(object, object.bound_radius, query, sides);
}

RoundQuery& rounds_HitTestFiltered(DCB& object, RoundQuery& query, FaceSides sides) {
    return IsPassedOver(object, query) ? query : rounds_HitTestModel(object, query, sides);
}

RoundQuery& rounds_HitTestDynamic(RoundQuery& query, int32_t extra_radius) {
    query.ForgetHit();
    RoundQuery each = query;
    CollideSet.people.ForEachIn(query.box.Grown(extra_radius), [&](const CollideRow& row) {
        if (!query.LinePasses(row.pos, row.radius + extra_radius) || IsPassedOver(*row.object, query)) return;
        rounds_HitTestSkeleton(*row.object, each, extra_radius);
        if (each.hit && each.hit_distance < query.hit_distance) query = each;
    });
    return query;
}

RoundQuery& rounds_HitTestSkeleton(DCB& person, RoundQuery& query, int32_t extra_radius) {
    query.ForgetHit();
    query.hit_subowner = -1;
    if (person.flags.Has(DcbFlag::kHidden) || SharesGunGroup(person, query.skip[0])) return query;

    collide_Count(CollisionCounter::kSkeletons);
    const PosedHull skeleton(person, person.graphic);
    for (int bone = skeleton.PartCount() - 1; bone >= 0; --bone) {
        if (person.hit_parts & PartBit(bone)) continue;
        const GpmCObject& shape = skeleton.Shape(bone);
        const FixVec3 centre = math_TransformPoint(skeleton.Matrix(bone), shape.centre);
        const int32_t along = query.Along(centre);
        if (along < 0 || along > query.length) continue;
        if (!query.LinePasses(centre, HitRadius(bone, shape.radius, extra_radius))) continue;

        query.hit_bone = bone;
        if (query.hit) continue;
        query.hit = true;
        query.hit_distance = along - shape.radius / 2;
        query.hit_dcb = &person;
        query.hit_material = SurfaceKind::kFlesh;
        query.hit_flags = shape.file_word;
        query.hit_subowner = bone;
    }
    return query;
}

std::optional<FixVec3> rounds_HitNormal(const RoundQuery& query) {
    if (!query.hit_dcb) return std::nullopt;
    const PosedHull hull(*query.hit_dcb);
    if (query.hit_subowner < 0 || query.hit_subowner >= hull.PartCount()) return std::nullopt;
    const GpmCObject& shape = hull.Shape(query.hit_subowner);
    if (query.hit_ssubowner < 0 || query.hit_ssubowner >= std::ssize(shape.faces)) return std::nullopt;

    constexpr int32_t kStep = kFixOne / kGpmCNormalOne;
    const GpmCNormal& normal = shape.normals[shape.faces[query.hit_ssubowner].normal];
    const FixVec3 local = {normal.x * kStep, normal.y * kStep, normal.z * kStep};
    return math_NormalizeFixed(mtx_TransformFixed(hull.Matrix(query.hit_subowner), local));
}

void rounds_DumpQuery(std::FILE* out, const RoundQuery& query) {
    std::fprintf(out, "X1[0] = %i\nX1[1] = %i\nX1[2] = %i\n", query.start.x, query.start.y, query.start.z);
    std::fprintf(out, "X2[0] = %i\nX2[1] = %i\nX2[2] = %i\n", query.end.x, query.end.y, query.end.z);
    std::fprintf(out, "hit = %i\nhit_distance = %i\n", query.hit, query.hit_distance);
    std::fprintf(out, "hit_dcb = %08x\n", static_cast<unsigned>(reinterpret_cast<uintptr_t>(query.hit_dcb)));
    std::fprintf(out, "hit_subowner = %i\nhit_ssubowner = %i\n", query.hit_subowner, query.hit_ssubowner);
}
