// characters/soldier/locomotion.cpp
//
// On land and through the air. A soldier walks by his animation's root motion; his own velocity is only what jumps,
// falls and blasts give him. A computer soldier meets the ground in every second tick, and his height glides between.
#include <numbers>

#include "audio/sound_profiles.h"
#include "characters/soldier/steps.h"
#include "code/objects/hit_points.h"
#include "mission/script/script_state.h"
#include "netgame/client.h"
#include "netgame/net_game.h"
#include "terrain/query.h"
#include "weapons/local_player.h"

namespace {

using enum DcbFlag;

constexpr int32_t kGravity = 0xD0;
constexpr int32_t kFastestFall = -0x8000;
constexpr int32_t kFastestHover = 0x4000;
constexpr int32_t kDropThatIsAFall = 0xF000;
constexpr int32_t kMetrePerSecond = 1057;

constexpr int32_t kRestSpeed = 8;
constexpr int32_t kAirControl = 64;
constexpr int32_t kTrooperAirPush = 0x400;

constexpr int32_t kSlipperySlope = 0x300;
constexpr int32_t kSlideFactor = 0x66640;
constexpr int32_t kSlideSink = -0xA7;

constexpr int32_t kJumpSpeed = 0x1600;
constexpr int32_t kTicksBetweenJumps = 32;
constexpr int32_t kLeanRate = 0x3000000;

constexpr int32_t kChuteOpensAt = -0x3800, kChuteSinksAt = -0x1C00, kChuteBrake = 0x29C;
constexpr int32_t kWindRushesAt = -0x3000;
constexpr int kCanopyFull = 0x7FFF;
constexpr std::array<int, 2> kCanopyOpening = {0x300, 0x200}, kCanopyClosing = {0x40, 0x280};

FixVec3 TurnedIntoTheWorld(int32_t forward, int32_t left, SinCos yaw) {
    return {math_MulRot(yaw.cos, forward) - math_MulRot(yaw.sin, left),
            math_MulRot(yaw.sin, forward) + math_MulRot(yaw.cos, left), 0};
}

void BrakeOnTheGround(FixVec3& velocity) {
    for (int32_t* speed : {&velocity.x, &velocity.y}) {
        *speed = (7 * *speed + 4) >> 3;
        if (math_Abs(*speed) <= kRestSpeed) *speed = 0;
    }
}

void SteerInTheAir(PersonDcb& soldier) {
    if (soldier.control_bits.Has(Control::kMoving)) {
        const int direction = dcb_MoveDirection(soldier);
        const double angle = math_AngleToRadians(soldier.loc.yaw) + direction * std::numbers::pi / 4;
        const int pushes = soldier.flags.Has(kParachuteOpen) && direction == kGoForward ? 2 : 1;
        soldier.vel.x += pushes * math_Trunc(kAirControl * std::cos(angle));
        soldier.vel.y += pushes * math_Trunc(kAirControl * std::sin(angle));
    }
    soldier.vel.x = soldier.vel.x * 63 >> 6;
    soldier.vel.y = soldier.vel.y * 63 >> 6;
}

void SlideIfTooSteep(SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    soldier.flags.Clear(kSliding);
    if (soldier.parent || soldier.flags.HasAny({kIndoors, kOnLadder, kInWater, kAirborne})) return;
    const GroundSlope slope = polytrn_GetSlope(soldier.loc.pos.x, soldier.loc.pos.y).value_or(GroundSlope{});
    if (math_Length(slope.east, slope.south) < kSlipperySlope) return;

    tick.walk = {-math_MulFixRound(kSlideFactor, slope.east), math_MulFixRound(kSlideFactor, slope.south), 0};
    soldier.vel.z = std::min(soldier.vel.z, kSlideSink);
    soldier.flags.Set(kSliding);
    if (!tick.of_player) soldier.bumped = kBlocked;
}

void Fall(PersonDcb& soldier, int ticks) {
    if (!soldier.flags.HasAny({kOnLadder, kInWater})) soldier.vel.z -= ticks * kGravity;
    soldier.vel.z = std::max(soldier.vel.z, kFastestFall);
}

void Walk(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    soldier.loc.pos += {soldier.vel.x, soldier.vel.y, 0};
    if (!soldier.flags.Has(kOnLadder)) soldier.loc.pos += tick.walk;
    if (!soldier.flags.Has(kInWater)) soldier.loc.pos.z += tick.motion.z;
}

// The parachute

void PullTheCord(PersonDcb& soldier) {
    if (!NetGame.is_host || soldier_IsDead(soldier)) return;
    if (soldier.vel.z <= kChuteOpensAt && soldier.flags2.Has(DcbFlag2::kHasParachute))
        soldier.flags.Set(kParachuteOpen);
    if (soldier.flags.Has(kOnLadder) || !soldier.flags.Has(kAirborne)) soldier.flags.Clear(kParachuteOpen);
}

void HangUnderCanopy(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    for (size_t i = 0; i < soldier.canopy.size(); ++i) {
        soldier.canopy[i] = static_cast<uint16_t>(std::min(soldier.canopy[i] + kCanopyOpening[i], kCanopyFull));
    }
    soldier.anim_request = kAnimParachute;
    soldier.flags2.Clear(DcbFlag2::kHasParachute);
    if (tick.Every(64)) soldier_PlaySound(soldier, SoundSlotNamed("ChuteFlap"));
    if (soldier.vel.z < kChuteSinksAt) soldier.vel.z += kChuteBrake;
}

void CollapseCanopy(PersonDcb& soldier) {
    if (soldier.canopy[1] < kCanopyClosing[1]) soldier.canopy = {};
    for (size_t i = 0; i < soldier.canopy.size(); ++i) {
        soldier.canopy[i] = static_cast<uint16_t>(std::max(soldier.canopy[i] - kCanopyClosing[i], 0));
    }
}

void UseParachute(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    PullTheCord(soldier);
    const bool open = soldier.flags.Has(kParachuteOpen);
    if (open != soldier.flags2.Has(DcbFlag2::kParachuteWasOpen)) {
        soldier.flags2.SetIf(open, DcbFlag2::kParachuteWasOpen);
        soldier_PlaySound(soldier, open ? SoundSlotNamed("ChuteOpen") : SoundSlotNamed("ChuteClose"));
        if (open) soldier.canopy = {};
    }
    if (open) return HangUnderCanopy(tick);

    CollapseCanopy(soldier);
    if (tick.Every(64) && soldier.vel.z < kWindRushesAt) soldier_PlaySound(soldier, SoundSlotNamed("FreeFall"));
}

// Landing and taking off

void HurtByTheFall(const SoldierTick& tick, bool was_airborne) {
    PersonDcb& soldier = tick.soldier;
    const int32_t harmless = kMetrePerSecond * WacState.fallmps;
    // Who stands sinks a little in every tick.
    if (soldier.vel.z > -(was_airborne ? harmless : std::max(harmless, kMetrePerSecond))) return;

    if (player_IsLocal(soldier)) player_DamageFeedback(&soldier, soldier.loc.pos);
    if (!NetGame.is_host || soldier.flags.Has(kIndestructible) || (!tick.of_player && soldier_IsDead(soldier))) return;

    const int32_t damage = (-soldier.vel.z - math_Abs(harmless)) >> 4;
    soldier.hit_points -=
        static_cast<int16_t>(std::clamp<int32_t>(damage, 0, std::max<int32_t>(soldier.hit_points, 0)));
    soldier.killer = &soldier;
    soldier.death_action = tick.of_player ? int32_t{kAnimDeathPungi} : dcb_DeathPoseId(0, 0, DeathKind::kSecondPlain);
}

void Land(const SoldierTick& tick, int32_t height) {
    PersonDcb& soldier = tick.soldier;
    const bool was_airborne = soldier.flags.Has(kAirborne);
    soldier.loc.pos.z -= height;
    if (was_airborne) {
        soldier_PlaySound(soldier,
                          soldier_IsDead(soldier) ? SoundSlotNamed("SSFallDead") : SoundSlotNamed("SSFallAlive"));
    }
    if (was_airborne || tick.of_player) HurtByTheFall(tick, was_airborne);
    soldier.flags.Clear(kAirborne);
    soldier.vel.z = 0;
}

bool HasLostTheGround(const PersonDcb& soldier, int32_t height) {
    return height > kDropThatIsAFall && !soldier.flags.HasAny({kOnLadder, kInWater, kAirborne});
}

// He keeps most of the speed that he walked with.
void TakeOff(const SoldierTick& tick) {
    tick.soldier.flags.Set(kAirborne);
    tick.soldier.vel += {3 * tick.walk.x >> 2, 3 * tick.walk.y >> 2, 0};
}

void PlayerMeetsTheGround(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    const Footing footing = soldier_GroundContact(soldier, tick.motion);
    if (footing.height <= 0) {
        Land(tick, footing.height);
        if (footing.ladder && soldier.loc.pos.z < footing.ladder->top_z) {
            soldier_StepOffLadder(soldier, soldier_BodyYaw(soldier));
        }
    } else if (HasLostTheGround(soldier, footing.height) && !soldier_IsDead(soldier)) {
        TakeOff(tick);
        soldier.flags.Clear(kOnGuard);
        soldier_SetAction(soldier, soldier.flags.Has(kParachuteOpen) ? kAnimParachute : kAnimJumpLoop);
    }
}

void TrooperMeetsTheGround(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    const Footing footing = soldier_GroundContact(soldier, tick.motion);
    if (footing.height <= 0) {
        Land(tick, footing.height);
    } else if (HasLostTheGround(soldier, footing.height)) {
        soldier.flags.Set(kAirborne);
        if (!soldier_IsDead(soldier)) {
            trooper_ShowParachute(soldier);
            soldier.anim_queued = kAnimReset;
        }
    }
    if (footing.ladder && !soldier_IsDead(soldier)) trooper_Climb(soldier, *footing.ladder);
}

// The timer waits at 1 for the key to come up, so that each jump needs a press of its own.
void JumpIfAsked(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    const bool asked = soldier.control_bits.Has(Control::kJump);
    if (soldier.jump_timer > (asked ? 1 : 0)) --soldier.jump_timer;
    if (!asked || soldier.jump_timer != 0 || soldier.control_bits.Has(Control::kProne)) return;
    if (soldier.flags.HasAny({kDead, kAirborne, kInWater, kSliding, kOnGuard})) return;

    TakeOff(tick);
    soldier.vel.z = kJumpSpeed;
    soldier.anim_request = kAnimJumpStart;
    soldier.anim_queued = kAnimJumpLoop;
    soldier.jump_timer = kTicksBetweenJumps;
    if (soldier.flags.Has(kOnLadder)) soldier_StepOffLadder(soldier, soldier_BodyYaw(soldier));
}

void TrooperRisesOrFalls(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    int32_t& z = soldier.loc.pos.z;
    if (soldier.flags.Has(kHoldsHeight)) {
        soldier.vel.z = math_EaseStep(soldier.goal_point.z - z, 4, kFastestHover);
    } else {
        Fall(soldier, 2);
    }

    const int32_t before = z;
    z += 2 * soldier.vel.z;
    TrooperMeetsTheGround(tick);
    soldier_Swim(tick);
    soldier.z_step = math_EaseStep(z - before, 1);
    z = before;
}

}  // namespace

void player_Locomote(SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    if (soldier.flags.Has(kAirborne)) {
        SteerInTheAir(soldier);
    } else {
        const int32_t yaw = soldier_BodyYaw(soldier);
        tick.walk = TurnedIntoTheWorld(tick.motion.x, tick.motion.y, {math_Sin(yaw), math_Cos(yaw)});
        BrakeOnTheGround(soldier.vel);
    }
    SlideIfTooSteep(tick);
    Fall(soldier, 1);
    UseParachute(tick);

    if (ClientSession.hidden_observer && player_IsLocal(soldier)) tick.walk += tick.walk;
    Walk(tick);
    soldier.loc.pos.z += soldier.vel.z;
    PlayerMeetsTheGround(tick);

    JumpIfAsked(tick);
    if (!soldier.control_bits.Has(Control::kProne) && !soldier.flags.HasAny({kOnLadder, kParachuteOpen, kDead})) {
        player_Lean(soldier, kLeanRate);
    }
    soldier_Swim(tick);
}

void trooper_Locomote(SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    const int32_t forward = soldier.anim_request == kAnimJumpLoop ? kTrooperAirPush : tick.motion.x;
    if (forward != 0 || tick.motion.y != 0) {
        tick.walk = TurnedIntoTheWorld(forward, tick.motion.y, math_SinCos(soldier_BodyYaw(soldier)));
    }
    BrakeOnTheGround(soldier.vel);
    SlideIfTooSteep(tick);
    Walk(tick);

    if (tick.Every(2)) TrooperRisesOrFalls(tick);
    soldier.loc.pos.z += soldier.z_step;
}

bool player_HasJustJumped(const PersonDcb& soldier) { return soldier.jump_timer > kTicksBetweenJumps / 2; }

void player_Lean(PersonDcb& soldier, int32_t rate) {
    if (soldier.control_bits.Has(Control::kLeanLeft)) soldier.lean -= rate;
    if (soldier.control_bits.Has(Control::kLeanRight)) soldier.lean += rate;
}

void trooper_ShowParachute(PersonDcb& soldier) {
    if (!soldier.flags.HasAll({kAirborne, kParachuteOpen}) || soldier.flags.Has(kOnGuard)) return;
    const int32_t falling = soldier_ActionOr(soldier, kAnimJumpLoop, soldier.anim_request);
    soldier.anim_request = soldier_ActionOr(soldier, kAnimParachute, falling);
}
