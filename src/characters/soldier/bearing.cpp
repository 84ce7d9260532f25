// characters/soldier/bearing.cpp
//
// A player turns his view and the body follows; a computer soldier turns his body and the view follows. Either has two
// legs with a yaw each, which shuffle round one after the other while he stands.
#include "characters/soldier/steps.h"
#include "core/random.h"

namespace {

using enum DcbFlag;

constexpr int32_t kLegSlack = math_Degrees(5);  // a standing leg does not move for less ...
constexpr int32_t kLegStrain = 0x15555540;      // ... and does not wait for its beat beyond 30 degrees
constexpr uint32_t kLegBeats = 64;

constexpr int32_t kPlayerLegRate = 0x3000000;
constexpr int32_t kPlayerLegReach = 0x30000000;
constexpr int32_t kHeldViewReach = 0x55555500;                              // 120 degrees
constexpr int32_t kPitchReach = 0x38E38E00, kPronePitchReach = 0x1C71C700;  // 80 and 40 degrees

constexpr int32_t kTrooperTurnRate = 0x4210710;
constexpr int32_t kTrooperLegRate = 0x5000000;
constexpr int32_t kTrooperLegReach = 0x20000000;
constexpr int32_t kGlanceYawRate = 0xE00000, kGlancePitchRate = 0xC00000, kAimRate = 0x1E00000;

constexpr int32_t kAllRoundGunPose = 3;
constexpr int32_t kFaded = 0x300;
constexpr int32_t kSwitchDip = 0x2800000;

bool WantsToShuffle(int32_t strain, bool on_beat) { return strain > kLegSlack && (strain > kLegStrain || on_beat); }

// `a` and `b` are what is measured against the goal.
void ChooseLegTargets(const SoldierTick& tick, int32_t goal, int32_t a, int32_t b) {
    const uint32_t beat = tick.beat % kLegBeats;
    if (WantsToShuffle(math_AngleBetween(goal, b), beat == kLegBeats / 2)) tick.soldier.step_target_b = goal;
    if (WantsToShuffle(math_AngleBetween(goal, a), beat == 0)) tick.soldier.step_target_a = goal;
}

void MoveLegs(PersonDcb& soldier, int shift, int32_t rate, int32_t centre, int32_t reach) {
    math_Ease(soldier.step_yaw_a, soldier.step_target_a, shift, rate);
    math_Ease(soldier.step_yaw_b, soldier.step_target_b, shift, rate);
    math_KeepNear(soldier.step_yaw_a, centre, reach);
    math_KeepNear(soldier.step_yaw_b, centre, reach);
}

void TurnTroopersLegs(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    const int32_t body = soldier_BodyYaw(soldier);
    if (soldier.flags.Has(kOnGuard)) {
        soldier.step_yaw_a = soldier.step_yaw_b = body;
        return;
    }

    const bool four_legged = soldier.def->attrib.Has(ItemAttrib::kLandable);
    if (four_legged || soldier_ActionIs(soldier, AnimFlag::kLocomotion)) {
        soldier.step_yaw_a += (soldier.heading - soldier.step_yaw_a) >> 1;
        soldier.step_yaw_b += (soldier.heading - soldier.step_yaw_a) >> 2;  // from a, not b, on purpose
        soldier.step_target_a = soldier.step_target_b = soldier.heading;
    } else {
        const int32_t halfway = soldier.heading + ((body - soldier.heading) >> 1);
        ChooseLegTargets(tick, halfway, soldier.step_target_a, soldier.step_target_b);
    }
    MoveLegs(soldier, four_legged ? 4 : 2, kTrooperLegRate, body, kTrooperLegReach);
}

void Fade(int32_t& value, int32_t loss) {
    value -= loss;
    if (value <= kFaded) value = 0;
}

}  // namespace

void player_TurnBodyAfterView(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    int32_t& body = soldier_BodyYaw(soldier);
    int32_t& view = soldier.loc.yaw;

    if (soldier.flags.Has(kParachuteOpen)) {
        math_Ease(body, view, 4);
        soldier_PlantLegs(soldier, body);
    }
    if (soldier.flags.HasAny({kParachuteOpen, kOnLadder, kOnGuard})) {
        if (soldier_GunPose(soldier) != kAllRoundGunPose && !soldier_IsTumbling(soldier.parent)) {
            math_KeepNear(view, body, kHeldViewReach);
        }
        soldier.step_yaw_a = soldier.step_yaw_b = body;
        return;
    }

    if (soldier_ActionIs(soldier, AnimFlag::kLocomotion)) {
        soldier.step_target_a = soldier.step_target_b = view;
    } else {
        ChooseLegTargets(tick, view, soldier.step_yaw_a, soldier.step_yaw_b);
    }
    MoveLegs(soldier, 2, kPlayerLegRate, view, kPlayerLegReach);
    body = soldier.step_yaw_b + ((soldier.step_yaw_a - soldier.step_yaw_b) >> 1);
}

void player_LimitViewPitch(PersonDcb& soldier) {
    if (soldier_IsTumbling(soldier.controlled)) return;
    const bool prone = soldier.control_bits.Has(Control::kProne);
    math_KeepNear(soldier.loc.pitch, soldier_BodyPitch(soldier), prone ? kPronePitchReach : kPitchReach);
}

void player_SettleView(PersonDcb& soldier) {
    if (!soldier_IsTumbling(soldier.parent)) {
        const int32_t share = math_EaseStep(soldier.pitch_follow, 5);
        soldier.loc.pitch += share;
        soldier.pitch_follow -= share;
        if (soldier.pitch_follow < 0) ++soldier.pitch_follow;
    }
    if (soldier.switch_ticks > 0) {
        soldier.aim_dip -= kSwitchDip;
        soldier.switch_ticks = static_cast<uint8_t>(std::max(soldier.switch_ticks - 2, 0));
    }
    math_Decay(soldier.aim_dip, 3);
}

void trooper_Turn(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    const int32_t turn = math_EaseStep(soldier.heading - soldier_BodyYaw(soldier), 2, kTrooperTurnRate);
    soldier_BodyYaw(soldier) += turn;
    soldier.loc.yaw += turn;
    TurnTroopersLegs(tick);

    const bool aiming = soldier.fast_turn;
    math_Ease(soldier.loc.yaw, soldier.aim_yaw, aiming ? 2 : 3, aiming ? kAimRate : kGlanceYawRate);
    math_Ease(soldier.loc.pitch, soldier.target_pitch, aiming ? 2 : 3, aiming ? kAimRate : kGlancePitchRate);
    trooper_KeepViewNearBody(soldier);
}

void trooper_KeepViewNearBody(PersonDcb& soldier) {
    constexpr int32_t kSwivellingGunPoses[] = {kAllRoundGunPose, 4, 5, 7};
    if (std::ranges::count(kSwivellingGunPoses, soldier_GunPose(soldier))) return;
    math_KeepNear(soldier.loc.yaw, soldier_BodyYaw(soldier), kQuarterTurn);
}

void soldier_ShakeOffRecoil(PersonDcb& soldier) {
    if (const int32_t kick = math_EaseStep(soldier.recoil, 3)) {
        soldier.loc.pitch += kick >> 3;
        soldier.loc.yaw += math_Rand16() & 1 ? kick >> 1 : -(kick >> 1);
        Fade(soldier.recoil, kick >> 1);
    }
    math_Decay(soldier.lean, 4);
    Fade(soldier.motion_error, (soldier.motion_error + 4) >> 4);
}
