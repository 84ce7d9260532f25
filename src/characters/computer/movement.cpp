// characters/computer/movement.cpp
//
// From what a soldier wants to the action that he plays: standing, walking or running, and which kind of each.
#include <span>

#include "characters/computer/decision.h"
#include "mission/script/script_state.h"

namespace {

using enum DcbFlag;

constexpr int32_t kStopsToTurn = 0x1FFFFFE0, kWalksToTurn = 0x15555540;  // 45 and 30 degrees

// Before a small goal he slows down.
struct SlowingDown {
    int32_t within, goal_smaller_than, action;
};
constexpr SlowingDown kSlowingDown[] = {{0x22000, 0x12000, kAnimWalkForward}, {0x42000, 0x22000, kAnimJogForward}};

struct Variant {
    std::array<int32_t, 3> of;  // kAnimReset fills the row
    int32_t action;
};
constexpr std::array<int32_t, 3> kAnyPace = {kAnimWalkForward, kAnimJogForward, kAnimRunForward};
constexpr std::array<int32_t, 3> kRunning = {kAnimJogForward, kAnimRunForward};

constexpr Variant kSwimming[] = {{kAnyPace, kAnimSwimForward},
                                 {{kAnimIdle, kAnimIdle2, kAnimIdle3}, kAnimSwimIdle},
                                 {{kAnimAttack, kAnimAttack2}, kAnimSwimAttack}};
constexpr Variant kUnderFire[] = {{{kAnimIdle, kAnimIdle2}, kAnimCoverIdle}, {kRunning, kAnimCoverRun}};
constexpr Variant kWounded[] = {{kRunning, kAnimWoundedRun}, {{kAnimWalkForward}, kAnimWoundedWalk}};
constexpr Variant kCharging[] = {{{kAnimRunForward}, kAnimRunAttack}};

void Prefer(Decision& decision, int32_t action) {
    decision.action = soldier_ActionOr(decision.soldier, action, decision.action);
}

void Vary(Decision& decision, std::span<const Variant> variants) {
    for (const Variant& variant : variants) {
        if (std::ranges::count(variant.of, decision.action)) Prefer(decision, variant.action);
    }
}

bool IsDragging(const PersonDcb& soldier) { return soldier.drag_link == &soldier; }

void StayAndPlay(Decision& decision, int32_t action) {
    decision.action = action;
    decision.Stay();
}

void Reload(Decision& decision) {
    PersonDcb& soldier = decision.soldier;
    const auto clip = static_cast<int16_t>(soldier.def->clip_size);
    if (clip != 0 && soldier.clip_rounds <= 0 && decision.Knows(kAnimReload)) StayAndPlay(decision, kAnimReload);
    if (soldier.anim_request == kAnimReload) soldier.clip_rounds = clip;
}

void KeepOrLeavePost(Decision& decision) {
    PersonDcb& soldier = decision.soldier;
    if (!soldier.flags.Has(kOnGuard)) {
        const bool was_guarding = soldier.anim_request >= kAnimGuard && soldier.anim_request <= kAnimGuardCover;
        if (was_guarding && decision.Knows(kAnimGuardLeave)) StayAndPlay(decision, kAnimGuardLeave);
        return;
    }

    decision.Stay();
    // An empty clip does not keep him from it, on purpose.
    if (!decision.Knows(kAnimGuard)) soldier.flags.Clear(kOnGuard);
    Prefer(decision, kAnimGuard);
    if (soldier.alert) Prefer(decision, kAnimGuardCover);
    if (decision.attacks) Prefer(decision, kAnimGuardAttack);
}

void TakeTheRope(Decision& decision, FixVec3 hold) {
    PersonDcb& soldier = decision.soldier;
    const int32_t distance = math_FlatLength(hold - soldier.loc.pos);
    if (distance > kFixOne) return decision.Go(Intent::kReachRope, hold, distance, kFixOne);

    StayAndPlay(decision, kAnimHoldRope);
    soldier.heading = soldier.aim_yaw = soldier.step_target_a = soldier.step_target_b = soldier.attached_to->loc.yaw;
    soldier.target_pitch = 0;
    decision.has_aimed = true;
}

int32_t Pace(const Decision& decision) {
    if (decision.walks_in && (decision.intent == Intent::kHunt || decision.intent == Intent::kObey)) {
        for (const SlowingDown& row : kSlowingDown) {
            if (decision.distance <= row.within && decision.radius < row.goal_smaller_than) return row.action;
        }
    }
    return decision.IsAlarmed() || decision.soldier.alert ? kAnimRunForward : kAnimWalkForward;
}

// Answers how far he has yet to turn. Who drags a body goes backwards.
int32_t Steer(PersonDcb& soldier, FixVec3 goal) {
    const int32_t about = IsDragging(soldier) ? kHalfTurn : 0;
    soldier_BodyYaw(soldier) += about;
    soldier_SteerTo(soldier, goal, false);
    soldier_BodyYaw(soldier) += about;
    soldier.heading += about;
    return math_AngleBetween(soldier.heading, soldier_BodyYaw(soldier));
}

void SetOut(Decision& decision) {
    PersonDcb& soldier = decision.soldier;
    soldier.goal_point.z = decision.goal.z;
    const int32_t turn = Steer(soldier, decision.goal);
    decision.action = turn > kStopsToTurn ? kAnimStop : turn > kWalksToTurn ? kAnimWalkForward : Pace(decision);

    if (decision.action == kAnimJogForward && !decision.Knows(kAnimJogForward)) decision.action = kAnimRunForward;
    if (decision.action == kAnimRunForward && !decision.Knows(kAnimRunForward)) {
        decision.action = soldier_ActionOr(soldier, kAnimJogForward, kAnimWalkForward);
    }
}

}  // namespace

void trooper_YieldToDuties(Decision& decision) {
    PersonDcb& soldier = decision.soldier;
    Reload(decision);
    if (soldier.flags.Has(kOnLadder)) decision.Stay();
    KeepOrLeavePost(decision);
    if (soldier.flags2.Has(DcbFlag2::kHoldsStill)) decision.Stay(Intent::kHoldStill);
    if (decision.attacks) decision.Stay(Intent::kFight);
    if (wac_ForcedAnim != kAnimReset) StayAndPlay(decision, soldier.anim_request = anim_ValidAction(wac_ForcedAnim));
}

void trooper_ChooseMovement(Decision& decision) {
    PersonDcb& soldier = decision.soldier;
    if (decision.rope_hold && soldier.attached_to) TakeTheRope(decision, *decision.rope_hold);

    if (decision.distance != 0) {
        SetOut(decision);
    } else {
        soldier.flags.Clear(kNoWatchDirection);
        soldier.bumped = kWayFree;
    }
    if (decision.action == kAnimIdle && decision.IsAlarmed()) {
        decision.action = decision.record.lock_target ? kAnimIdle3 : kAnimIdle2;
    }
    soldier.last_mode = static_cast<uint8_t>(decision.intent);
}

void trooper_ChooseVariant(Decision& decision) {
    PersonDcb& soldier = decision.soldier;
    if (IsDragging(soldier)) {
        Prefer(decision, std::ranges::count(kAnyPace, decision.action) ? kAnimDraggerWalk : kAnimDraggerIdle);
        soldier.target_pitch = 0;
        decision.has_aimed = true;
    }
    if (soldier.flags.Has(kInWater)) Vary(decision, kSwimming);
    if (std::exchange(soldier.alert, false)) Vary(decision, kUnderFire);
    if (decision.IsWounded()) Vary(decision, kWounded);
    if (decision.intent == Intent::kCloseIn) Vary(decision, kCharging);
    decision.action = soldier_ActionInWash(soldier, decision.action);
}
