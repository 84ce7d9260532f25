// characters/soldier/smoothing.cpp
//
// A soldier whom another machine moves goes to each state that arrives in small steps, instead of jumping there.
// A new state is known by `net_tick` 0; `net_target`, `net_yaw` and `net_pitch` are then turned into steps in place.
#include <algorithm>
#include <span>

#include "ai/ai_record.h"
#include "characters/soldier/steps.h"
#include "netgame/net_game.h"
#include "netgame/own_track.h"
#include "server/players.h"
#include "weapons/hull_traces.h"
#include "weapons/local_player.h"

namespace {

constexpr int16_t kStaleTicks = 512;
constexpr int16_t kHandsOffTicks = 62;
constexpr int32_t kTooFarToSlide = math_Metres(2), kMostAhead = math_Metres(2.3);
constexpr int32_t kPlayerTolerance = 0x2AAA;
constexpr int32_t kFallingSpeed = 0x686;

constexpr int16_t kHostTicks = 10;
constexpr int16_t kOwnMovingTicks = 48;  // the host's echo of the client's own soldier corrects him gently

struct Spread {
    int32_t below;  // distance
    int16_t ticks;
};
constexpr Spread kPlayerSpreads[] = {{0x3000, 6},  {0x4000, 7},   {0x5000, 8},    {0x6000, 9},
                                     {0x7000, 7},  {0x8000, 8},   {0xA000, 10},   {0xC000, 12},
                                     {0xE000, 14}, {0x10000, 16}, {INT32_MAX, 18}};
constexpr Spread kTrooperSpreads[] = {{0x2000, 0}, {0x2AAA, 3}, {0x4000, 4}, {0x5555, 5}, {0x8000, 8}, {INT32_MAX, 16}};

// He must not be held back for where the host has not followed him yet, or whoever plays from far away would run slower
// than the others.
OwnTrack g_own_track;

FixVec3 WayUntilAShotArrives(const SoldierTick& tick) {
    constexpr uint32_t kMostTicks = 32;  // kMostAhead, when he runs
    const PersonDcb& soldier = tick.soldier;
    const bool flies = soldier.flags.Has(DcbFlag::kAirborne);
    // His legs go on for a moment after his keys.
    const bool stops = tick.of_player && !flies && !soldier.control_bits.Has(Control::kMoving);
    if (NetGame.is_host || player_IsLocal(soldier) || stops ||
        soldier.flags.HasAny({DcbFlag::kDead, DcbFlag::kOnLadder}))
        return {};
    const FixVec3 walk =
        math_AlongYaw(soldier.net_yaw, tick.motion.x) + math_AlongYaw(soldier.net_yaw + kQuarterTurn, tick.motion.y);
    FixVec3 way = net_WayUntilAShotArrives(flies ? soldier.vel : walk, kMostTicks);
    // Down a slope or stairs he is lower there, and would else be held up in the air. Over an edge he is not yet.
    constexpr int32_t kDeepestFloor = math_Metres(3);
    const auto floor = [&](FixVec3 at) { return objhull_DropTest2(soldier, at - soldier.loc.pos, kDeepestFloor); };
    const int32_t rise = flies ? 0 : floor(soldier.net_target + way) - floor(soldier.net_target);
    if (rise < 0 && -rise < math_FlatLength(way)) way.z = rise;
    return way;
}

int16_t TicksFor(std::span<const Spread> table, int32_t distance) {
    return std::ranges::find_if(table, [=](const Spread& row) { return distance < row.below; })->ticks;
}

int16_t PlayerTicks(const PersonDcb& soldier, FixVec3 way) {
    if (math_Length(way) < kPlayerTolerance) return 0;
    if (NetGame.is_host) return kHostTicks;
    if (player_IsLocal(soldier)) return soldier.control_bits.Has(Control::kMoving) ? kOwnMovingTicks : kStaleTicks;
    return TicksFor(kPlayerSpreads, math_FlatLength(way));
}

int32_t TurnTicks() { return NetGame.is_host ? 2 : 12; }

int32_t StepOf(int32_t way, int32_t ticks) { return ticks ? (way + ticks / 2) / ticks : 0; }

// His own ground contact and gravity know his height better than the network does.
void SpareHeight(PersonDcb& soldier, FixVec3 way) {
    FixVec3& step = soldier.net_target;
    if (NetGame.is_host) {
        step.z = 0;
        if (math_Abs(soldier.vel.z) > kFallingSpeed) step = {};
    } else if (math_Abs(way.z) < 2 * kPlayerTolerance + 1) {
        step.z = math_Abs(way.z) < kPlayerTolerance ? 0 : step.z >> 1;
    }
}

// The host takes no such leap from a client.
void Leap(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    if (!NetGame.is_host) {
        soldier.loc.pos = soldier.net_target;
        if (tick.of_player && !player_IsLocal(soldier)) {
            soldier.loc.yaw = soldier.net_yaw;
            soldier.loc.pitch = soldier.net_pitch;
        }
    }
    soldier.net_target = {};
    soldier.net_yaw = soldier.net_pitch = soldier.net_ticks = 0;
}

void PlanSteps(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    constexpr int32_t kFarthestAstray = math_Metres(9);  // two seconds of running: he may have turned back
    const FixVec3 from = player_IsLocal(soldier)
                             ? g_own_track.NearestTo(soldier.net_target, soldier.loc.pos, kFarthestAstray)
                             : soldier.loc.pos;
    const int32_t ahead = NetGame.is_host || player_IsLocal(soldier) ? 0 : kMostAhead;
    if (math_Distance(soldier.net_target, from) > kTooFarToSlide + ahead) return Leap(tick);

    const FixVec3 way = soldier.net_target + WayUntilAShotArrives(tick) - from;
    const int16_t ticks = tick.of_player ? PlayerTicks(soldier, way) : TicksFor(kTrooperSpreads, math_Length(way));
    soldier.net_ticks = ticks;
    soldier.net_target = {StepOf(way.x, ticks), StepOf(way.y, ticks), StepOf(way.z, ticks)};
    if (!tick.of_player) return;

    SpareHeight(soldier, way);
    soldier.net_yaw = StepOf(soldier.net_yaw - soldier.loc.yaw, TurnTicks());
    soldier.net_pitch = StepOf(soldier.net_pitch - soldier.loc.pitch, TurnTicks());
}

}  // namespace

bool soldier_MayBeCorrected(const PersonDcb& soldier, int32_t way) {
    constexpr int32_t kTicksForAMetre = 4 * kTicksPerSecond, kMostMetresAtOnce = 3;
    SrvPlayer* player = NetGame.is_host ? server_FindPlayerByObject(soldier) : nullptr;
    return !player ||
           player->corrections.Spend(math_MulFixRound(way, kTicksForAMetre), kMostMetresAtOnce * kTicksForAMetre);
}

void soldier_LetGoWhenCutOff(DCB& player) {
    if (player.net_tick < kHandsOffTicks) return;
    // On foot, these are the bits to walk, jump and lean.
    player.control_bits.Clear({Control::kThrottle, Control::kHorn, Control::kExtraKey1, Control::kExtraKey2});
    player.ctrl_extra = {};
    player.ctrl_lift = 0;
    DCB* vehicle = player.controlled;
    if (!vehicle) return;
    player.control_bits.Set(Control::kFreeLook);
    if (vehicle->ai && vehicle->holder == &player) vehicle->ai->net_speed = vehicle->ai->net_side = 0;
}

bool soldier_FollowNetwork(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    const bool local = player_IsLocal(soldier);
    const bool moved_here = tick.of_player ? NetGame.is_host && local : NetGame.is_host || local;
    if (moved_here) return true;

    if (local) g_own_track.Note(soldier.loc.pos);
    if (soldier.net_tick == 0) PlanSteps(tick);
    if (tick.of_player && !local && soldier.net_tick < TurnTicks()) {
        soldier.loc.yaw += soldier.net_yaw;
        soldier.loc.pitch += soldier.net_pitch;
    }
    if (soldier.net_tick < soldier.net_ticks && soldier_MayBeCorrected(soldier, math_FlatLength(soldier.net_target)))
        soldier.loc.pos += soldier.net_target;

    if (NetGame.is_host) soldier_LetGoWhenCutOff(soldier);
    if (soldier.net_tick < kStaleTicks) {
        ++soldier.net_tick;
        return true;
    }
    if (soldier_ActionIs(soldier, AnimFlag::kLocomotion)) soldier.anim_request = kAnimIdle;
    return NetGame.is_host;
}
