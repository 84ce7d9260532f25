// code/actions/action_effects.h
//
// Where an action's particle effect appears: at the muzzle of the weapon before the camera or in a soldier's hands, at
// the barrel of the gun that he mans, or, for want of a user point, where he stands. Points are numbered from 1;
// 0, or one that the model lacks, is no point.
#pragma once

#include <optional>

#include "core/types.h"

struct DCB;
struct EffectInstance;
struct GpmModel;
struct GpmUserpoint;
struct InvSlot;
struct ItemAction;
struct WeaponDef;

struct EffectPlace {
    FixVec3 position;
    std::optional<FixVec3> direction;  // none where the holder's own position had to do
    const GpmUserpoint* point;         // that was used; may be null
};

// With kYes the slot keeps the effect of a shot, and the update moves it along with the muzzle.
enum class Follow : bool { kNo, kYes };

// Spawns the action's effect, if it has one, and for a shot flashes the muzzle's light. Without a slot the weapon is
// the one in the actor's hand.
void action_SpawnParticle(const ItemAction& action, InvSlot* slot, DCB& actor, Follow follow);

// The hook of the effects that a slot keeps: it forgets the one that has ended.
void wpn_EffectEnded(EffectInstance* instance, void* slot);

// Where action_SpawnParticle would put the effect now. Nothing when his seat has lost its vehicle.
std::optional<EffectPlace> action_PlaceOnWeapon(const ItemAction& action, InvSlot* slot, DCB& actor);

// The action's point on the weapon's third-person model, or else its launch point, as a soldier holds it.
EffectPlace action_UserpointPlacement(DCB& holder, const ItemAction& action, const WeaponDef& weapon);

// The action's point, or else the given one, on a model that a soldier, a gun or a vehicle carries.
EffectPlace action_EffectPlacement(InvSlot* slot, DCB& holder, const ItemAction& action, int point_number,
                                   const GpmModel* model);

// Exactly the given point: before the camera, or on the holder's mount.
EffectPlace action_PointPlacement(int point_number, DCB& holder, const GpmModel* model, InvSlot* slot,
                                  bool first_person);
