// code/actions/action_effects.cpp
#include "code/actions/action_effects.h"

#include "characters/chase_camera.h"
#include "code/ammo/ammodef.h"
#include "code/objects/frames.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapondef.h"
#include "core/math/math.h"
#include "effects/effect_instance.h"
#include "effects/object_effects.h"
#include "picture/optics/optics.h"
#include "render/models/gpm_model.h"
#include "weapons/local_player.h"
#include "weapons/player/aim.h"
#include "weapons/player/view_model.h"
#include "weapons/soldier_aim.h"

namespace {

const GpmUserpoint* ThirdPersonPoint(const GpmModel* model, const ItemAction& action, int otherwise) {
    return dcb_Userpoint(model, action.third_person_point != 0 ? action.third_person_point : otherwise);
}

bool IsOnViewModel(const InvSlot* slot) { return slot && slot->weapon && slot->view_flags.Has(SlotView::kFirstPerson); }

bool IsFirstPerson(const DCB& holder) {
    return player_IsLocal(holder) && ((!ChaseCamera.IsOutside() && !render_IsOpticView()) || player_WeaponFlagCheck());
}

const WeaponDef* WeaponOf(const InvSlot* slot, const DCB& actor) {
    return slot ? slot->weapon : wpn_GetRecord(actor.weapon_index);
}

bool SeesViewModel(const DCB& holder, const WeaponDef* weapon) {
    return weapon && weapon->first_person_model && IsFirstPerson(holder);
}

// Whose model the effect comes out of; null when his seat has lost its vehicle.
DCB* CarrierOf(const InvSlot* slot, DCB& actor) { return IsOnViewModel(slot) ? &actor : objwpn_WeaponCarrier(actor); }

EffectPlace AtHolder(const DCB& holder) { return {holder.loc.pos, std::nullopt, nullptr}; }

EffectPlace AtMount(InvSlot* slot, DCB& object, const GpmUserpoint* point) {
    const MountPose pose = objwpn_GetMountMatrix(slot, object, point);
    return {pose.loc.pos, pose.direction, point};
}

EffectPlace AtMuzzle(DCB& object, const GpmUserpoint* point) {
    const MountPose pose = objwpn_GetMuzzleMatrix(object);
    return {pose.loc.pos, pose.direction, point};
}

EffectPlace InHands(DCB& soldier, const GpmModel& model, const GpmUserpoint& point, bool first_person) {
    const FixMatrix hands = soldier_GetMountTransform(point, soldier, first_person);
    const NodePoint node = c4fx_NodeTransform(model, point, hands, soldier);
    return {first_person ? player_PlaceInView(node.position) : node.position, node.direction, &point};
}

// A gunner who is seen from outside has nothing in his hands: the mount itself is the place.
EffectPlace OnSoldier(DCB& soldier, const WeaponDef* weapon, const GpmModel& model, const GpmUserpoint& point) {
    if (SeesViewModel(soldier, weapon) || soldier.ride_state != SeatKind::kGunner) {
        return InHands(soldier, model, point, IsFirstPerson(soldier));
    }
    const FixMatrix mount = soldier_GetMountTransform(point, soldier, IsFirstPerson(soldier));
    return {math_MatPosition(mount), math_MatAxis(mount, Axis::kX), &point};
}

EffectPlace OnMountedGun(DCB& gun, bool sees_view_model, const GpmUserpoint& point) {
    if (dcb_IsVehicle(gun)) {
        // The muzzle that is due by now is that of the next shot.
        const MountPose pose = objwpn_GetMuzzleMatrix(gun, &point);
        return {pose.loc.pos, pose.direction, &point};
    }
    if (sees_view_model) return AtMuzzle(gun, &point);
    DCB* lender = objwpn_WeaponLender(gun);
    return lender ? AtMuzzle(*lender, &point) : AtMount(nullptr, gun, &point);
}

// The weapon's model lacks the point, but a vehicle may have it.
EffectPlace WithoutPoint(DCB& holder, int point_number) {
    const DCB* rider = holder.controlled ? &holder : dcb_IsVehicle(holder) ? holder.holder : nullptr;
    if (!rider || point_number == 0) return AtHolder(holder);

    DCB& vehicle = holder.controlled ? *holder.controlled : holder;
    const GpmUserpoint* point = dcb_Userpoint(vehicle.graphic, point_number);
    const bool steers_gun = rider->ride_state == SeatKind::kController && objwpn_IsMountedGun(vehicle);
    return steers_gun ? AtMuzzle(vehicle, point) : AtMount(nullptr, vehicle, point);
}

}  // namespace

void action_SpawnParticle(const ItemAction& action, InvSlot* slot, DCB& actor, Follow follow) {
    if (action.particle == 0) return;
    const std::optional<EffectPlace> place = action_PlaceOnWeapon(action, slot, actor);
    if (!place) return;
    if (slot && !slot->view_flags.Has(SlotView::kKeepOrigin)) slot->origin.pos = place->position;

    const bool fires = slot && slot->weapon && slot->state == WeaponState::kFire;
    EffectInstance* instance =
        ptl_SpawnEffect({.number = action.particle,
                         .owner = CarrierOf(slot, actor),
                         .position = place->position,
                         .direction = place->direction,
                         .free_hook = fires && follow == Follow::kYes ? wpn_EffectEnded : nullptr,
                         .hook_argument = slot});
    if (!fires) return;

    if (ammo_GetDef(slot->weapon->round_type).muzzle_light) c4fx_AttachEmitter(actor, place->position);
    if (follow == Follow::kYes) {
        ptl_SetFreeHook(slot->action_effect, nullptr, nullptr);
        slot->action_effect = instance;
        slot->action_effect_state = slot->state;
    }
}

void wpn_EffectEnded(EffectInstance* instance, void* slot) {
    InvSlot& keeper = *static_cast<InvSlot*>(slot);
    if (keeper.action_effect != instance) return;
    keeper.action_effect = nullptr;
    keeper.action_effect_state = WeaponState::kIdle;
}

std::optional<EffectPlace> action_PlaceOnWeapon(const ItemAction& action, InvSlot* slot, DCB& actor) {
    DCB* carrier = CarrierOf(slot, actor);
    if (!carrier) return std::nullopt;

    const WeaponDef* weapon = WeaponOf(slot, actor);
    if (weapon && (weapon->third_person_model || !carrier->graphic)) {
        return action_EffectPlacement(slot, *carrier, action, weapon->launch_point, weapon->third_person_model);
    }
    return action_EffectPlacement(slot, *carrier, action, slot ? slot->effect_point : 0, carrier->graphic);
}

EffectPlace action_UserpointPlacement(DCB& holder, const ItemAction& action, const WeaponDef& weapon) {
    const GpmUserpoint* point = ThirdPersonPoint(weapon.third_person_model, action, weapon.launch_point);
    if (!point) return WithoutPoint(holder, weapon.launch_point);
    return OnSoldier(holder, &weapon, *weapon.third_person_model, *point);
}

EffectPlace action_EffectPlacement(InvSlot* slot, DCB& holder, const ItemAction& action, int point_number,
                                   const GpmModel* model) {
    if (IsOnViewModel(slot)) {
        const GpmModel* view_model = slot->weapon->first_person_model;
        const GpmUserpoint* point = dcb_Userpoint(view_model, action.first_person_point);
        return point ? InHands(holder, *view_model, *point, true) : WithoutPoint(holder, action.first_person_point);
    }
    const GpmUserpoint* point = ThirdPersonPoint(model, action, point_number);
    if (!point) return WithoutPoint(holder, point_number);

    const WeaponDef* weapon = WeaponOf(slot, holder);
    const bool sees_view_model = SeesViewModel(holder, weapon);
    if (DCB* gun = objwpn_MannedGun(holder); gun && !sees_view_model) return AtMount(nullptr, *gun, point);
    if (objwpn_IsMountedGun(holder)) return OnMountedGun(holder, sees_view_model, *point);
    return OnSoldier(holder, weapon, *model, *point);
}

EffectPlace action_PointPlacement(int point_number, DCB& holder, const GpmModel* model, InvSlot* slot,
                                  bool first_person) {
    const GpmUserpoint* point = dcb_Userpoint(model, point_number);
    if (!point) return AtHolder(holder);
    return first_person ? InHands(holder, *model, *point, true) : AtMount(slot, holder, point);
}
