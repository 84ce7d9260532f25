// weapons/round_query.h
//
// What a straight stretch of flight meets: the faces of objects, the bones of people, the water. A RoundQuery is the
// question and its answer: every test begins by forgetting the hit that the query holds, and leaves its own there.
//
//     std::optional<RoundQuery> query = rounds_InitQuery(from, to);
//     if (query && rounds_HitTestWorld(*query).hit) Mark(query->HitPoint());
#pragma once

#include <array>
#include <cstdio>
#include <optional>

#include "code/dcb_flags.h"
#include "core/flag_set.h"
#include "core/math/geometry.h"
#include "render/models/surface_kind.h"

class CollideList;
struct DCB;
enum class PoolId : uint8_t;

struct Segment {
    FixVec3 start = {}, end = {};
    FixVec3 dir = {};  // 1.0 long; zero when the segment has no length
    int32_t length = 0;
    FixBox box = {};

    static Segment Between(FixVec3 start, FixVec3 end) {
        const int32_t length = math_Distance(end, start);
        return {start, end, math_UnitVector(end - start, length), length, FixBox::Between(start, end)};
    }

    FixVec3 At(int32_t distance) const { return start + math_Scale(dir, distance); }

    // How far along its line it comes nearest to the point, and whether that is within the radius.
    int32_t Along(FixVec3 point) const { return math_Dot(point - start, dir); }
    bool LinePasses(FixVec3 point, int32_t radius) const { return math_WithinSphere(At(Along(point)) - point, radius); }

    // The quick test before a hull is looked at: true for every sphere that it meets, and for a few beyond its ends.
    bool MayMeet(FixVec3 centre, int32_t radius) const {
        return box.Overlaps(FixBox::Around(centre, radius)) && LinePasses(centre, radius);
    }

    // Ends it at a point of its line.
    void CutAt(FixVec3 point) {
        end = point;
        length = math_Distance(end, start);
        box = FixBox::Between(start, end);
    }
};

inline constexpr int32_t kShortestSegment = 16;

struct RoundQuery : Segment {
    FlagSet<AmmoFlag> query_flags = {};
    std::array<const DCB*, 4> skip = {};  // never hit: the shooter, what he controls, the parent of that, one more

    bool hit = false;
    int32_t hit_distance = 0;  // from the start; `length` without a hit
    DCB* hit_dcb = nullptr;
    SurfaceKind hit_material = SurfaceKind::kNull;
    uint32_t hit_flags = 0;     // of the face or bone; no round asks
    int32_t hit_subowner = 0;   // the part of the hull; of a person, the highest bone that it passes ...
    int32_t hit_bone = 0;       // ... and the lowest
    int32_t hit_ssubowner = 0;  // the face within the part

    bool Skips(const DCB* object) const { return object && std::ranges::find(skip, object) != skip.end(); }
    FixVec3 HitPoint() const { return At(hit_distance); }
    void ForgetHit() {
        hit = false;
        hit_distance = length;
    }
};

// Nothing for a segment shorter than kShortestSegment.
std::optional<RoundQuery> rounds_InitQuery(FixVec3 start, FixVec3 end);

// How far along it crosses the water level; nothing when it stays on one side or only touches it.
std::optional<int32_t> rounds_WaterCrossing(const Segment& segment);

// How far along it meets the ground.
std::optional<int32_t> rounds_TerrainCrossing(const Segment& segment);

// Which faces are hit from behind, besides the two-sided ones.
enum class FaceSides { kFrontOnly, kUnlessOneSided };

// The tests answer with the query. Those over several objects find the nearest face, and pass over what is hidden,
// skipped, lets rounds through or shares a gun group with the shooter's vehicle.
RoundQuery& rounds_HitTestObjects(const CollideList& list, RoundQuery& query, FaceSides sides);
RoundQuery& rounds_HitTestWorld(RoundQuery& query);  // the statics and the movers, as a round meets them
RoundQuery& rounds_ScanPool(PoolId pool, RoundQuery& query);

// One object. These two keep a hit that is nearer.
RoundQuery& rounds_HitTestModel(DCB& object, RoundQuery& query, FaceSides sides);
RoundQuery& rounds_HitTestFiltered(DCB& object, RoundQuery& query, FaceSides sides);  // unless it is passed over

// People, by the spheres of their bones grown by `extra_radius`: the nearest who is hit, or the one person.
RoundQuery& rounds_HitTestDynamic(RoundQuery& query, int32_t extra_radius);
RoundQuery& rounds_HitTestSkeleton(DCB& person, RoundQuery& query, int32_t extra_radius);

// The outward normal of the face that was hit, in the world; nothing when the query names no face.
std::optional<FixVec3> rounds_HitNormal(const RoundQuery& query);

void rounds_DumpQuery(std::FILE* out, const RoundQuery& query);
