// characters/soldier/player_actions.cpp
//
// From a player's keys, posture and weapon to the actions of his body and of his arms; and the sounds of anybody's.
#include "audio/sound_profiles.h"
#include "characters/soldier/steps.h"
#include "code/weapons/weapondef.h"
#include "netgame/net_game.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "weapons/local_player.h"

namespace {

using enum DcbFlag;

constexpr uint8_t kSwitchTicks = 20;
constexpr int32_t kStepsBeforeFidgeting = 61;
constexpr int32_t kLightLoad = math_Metres(33), kHeavyLoad = math_Metres(67);  // pounds
constexpr int kHitReactions = 4;
constexpr int kMarkerSounds = 6;

// By "special_hold", from 1.
struct Hold {
    int32_t at_the_hip, aimed;
};
constexpr Hold kHolds[] = {
    {kAnimHoldKnife, kAnimHoldKnife},
    {kAnimHoldPistol, kAnimHoldPistol},
    {kAnimHoldGrenade, kAnimHoldGrenade},
    {kAnimHoldLauncher, kAnimHoldLauncher},
    {kAnimHoldDesignator, kAnimHoldDesignator + 1},
    {kAnimHoldCompactGun, kAnimHoldCompactGun + 1},
    {kAnimHoldMachinePistol, kAnimHoldMachinePistol + 1},
    {kAnimHoldMissile, kAnimHoldMissile + 1},
};
constexpr int32_t kPistolHold = 2;

// By MoveDirection.
constexpr int32_t kSwims[] = {kAnimSwimForward, kAnimSwimLeft, kAnimSwimLeft,  kAnimSwimBack,
                              kAnimSwimBack,    kAnimSwimBack, kAnimSwimRight, kAnimSwimRight};

// A value of the weapon of that index; 0 without one.
int32_t OfWeapon(int index, int32_t WeaponDef::*value) {
    const WeaponDef* weapon = wpn_GetRecord(index);
    return weapon ? weapon->*value : 0;
}

int32_t UpperAction(const PersonDcb& soldier) {
    const int32_t hold = OfWeapon(soldier.weapon_index, &WeaponDef::special_hold);
    const bool aimed = soldier.flags.Has(kWeaponRaised);
    if (soldier.reload_ticks > 0) return hold == kPistolHold ? kAnimReload2 : kAnimReload;
    if (soldier.flags.Has(kBinoculars)) return kAnimBinoculars;
    if (hold >= 1 && hold <= std::ssize(kHolds)) return aimed ? kHolds[hold - 1].aimed : kHolds[hold - 1].at_the_hip;
    if (aimed) return kAnimIdle3;
    return soldier_ActionIs(soldier, AnimFlag::kPlaysToEnd) ? int32_t{kAnimIdle} : soldier.anim_request;
}

int32_t StandingAction(PersonDcb& soldier) {
    if (soldier.control_bits.Has(Control::kProne)) return kAnimIdleProne;
    if (soldier.control_bits.Has(Control::kCrouch)) {
        const WeaponDef* weapon = wpn_GetRecord(soldier.weapon_index);
        const bool serves_mortar = weapon && weapon->Has(WeaponFlag::kForceCrouch);
        return serves_mortar ? soldier_ActionOr(soldier, kAnimIdleMortar, kAnimIdleCrouch) : int32_t{kAnimIdleCrouch};
    }
    return ++soldier.state_timer > kStepsBeforeFidgeting ? kAnimIdle2 : kAnimIdle;
}

// Straight ahead he runs, as fast as his load lets him.
int32_t ForwardAction(const PersonDcb& soldier) {
    const int32_t load = soldier.carried_weight;
    const int32_t by_load = load < 0 || load > kHeavyLoad ? 0 : load < kLightLoad ? 2 : 1;
    const int32_t pace = by_load + OfWeapon(soldier.weapon_index, &WeaponDef::run_anim);
    if (soldier.flags.Has(kWeaponRaised) || pace <= 0) return kAnimWalkForward;
    const int32_t slow_run = soldier_ActionOr(soldier, kAnimRun2, kAnimWalkForward);
    return pace >= 2 ? soldier_ActionOr(soldier, kAnimRun3, slow_run) : slow_run;
}

int32_t MovingAction(PersonDcb& soldier) {
    soldier.state_timer = 0;
    const int32_t forward = soldier.control_bits.Has(Control::kProne)    ? kAnimProneForward
                            : soldier.control_bits.Has(Control::kCrouch) ? kAnimCrouchForward
                                                                         : kAnimWalkForward;
    const int32_t action = forward + (8 - dcb_MoveDirection(soldier)) % 8;  // the actions run clockwise
    return action == kAnimWalkForward ? ForwardAction(soldier) : action;
}

int32_t WantedAction(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    int32_t action = soldier.anim_request;
    if (soldier.hit_reaction != 0) {
        action = soldier_ActionOr(soldier, soldier_HitReactionAction(soldier), action);
        if (tick.Every(16)) soldier_CountHitReaction(soldier);
    } else {
        action = soldier.control_bits.Has(Control::kMoving) ? MovingAction(soldier) : StandingAction(soldier);
    }

    if (soldier.control_bits.Has(Control::kProne) && !soldier.flags.HasAny({kOnLadder, kSliding})) {
        if (soldier.control_bits.Has(Control::kLeanLeft)) action = kAnimRollLeft;
        if (soldier.control_bits.Has(Control::kLeanRight)) action = kAnimRollRight;
    }
    return action;
}

int FootSound(const SoldierTick& tick, bool left) {
    const PersonDcb& soldier = tick.soldier;
    const FixVec3 at = soldier.loc.pos;
    if (env_IsUnderWater(at.z - tick.motion.h)) return SoundSlotNamed("SSFootWater");
    if (soldier.parent) return left ? SoundSlotNamed("SSLFootOBJ") : SoundSlotNamed("SSRFootOBJ");
    if (polytrn_GetTileAttr(at.x, at.y) == SurfaceKind::kSnow) {
        return left ? SoundSlotNamed("SSLFootSnow") : SoundSlotNamed("SSRFootSnow");
    }
    return left ? SoundSlotNamed("SSLFootGND") : SoundSlotNamed("SSRFootGND");
}

}  // namespace

void player_CountTimers(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    if (OfWeapon(soldier.weapon_index, &WeaponDef::category) !=
        OfWeapon(soldier.prev_weapon_index, &WeaponDef::category)) {
        soldier.switch_ticks = kSwitchTicks;
    }
    soldier.prev_weapon_index = soldier.weapon_index;
    if (soldier.reload_ticks > 0) --soldier.reload_ticks;
    if (soldier.loud_ticks > 0) --soldier.loud_ticks;
    if (soldier.loud_ticks == 0) soldier.flags.Clear(kHasFired);

    if (!tick.Every(64)) return;
    if (soldier.marked_time > 0) {
        --soldier.marked_time;
    } else {
        soldier.marked = false;
    }
}

void player_ChooseUpperAction(PersonDcb& soldier) {
    if (player_IsLocal(soldier)) {
        soldier.flags.SetIf(LocalPlayer.binocular_raised, kBinoculars);
        soldier.flags.SetIf(LocalPlayer.aimed, kWeaponRaised);
        soldier.flags.SetIf(LocalPlayer.nvg, kNightVision);
    }

    const int32_t action = UpperAction(soldier);
    if (action == soldier.anim_upper_request) return;
    if (anim_Flags(soldier.anim_upper_request).HasAny({AnimFlag::kPlaysToEnd, AnimFlag::kEmote})) {
        soldier.anim_upper_queued = action;
    } else {
        soldier.anim_upper_request = action;
        soldier.anim_upper_queued = kAnimReset;
    }
}

void player_ChooseBodyAction(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    if (!NetGame.is_host && !player_IsLocal(soldier)) return;  // the host's state has it
    if (soldier.flags.HasAny({kAirborne, kDead, kOnGuard})) return;

    const int32_t before = soldier.anim_request;
    const int32_t wanted = WantedAction(tick);
    if (soldier.flags.Has(kInWater)) {
        const bool moving = soldier.control_bits.Has(Control::kMoving);
        soldier_SetAction(soldier, moving ? kSwims[dcb_MoveDirection(soldier)] : int32_t{kAnimSwimIdle});
    } else if (soldier_MustQueue(before, wanted)) {
        soldier.anim_queued = wanted;
    } else {
        soldier_SetAction(soldier, soldier_ActionInWash(soldier, wanted));
    }
    if (soldier.anim_upper_request == before) soldier.anim_upper_request = soldier.anim_request;
}

void soldier_PlayMarkerSounds(const SoldierTick& tick) {
    const FlagSet<AnimMarker> markers = tick.motion.markers;
    if (markers.Empty()) return;
    for (int i = 0; i < kMarkerSounds; ++i) {
        if (markers.Bits() & static_cast<uint32_t>(AnimMarker::kFirstSound) << i) {
            soldier_PlaySound(tick.soldier, SoundSlotNamed("SSAudio1") + i);
        }
    }
    if (markers.Has(AnimMarker::kLeftFoot)) soldier_PlaySound(tick.soldier, FootSound(tick, true));
    if (markers.Has(AnimMarker::kRightFoot)) soldier_PlaySound(tick.soldier, FootSound(tick, false));
}

void soldier_CountHitReaction(PersonDcb& soldier) {
    if (soldier.state_timer > 0) {
        --soldier.state_timer;
    } else {
        soldier.hit_reaction = 0;
    }
}

int32_t soldier_HitReactionAction(const PersonDcb& soldier) {
    const bool known = soldier.hit_reaction >= 1 && soldier.hit_reaction <= kHitReactions;
    return known ? kAnimBurn + soldier.hit_reaction - 1 : kAnimReset;
}
