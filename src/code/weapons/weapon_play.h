// code/weapons/weapon_play.h
//
// Showing the action of a weapon's state, and ending it: what all routines of code/weapons/weapon_states.h have in
// common.
#pragma once

#include "code/actions/action_effects.h"
#include "code/weapons/invslot.h"

// Whether the local player has this holder's weapon before him, as an animated first-person model.
bool wpn_IsBeforeTheCamera(const WeaponDef& weapon, const DCB& holder);

// The user point at which that state's effect is seen from outside: on the weapon's own model, or else on its
// carrier's.
uint8_t wpn_EffectPoint(const InvSlot& slot, DCB& holder, WeaponState state);

// In the tick that enters the state, starts the action's animation, ramp, sound and effect; later it steps the
// animation.
void wpn_PlayAction(const ItemAction& action, InvSlot& slot, DCB& holder, Follow follow = Follow::kNo);

// Stops one of a slot's particle effects, if it has one, and forgets it.
void wpn_StopEffect(EffectInstance*& effect);

// The action's work is done: after its delay the weapon goes on to `next`.
void wpn_EndAction(const ItemAction& action, InvSlot& slot, const DCB& holder, WeaponState next);

inline bool wpn_IsJustEntered(const InvSlot& slot) {
    return slot.status == SlotStatus::kEntered || slot.status == SlotStatus::kReplayed;
}

// Whether the start delay has run out, and the work is still to be done.
inline bool wpn_IsWorkDue(const InvSlot& slot) { return slot.countdown <= 0 && !slot.status.Has(SlotStatus::kDone); }

// How long the fire loop outlasts an action.
inline constexpr int32_t kActionFireLoopMargin = 10;
