// weapons/ordnance/missiles.cpp
//
// Guidance: each step chooses a point, turns the round towards it as far as its fins allow, and sets its speed. The
// flight itself is that of any round.
#include "ai/messages.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "code/objects/sensors.h"
#include "code/weapons/aiming.h"
#include "hud/markers.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "weapons/local_player.h"
#include "weapons/ordnance/classes.h"
#include "weapons/rounds/round_steps.h"
#include "weapons/soldier_aim.h"

namespace {

constexpr int32_t kUsualTurnRate = 6734910;  // 35 degrees a second
constexpr int32_t kLaunchSlowdown = 8;       // it leaves the tube with this share of its velocity

// Missiles that come down from above

// Each phase aims so high above the target, until the way that is left is so short. Both are shares of the first range.
struct ClimbPhase {
    int32_t ends_at, height;
};

struct ClimbProfile {
    std::array<ClimbPhase, kTerminalPhase> phases;
    int32_t least_range;
};

constexpr ClimbPhase Phase(double ends_at, double height) {
    return {math_FloatToFix(ends_at), math_FloatToFix(height)};
}

constexpr ClimbProfile kHighApproach = {{Phase(1, 0.6), Phase(0.55, 0.5), Phase(0.5, 0.4), Phase(0.3, 0.15)},
                                        300 * kFixOne};
constexpr ClimbProfile kTopAttack = {{Phase(1, 0.1), Phase(0.9, 0.5), Phase(0.7, 0.6), Phase(0.3, 0.4)}, 75 * kFixOne};

constexpr int32_t kLongestRange = 1000 * kFixOne;
constexpr int32_t kBlindRange = 1200 * kFixOne;  // where it aims without a target
constexpr int32_t kTicksOnRail = 6;
constexpr int kTrackingPhase = 3;  // from here on the launcher's aim counts again
constexpr int32_t kOvershot = math_Degrees(100);

// The seeker

constexpr int32_t kHostSearches = -1;  // as `lock_timer`
constexpr int32_t kSearchInterval = kTicksPerSecond, kLockHold = kTicksPerSecond / 2;
constexpr int32_t kMotorStart = 31;  // age
constexpr int32_t kHardTurn = math_Degrees(2), kPassed = math_Degrees(90);
constexpr int64_t kSeekerCone = 8;  // times "boresight_maxang"
constexpr int32_t kFuseRange = kFixOne / 2, kWarningRange = 400 * kFixOne;
constexpr int32_t kWarningTicks = 31;

int32_t LargerTurn(const Aim& aim) { return std::max(math_Abs(aim.yaw), math_Abs(aim.pitch)); }

void Steer(RoundSlot& round, const Aim& turn, int32_t speed) {
    const AMMODEF& ammo = rounds_AmmoOf(round);
    const bool has_rates = ammo.max_pitch_rate > 0 && ammo.max_yaw_rate > 0;
    const int32_t pitch_rate = has_rates ? ammo.max_pitch_rate : kUsualTurnRate;
    const int32_t yaw_rate = has_rates ? ammo.max_yaw_rate : kUsualTurnRate;
    round.loc.pitch += std::clamp(turn.pitch, -pitch_rate, pitch_rate);
    round.loc.yaw += std::clamp(turn.yaw, -yaw_rate, yaw_rate);
    round.vel = math_DirFromAngles({{}, round.loc.yaw, round.loc.pitch}, speed);
}

void RunMotor(RoundSlot& round, const Aim& turn, int32_t slowdown) {
    Steer(round, turn, rounds_PerTick(rounds_AmmoOf(round).velocity / slowdown));
}

void Cruise(RoundSlot& round, const Aim& turn) {
    const int32_t top = std::max(math_MulFixRound(rounds_PerTick(rounds_AmmoOf(round).velocity), kFixOne * 3 / 2), 0);
    Steer(round, turn, std::clamp(math_Length(round.vel), math_MulFixRound(top, kFixOne / 4), top));
    round.vel.z -= kRoundGravity;
}

void Detonate(RoundSlot& round, bool announce) {
    round.missile.missile_flags.Set(MissileFlag::kFinished);
    round.ammo_flags.Set(AmmoFlag::kDetonateNow);
    if (announce) ord_SendState(round, MissileNews::kDetonate);
}

void SetTarget(MissileTail& missile, DCB* target) {
    missile.target = target;
    missile.missile_flags.SetIf(target, MissileFlag::kHasTarget);
}

void AimAt(MissileTail& missile, const Placement& place) {
    missile.aim = place.pos;
    missile.aim_angles = {place.yaw, place.pitch, place.roll};
}

DCB* LockOf(const DCB* launcher) {
    return launcher && launcher->placement_rec ? launcher->placement_rec->lock_target : nullptr;
}

// Leaves aim and target alone when the launcher has neither.
void AskLauncher(RoundSlot& round) {
    DCB* launcher = round.holder;
    const TargetFn ask = launcher && launcher->def ? launcher->def->ai.target : nullptr;
    if (const std::optional<Destination> answer = ask ? ask(*launcher) : std::nullopt) {
        AimAt(round.missile, answer->loc);
        SetTarget(round.missile, answer->object);
    }
}

bool HasAim(const MissileTail& missile) { return missile.target || missile.aim != FixVec3{}; }

// False when it has nothing to be guided by.
bool KeepsGuidance(RoundSlot& round) {
    if (!round.holder) round.missile.missile_flags.Set(MissileFlag::kFinished);
    return !round.missile.missile_flags.Has(MissileFlag::kFinished);
}

void ChooseAim(RoundSlot& round, DCB* locked) {
    round.missile.missile_flags.Set(MissileFlag::kGuiding);
    if (!locked) return AskLauncher(round);
    SetTarget(round.missile, locked);
    round.missile.aim = dcb_GetViewPoint(*locked);
}

// False when it is there already.
bool BeginClimb(RoundSlot& round, const ClimbProfile& profile) {
    MissileTail& missile = round.missile;
    const int32_t range = objwpn_AimAt(round.loc, missile.aim).ground_distance;
    missile.start_range = std::clamp(range, profile.least_range, kLongestRange);
    missile.launch_aim = missile.aim;
    return range != 0;
}

// Aims above the point as its phase has it, and goes on to the next phase when it is time.
Aim Climb(RoundSlot& round, const ClimbProfile& profile, FixVec3 point) {
    MissileTail& missile = round.missile;
    const ClimbPhase& phase = profile.phases[missile.phase];
    missile.aim = point + FixVec3{0, 0, math_MulFixRound(phase.height, missile.start_range)};
    const Aim aim = objwpn_AimAt(round.loc, missile.aim);
    if (missile.start_range == 0 || math_DivFix(aim.ground_distance, missile.start_range) >= phase.ends_at) return aim;

    missile.missile_flags.Set(MissileFlag::kPhaseChanged);
    if (++missile.phase == kTerminalPhase) {
        missile.last_range = INT32_MAX;
        missile.lock_timer = 0;
    }
    return aim;
}

Aim Dive(RoundSlot& round, FixVec3 point, bool announce) {
    round.missile.aim = point;
    const Aim aim = objwpn_AimAt(round.loc, point);
    if (LargerTurn(aim) > kOvershot && round.missile.last_range < aim.distance) Detonate(round, announce);
    round.missile.last_range = aim.distance;
    return aim;
}

// False when the guidance ends here.
bool LeaveRail(RoundSlot& round) {
    MissileTail& missile = round.missile;
    ChooseAim(round, LockOf(round.holder));
    if (!HasAim(missile)) {
        missile.missile_flags.Set(MissileFlag::kFinished);
        return false;
    }
    if (!BeginClimb(round, kHighApproach)) {
        Detonate(round, true);
        return false;
    }
    ord_SendState(round, MissileNews::kLaunchAim);
    missile.phase = 1;
    missile.missile_flags.Set(MissileFlag::kPhaseChanged);
    return true;
}

// Where the launcher points now, or else where he did last.
FixVec3 DesignatedPoint(RoundSlot& round) {
    round.missile.aim = round.missile.launch_aim;
    AskLauncher(round);
    return round.missile.launch_aim = round.missile.aim;
}

// Where the target is, or else was last seen.
FixVec3 TrackedPoint(MissileTail& missile) {
    if (missile.target) missile.launch_aim = dcb_GetViewPoint(*missile.target);
    return missile.launch_aim;
}

void HoldLock(MissileTail& missile, int32_t ticks) { missile.lock_timer = NetGame.IsClient() ? kHostSearches : ticks; }

void LoseTarget(RoundSlot& round) {
    SetTarget(round.missile, nullptr);
    HoldLock(round.missile, 0);
    ord_SendState(round, MissileNews::kTargetLost);
}

void Search(RoundSlot& round) {
    MissileTail& missile = round.missile;
    missile.lock_timer = kSearchInterval;
    DCB* found = objwpn_DetectTargetInRange(round);
    if (!found) return;
    if (!rounds_IsFlare(found)) {
        SetTarget(missile, found);
        return ord_SendState(round, MissileNews::kNewTarget);
    }
    missile.aim = found->loc.pos;
    SetTarget(missile, nullptr);
    missile.lock_timer = kLockHold;
    ord_SendState(round, MissileNews::kAimPoint);
}

void KeepTarget(RoundSlot& round) {
    MissileTail& missile = round.missile;
    if (rounds_Age(round) > 1) {
        if (missile.target && missile.target->hit_points < 1) LoseTarget(round);
        if (missile.lock_timer == 0 && !NetGame.IsClient()) Search(round);
    } else if (!missile.missile_flags.Has(MissileFlag::kGuiding)) {
        ChooseAim(round, nullptr);
        HoldLock(missile, missile.target ? kLockHold : kSearchInterval);
    }
}

// The host's decisions about a seeker that has something to fly at.
void JudgeApproach(RoundSlot& round, const Aim& aim) {
    MissileTail& missile = round.missile;
    const int32_t turn = LargerTurn(aim), boresight = rounds_AmmoOf(round).boresight_angle;
    if (turn > kHardTurn) missile.lock_timer = kLockHold;
    if (missile.target && boresight != kAmmoUnset && turn > kSeekerCone * boresight) LoseTarget(round);
    missile.last_range = aim.distance;
    if (turn > kPassed || aim.distance < kFuseRange) Detonate(round, true);
    if (missile.target && missile.target->ai && aim.ground_distance < kWarningRange)
        ai_PostMessage(*missile.target->ai, {AiMessageKind::kMissileWarning});
}

void WarnLocalPlayer(const RoundSlot& round) {
    const DCB* target = round.missile.target;
    if (!target || !LocalPlayer.dcb || (target != LocalPlayer.dcb && target->holder != LocalPlayer.dcb)) return;
    LocalPlayer.lock_warn = kWarningTicks;
    hud_UpdateTrackedObject(round);
}

}  // namespace

void ord_InitRocket(RoundSlot& round) { round.missile = {}; }

void ord_InitStinger(RoundSlot& round) {
    if (round.holder && round.holder->placement_rec) {
        SetTarget(round.missile, objwpn_DetectTargetInRange(round));
        round.holder->placement_rec->lock_target = round.missile.target;
    }
    RunMotor(round, {}, kLaunchSlowdown);
    HoldLock(round.missile, kLockHold);
}

void ord_InitJavelin(RoundSlot& round) {
    MissileTail& missile = round.missile;
    SetTarget(missile, LockOf(round.holder));
    if (missile.target) {
        AimAt(missile, missile.target->loc);
    } else {
        missile.aim = round.holder ? soldier_GetAimPoint(*round.holder, kBlindRange, 0, 0)
                                   : math_DirFromAngles(round.loc, kBlindRange);
    }
    missile.launch_aim = missile.aim;
    RunMotor(round, {}, kLaunchSlowdown);
}

void ord_MoveRocket(RoundSlot& round) { round.missile.phase = std::max<uint16_t>(round.missile.phase, 1); }

void ord_MoveStinger(RoundSlot& round) {
    MissileTail& missile = round.missile;
    if (missile.missile_flags.Has(MissileFlag::kFinished)) return;
    if (missile.lock_timer > 0) --missile.lock_timer;
    KeepTarget(round);

    Aim aim = {};
    if (HasAim(missile)) {
        if (missile.target) missile.aim = dcb_GetViewPoint(*missile.target);
        aim = objwpn_AimAt(round.loc, missile.aim);
        if (!NetGame.IsClient()) JudgeApproach(round, aim);
        WarnLocalPlayer(round);
    }
    const int32_t burning = rounds_Age(round) - kMotorStart;
    if (burning >= 0) RunMotor(round, aim, std::max(kLaunchSlowdown - burning, 1));
}

void ord_MoveHellfire(RoundSlot& round) {
    MissileTail& missile = round.missile;
    if (!KeepsGuidance(round)) return;
    if (missile.phase == 0) {
        if (missile.lock_timer++ < kTicksOnRail) return Cruise(round, {});
        if (!LeaveRail(round)) return;
    }

    const FixVec3 point = missile.phase >= kTrackingPhase ? DesignatedPoint(round) : missile.launch_aim;
    Aim aim = missile.phase < kTerminalPhase ? Climb(round, kHighApproach, point) : Aim{};
    if (missile.missile_flags.Has(MissileFlag::kPhaseChanged)) ord_SendState(round, MissileNews::kPhase);
    missile.missile_flags.Clear(MissileFlag::kPhaseChanged);
    if (missile.phase == kTerminalPhase) aim = Dive(round, point, true);
    Cruise(round, aim);
}

void ord_MoveJavelin(RoundSlot& round) {
    MissileTail& missile = round.missile;
    if (!KeepsGuidance(round)) return;
    if (!missile.missile_flags.Has(MissileFlag::kGuiding)) {
        ChooseAim(round, missile.target);
        if (!BeginClimb(round, kTopAttack)) return Detonate(round, false);
    }

    const FixVec3 point = TrackedPoint(missile);
    Aim aim = {};
    for (int climbed = -1; missile.phase < kTerminalPhase && climbed != missile.phase;) {
        climbed = missile.phase;
        aim = Climb(round, kTopAttack, point);
    }
    Cruise(round, missile.phase == kTerminalPhase ? Dive(round, point, false) : aim);
}
