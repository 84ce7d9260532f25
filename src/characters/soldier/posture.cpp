// characters/soldier/posture.cpp
//
// A body that lies takes the slope of the ground, one that flies dead tumbles, and all others stand upright.
#include "characters/animation/skeleton.h"
#include "characters/soldier/steps.h"
#include "core/math/math_float.h"
#include "terrain/query.h"
#include "weapons/hull_traces.h"
#include "weapons/local_player.h"

namespace {

using enum DcbFlag;

constexpr int32_t kProbeAhead = 0x5800, kProbeAside = kProbeAhead / 4;
constexpr int32_t kProbeAbove = 0x4000, kProbeBelow = 0x20000;
constexpr int32_t kTooSteep = 0x2AAAAA80, kTooSteepToLie = 0x22222200;  // 60 and 48 degrees
constexpr int32_t kTrooperMostTilt = 0x271C71A0;                        // 55 degrees
constexpr int32_t kPlayerSlip = 0x200, kTrooperSlip = 0x800;

constexpr int32_t kTumbleStep = 0xFFFFFF, kTumbleViewRate = 0x2800000;
constexpr int32_t kHeadRollReach = 0xE38E380;  // 20 degrees
constexpr int32_t kRollOverRate = 0x4000000;

constexpr int32_t kHeadClearance = 0x1000, kHeadRadius = 0x4000;
constexpr int32_t kTallestNeck = 0xD000, kLowestHead = 0x2000, kTrooperShortestNeck = 0x9000;

struct Tilt {
    int32_t pitch, roll;
};

bool IsRollingOver(const DCB& soldier) {
    return soldier.anim_request == kAnimRollLeft || soldier.anim_request == kAnimRollRight;
}

bool LiesOnTheGround(const PersonDcb& soldier) {
    if (soldier.def->attrib.Has(ItemAttrib::kLandable) || soldier_ActionIs(soldier, AnimFlag::kLying)) return true;
    return soldier_IsDead(soldier) && !soldier.flags.HasAny({kOnLadder, kInWater, kAirborne});
}

// How much higher the ground is `reach` along that yaw than on the opposite side.
int32_t Rise(const DCB& soldier, int32_t yaw, int32_t reach) {
    const auto height = [&](FixVec3 offset) {
        return objhull_DropTest2(soldier, {offset.x, offset.y, kProbeAbove}, kProbeAbove + kProbeBelow);
    };
    const FixVec3 offset = math_AlongYaw(yaw, reach);
    return height(offset) - height(-offset);
}

Tilt MeasureGround(const SoldierTick& tick) {
    const int32_t ahead = Rise(tick.soldier, tick.soldier.loc.yaw, kProbeAhead);
    const int32_t left = Rise(tick.soldier, tick.soldier.loc.yaw + kQuarterTurn, kProbeAside);
    if (tick.of_player) return {math_Atan2(ahead, 2 * kProbeAhead), math_Atan2(left, 2 * kProbeAside)};

    // The slope stands in for its angle.
    const auto angle = [](int64_t slope) {
        return static_cast<int32_t>(std::clamp<int64_t>(slope, -kTrooperMostTilt, kTrooperMostTilt));
    };
    return {angle(ahead * int64_t{0x4000}), angle(left * int64_t{0x10000})};
}

void SlipIfTooSteep(const SoldierTick& tick, Tilt ground) {
    PersonDcb& soldier = tick.soldier;
    const int32_t limit = tick.of_player && !soldier_IsDead(soldier) ? kTooSteep : kTooSteepToLie;
    const int32_t slip = tick.of_player ? kPlayerSlip : kTrooperSlip;
    const auto away_from = [&](int32_t rise, int32_t yaw) {
        if (math_Abs(rise) > limit) soldier.vel += math_AlongYaw(yaw, rise > 0 ? -slip : slip);
    };
    away_from(ground.pitch, soldier.loc.yaw);
    away_from(ground.roll, soldier.loc.yaw + kQuarterTurn);
}

void LetHeadHang(PersonDcb& trooper, int32_t pitch) {
    trooper.target_pitch = pitch;
    trooper.aim_yaw = trooper.heading;
    trooper.fast_turn = false;
}

void LieOnTheGround(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    const Tilt ground = MeasureGround(tick);
    SlipIfTooSteep(tick, ground);

    const int shift = tick.of_player ? 2 : 3;
    math_Ease(soldier_BodyPitch(soldier), ground.pitch, shift);
    if (!tick.of_player || !IsRollingOver(soldier)) math_Ease(soldier.loc.roll, ground.roll, shift);

    if (!soldier_IsDead(soldier)) return;
    if (tick.of_player) {
        math_Ease(soldier.loc.pitch, ground.pitch, 3);
    } else {
        LetHeadHang(soldier, ground.pitch);
    }
}

void Tumble(const SoldierTick& tick) {
    PersonDcb& body = tick.soldier;
    if (tick.Every(4)) {
        const auto swing = [](uint32_t phase) { return (32 - static_cast<int32_t>(phase % 64)) * kTumbleStep; };
        const Tilt goal = {swing(tick.beat), swing(tick.beat / 64 - tick.beat)};
        math_Ease(soldier_BodyPitch(body), goal.pitch, 3);
        math_Ease(body.loc.roll, goal.roll, 3);
        if (tick.of_player) {
            body.loc.yaw += goal.roll >> 3;
            body.target_pitch = goal.pitch + goal.roll;
        } else {
            LetHeadHang(body, goal.pitch + goal.roll);
            body.heading += goal.roll >> 2;
        }
    }
    if (tick.of_player) math_Ease(body.loc.pitch, body.target_pitch, 2, kTumbleViewRate);
}

// From the skeleton, since the camera sits there: and so that it never looks from under the ground.
FixVec3 LocalHead(const PersonDcb& soldier) {
    FixVec3 head = math_VecFromD3DMatrixPos(anim_ComputeBodyPoints(soldier).head);
    if (soldier.flags.Has(kIndoors)) return head - soldier.loc.pos;

    const auto keep_above = [&](int32_t dx, int32_t dy) {
        head.z = std::max(head.z, polytrn_GetHeightInterp(head.x + dx, head.y + dy) + kHeadClearance);
    };
    keep_above(0, 0);
    if (!soldier_IsSeated(soldier)) {
        for (const int32_t side : {-kHeadRadius, kHeadRadius}) keep_above(side, 0), keep_above(0, side);
    }
    return head - soldier.loc.pos;
}

FixVec3 RemotePlayersHead(const PersonDcb& soldier, int32_t neck) {
    const Placement& body = soldier.prev_loc;
    const FixMatrix torso = math_MatFromPlacement({{}, soldier.loc.yaw - body.yaw, 0, soldier.lean});
    const FixMatrix hips = math_MatFromPlacement({{}, body.yaw, body.pitch, soldier.loc.roll});
    FixVec3 head = mtx_TransformFixed(hips, mtx_TransformFixed(torso, {0, 0, std::min(neck, kTallestNeck)}));
    head.z = std::max(head.z, kLowestHead);
    return head;
}

FixVec3 TroopersHead(const PersonDcb& soldier, int32_t neck) {
    neck = std::max(neck, kTrooperShortestNeck);
    FixVec3 head = math_AlongYaw(soldier.loc.yaw - kQuarterTurn, math_MulRot(math_Sin(soldier.lean), neck) * 3 / 4);
    head.z = math_MulRot(math_Cos(soldier.lean), neck);
    return head;
}

}  // namespace

void soldier_TiltBody(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    if (soldier.flags.HasAll({kDead, kAirborne})) {
        Tumble(tick);
    } else if (!LiesOnTheGround(soldier)) {
        math_Decay(soldier_BodyPitch(soldier), 4);
        math_Decay(soldier.loc.roll, 4);
    } else if (tick.Every(2)) {
        LieOnTheGround(tick);
    }
}

void soldier_RollHead(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    if (tick.of_player && IsRollingOver(soldier)) {
        soldier.head_roll += soldier.anim_request == kAnimRollLeft ? -kRollOverRate : kRollOverRate;
    } else if (soldier.anim_request == kAnimIdleProne) {
        math_Decay(soldier.head_roll, tick.of_player ? 4 : 5);
    } else {
        math_Ease(soldier.head_roll, soldier.loc.roll, 4);
        math_KeepNear(soldier.head_roll, soldier.loc.roll, kHeadRollReach);
    }
}

void soldier_PlaceHead(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    const int32_t neck = tick.motion.p - tick.motion.h;
    soldier.view_offset = !tick.of_player           ? TroopersHead(soldier, neck)
                          : player_IsLocal(soldier) ? LocalHead(soldier)
                                                    : RemotePlayersHead(soldier, neck);
}
