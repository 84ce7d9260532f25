// netgame/fired_rounds.cpp
#include "netgame/fired_rounds.h"

#include <tuple>
#include <utility>

#include "code/actions/action_effects.h"
#include "code/actions/item_action.h"
#include "code/ammo/ammo_effects.h"
#include "code/ammo/ammodef.h"
#include "code/dcb_pool.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapon_firing.h"
#include "code/weapons/weapon_play.h"
#include "code/weapons/weapondef.h"
#include "effects/object_effects.h"
#include "netgame/weapon_messages.h"
#include "weapons/rounds.h"

namespace {

// Carries a shot from the machine that fires it to the others. There net_FireShot launches the
// round and net_DescribeShot packs it into a FiredRound; elsewhere net_FireAgain launches it from
// that message and plays the weapon's fire and recoil through PlayAction. Both ways of firing use
// SpeedScale, which passes the shot's mode on for weapons with kPowerThrow and gives 0 for the
// rest.
uint8_t SpeedScale(const WeaponDef* weapon, uint8_t mode) {
    return weapon && weapon->Has(WeaponFlag::kPowerThrow) ? mode : uint8_t{0};
}

// The slot plays the state that it would be in, had he fired here. What a player holds on foot has none on the others'
// machines.
void PlayAction(WeaponState state, const WeaponDef& weapon, DCB& shooter, int barrel) {
    // The slot serves only if it holds this very weapon; otherwise the action runs without one,
    // and the muzzle light is attached here.
    InvSlot* slot = shooter.cur_slot && shooter.cur_slot->weapon == &weapon ? shooter.cur_slot : nullptr;
    if (!slot) {
        const ItemAction& action = weapon.Action(state);
        const bool shines = state == WeaponState::kFire && ammo_GetDef(weapon.round_type).muzzle_light;
        const auto muzzle = shines ? action_PlaceOnWeapon(action, nullptr, shooter) : std::nullopt;
        if (muzzle) c4fx_AttachEmitter(shooter, muzzle->position);
        return action_Run(action, {}, &shooter);
    }
    // kReplayed replaces the whole status while the action runs, and the old state and status are
    // kept to be put back below. Without that, a replayed shot would leave the slot in the firing
    // state.
    const auto before = std::pair(std::exchange(slot->state, state),
                                  std::exchange(slot->status, FlagSet<SlotStatus>(SlotStatus::kReplayed)));
    slot->effect_barrel = static_cast<uint8_t>(barrel);
    slot->effect_point = wpn_EffectPoint(*slot, shooter, state);
    action_Run(weapon.Action(state), {.slot = slot}, &shooter);
    std::tie(slot->state, slot->status) = before;
}

}  // namespace

RoundSlot* net_FireShot(const Shot& shot, int16_t attacker_id) {
    return rounds_Fire({.loc = shot.origin,
                        .shooter = shot.shooter,
                        .ammo = shot.ammo_index,
                        .weapon = shot.weapon,
                        .aimed = shot.shooter && shot.shooter->flags.Has(DcbFlag::kWeaponRaised),
                        .speed_scale = SpeedScale(shot.weapon, shot.mode),
                        .attacker_id = attacker_id,
                        .ignore_obj = shot.shooter ? shot.shooter->controlled : nullptr});
}

FiredRound net_DescribeShot(const Shot& shot, const RoundSlot* round) {
    // The angles come from the round where there is one, because net_FireAgain fires without
    // scatter and can only repeat the direction it is told. The position is the shot's origin
    // either way.
    const Placement& muzzle = round ? round->prev_loc : shot.origin;
    return {.shooter = dcb_GetHandle(shot.shooter),
            .id = round ? static_cast<uint16_t>(round->net_id) : kNoPendingRound,
            .weapon_index = shot.weapon ? static_cast<uint8_t>(wpn_GetIndexOfRecord(shot.weapon)) : kNoWeapon,
            .ammo_index = static_cast<int16_t>(shot.ammo_index),
            .flags = shot.flags,
            .mode = shot.mode,
            .pos = shot.origin.pos,
            .yaw = static_cast<int16_t>(muzzle.yaw >> 16),
            .pitch = static_cast<int16_t>(muzzle.pitch >> 16)};
}

void net_FireAgain(const FiredRound& fired, int16_t attacker_id) {
    DCB* shooter = dcb_FromHandle(fired.shooter);
    const bool known = shooter && shooter->type_index != 0 && shooter->def;
    // A shot sent with kNoHandle had no shooter and still flies. A handle that finds no usable
    // object here drops the shot.
    if ((fired.shooter != kNoHandle && !known) || fired.ammo_index < 0 || fired.ammo_index >= std::ssize(ammo_Defs()))
        return;
    const WeaponDef* weapon = wpn_GetRecord(fired.weapon_index);
    // Only the upper 16 bits of each angle travel: 0x12345678 is sent as 0x1234 and comes back as
    // 0x12340000.
    const Placement muzzle = {fired.pos, fired.yaw * 0x10000, fired.pitch * 0x10000};
    // Set around this one call only. Left standing, the id of this round could pass to a later
    // one.
    rounds_PendingId = fired.id;
    rounds_Fire({.loc = muzzle,
                 .shooter = shooter,
                 .ammo = fired.ammo_index,
                 .weapon = weapon,
                 .no_scatter = true,
                 .speed_scale = SpeedScale(weapon, fired.mode),
                 .attacker_id = attacker_id,
                 .ignore_obj = shooter ? shooter->controlled : nullptr});
    rounds_PendingId = kNoPendingRound;
    if (!shooter) return;
    if (!weapon) return wpn_ShowLaunch(muzzle, shooter, fired.ammo_index);  // the computer fires without one
    wpn_MoveArm(*weapon, *shooter);
    // The remainder keeps the barrel below kBarrelCount, whatever the upper bits of the flags
    // hold.
    const int barrel = (fired.flags >> kShotBarrelShift) % kBarrelCount;
    // Both states play at once, fire first. PlayAction restores the slot's state and status in
    // between, so recoil doesn't start from the replayed fire.
    PlayAction(WeaponState::kFire, *weapon, *shooter, barrel);
    PlayAction(WeaponState::kRecoil, *weapon, *shooter, barrel);
}
