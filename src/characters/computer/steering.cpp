// characters/computer/steering.cpp
//
// A soldier heads for the next node of a path, or else straight for his goal. He knows of an obstacle only once he has
// bumped into it: then he looks on rings around himself for the cheapest point that he can reach, and goes there first.
#include "ai/path.h"
#include "characters/computer/decision.h"
#include "terrain/sky/env_def.h"
#include "weapons/hull_traces.h"
#include "weapons/line_of_sight.h"

namespace {

constexpr int32_t kAboveHisFeet = 0x6000, kAboveTheGoal = 0x2000, kAboveADetour = 0x7000;
constexpr int32_t kElbowRoom = 0x2000, kShoulderRoom = 0x5000;
constexpr FixVec3 kHipHigh = {0, 0, kFixOne / 2};
constexpr int32_t kReached = kFixOne, kRightThere = kFixOne / 2;
constexpr uint8_t kAnyNode = 0xFF;

// A degree off his course costs 1.
constexpr int kRings = 14;
constexpr int kFirstRingCost = 10, kRingCost = 5, kWaterCost = 195, kDeadEndCost = 390;
constexpr int kWidestTurn = 120, kTurnStep = 30;
constexpr int32_t kStraightOn = 0x15555540;  // 30 degrees: that way is blocked

FixVec3 OnTheGround(const DCB& soldier, FixVec3 offset, int32_t lift) {
    const FixVec3 at = soldier.loc.pos + offset;
    return {at.x, at.y, objhull_DropTest2(soldier, offset + FixVec3{0, 0, kFixOne}, 2 * kFixOne) + lift};
}

bool IsWayClear(const PersonDcb& soldier, FixVec3 from, FixVec3 to, int32_t room = kElbowRoom) {
    const DCB* ordered_to = soldier.placement_rec ? soldier.placement_rec->order_obj : nullptr;
    const LineEnd start = {from, &soldier}, end = {to, ordered_to ? ordered_to : &soldier};
    return los_TerrainClear(start, end, kElbowRoom) && los_TraceObject(start, end, room, true);
}

FixVec3 NextOnThePath(const PersonDcb& soldier, FixVec3 start, FixVec3 goal) {
    _AIPath path = {};
    const bool found =
        path.FindPath(start, goal, kAnyNode) == PathResult::kFound ||
        (soldier.interior_refs[0] != 0 && path.FindWayOut(soldier, start, goal, kAnyNode) == PathResult::kFound);
    if (!found) return goal;
    const std::optional<FixVec3> node = path.GetCurrentNodePos();
    if (node && math_FlatLength(*node - start) < kReached) ++path.current;
    const FixVec3 next = path.GetCurrentNodePos().value_or(goal);

    // Half way to a node it is the nearest, and the one after it his aim. That must not lead him into a door post.
    const auto fits_through = [&](FixVec3 from) {
        return IsWayClear(soldier, from + kHipHigh, next + kHipHigh, kShoulderRoom);
    };
    const bool cuts_corner =
        math_FlatLength(path.start - start) >= kRightThere && !fits_through(start) && fits_through(path.start);
    return cuts_corner ? path.start : next;
}

// `wanted` itself when there is none.
FixVec3 FindDetour(PersonDcb& soldier, FixVec3 start, FixVec3 wanted, FixVec3 goal) {
    const int32_t course = math_Bearing(wanted - start);
    FixVec3 detour = wanted;
    int best = INT32_MAX;
    for (int ring = 0; ring < kRings; ++ring) {
        const int32_t reach = (2 + ring) * kFixOne;
        for (int turn = -kWidestTurn; turn <= kWidestTurn; turn += kTurnStep) {
            int cost = std::abs(turn) + kFirstRingCost + ring * kRingCost;
            const int32_t yaw = course + math_Degrees(turn);
            if (cost >= best || math_AngleBetween(yaw, soldier_BodyYaw(soldier)) < kStraightOn) continue;

            const FixVec3 point = OnTheGround(soldier, math_AlongYaw(yaw, reach), kAboveADetour);
            if (math_Abs(point.z - start.z) > reach || !IsWayClear(soldier, start, point)) continue;
            if (env_IsUnderWater(point.z)) cost += kWaterCost;
            if (cost >= best) continue;

            if (!IsWayClear(soldier, point, goal)) {
                cost += kDeadEndCost;
                if (cost > best || soldier.bumped == kBlockedAgain) continue;
            }
            best = cost;
            detour = point;
        }
    }
    return detour;
}

}  // namespace

void soldier_SteerTo(PersonDcb& soldier, FixVec3 goal, bool direct) {
    const FixVec3 start = OnTheGround(soldier, {}, kAboveHisFeet);
    goal.z += kAboveTheGoal;

    FixVec3 next = soldier.bumped == kOnDetour ? soldier.detour : direct ? goal : NextOnThePath(soldier, start, goal);
    if (soldier.bumped == kBlocked || soldier.bumped == kBlockedAgain) {
        next = soldier.detour = FindDetour(soldier, start, next, goal);
        soldier.bumped = kOnDetour;
    }
    if (math_FlatLength(next - start) < kReached) soldier.bumped = kWayFree;
    soldier.heading = math_Bearing(next - start);
}
