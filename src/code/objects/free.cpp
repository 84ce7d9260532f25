// code/objects/free.cpp
//
// The way out of the world, of code/objects/lifetime.h. Seats and loads are given up while both sides are whole, and
// the record is cleared only when nothing leads to it any more: its slot will be a stranger's.
#include <algorithm>

#include "ai/ai_record.h"
#include "audio/positional.h"
#include "characters/animation/anim_map.h"
#include "characters/chase_camera.h"
#include "characters/face.h"
#include "characters/soldier.h"
#include "code/classes/anim_states.h"
#include "code/classes/structures.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/carrying.h"
#include "code/objects/frames.h"
#include "code/objects/lifetime.h"
#include "code/objects/load_request.h"
#include "code/objects/objectives.h"
#include "code/objects/reactions.h"
#include "code/seats/seats.h"
#include "code/weapons/gun_groups.h"
#include "code/weapons/weapon_play.h"
#include "code/weapons/weapon_update.h"
#include "code/weapons/weapondef.h"
#include "effects/debris.h"
#include "effects/effect_instance.h"
#include "effects/object_effects.h"
#include "effects/scars.h"
#include "hud/context.h"
#include "mission/placement_rec.h"
#include "netgame/capture_progress.h"
#include "netgame/net_game.h"
#include "picture/shadows/shadow.h"
#include "session/spectator.h"
#include "session/team_spawn.h"
#include "vehicles/recoil.h"
#include "vehicles/wreck.h"
#include "weapons/local_player.h"
#include "weapons/rounds.h"

namespace {

void LookAway(DCB& object) {
    if (NetGame.has_local_player && Spectator.target == &object) {
        object.flags.Set(DcbFlag::kHidden);  // so that it is not chosen again
        spectate_CycleTarget(1);
        const bool was_the_last = Spectator.target == &object && Spectator.mode == SpectateMode::kFollow;
        if (was_the_last) spectate_KeyAction();  // he flies on from here
    }
    if (Spectator.target == &object) Spectator.target = nullptr;
    if (ChaseCamera.target == &object) ChaseCamera.target = player_IsLocal(object) ? nullptr : LocalPlayer.dcb;
}

void ReleaseLooks(DCB& object) {
    aiveh_ResetBlend(object);
    aiveh_StopEffects(object);
    anim_DetachFromDcb(object);
    face_DetachFromDcb(object);
    scar_RemoveObject(object);
    ptl_DetachFromObject(object);
    dcb_StopEffectEmitters(object);
    shadow_Free(object);
    worldobj_RepaintGround(object);
    obj_FreeLights(object);
    animstate_DetachDoors(object);
}

void PutDownLoad(DCB& object) {
    dcb_DropCarried(object);
    if (dcb_IsPerson(object) && !LoadRequest.pending) seat_SendLeaveRequest(object, object.controlled);
}

void ReleaseMind(DCB& object) {
    ai_ForgetDcb(object);
    ai_FreeRecord(object);
    if (object.placement_rec) *std::exchange(object.placement_rec, nullptr) = {};
}

// A client hears of it from the host.
void EmptySeats(DCB& object) {
    if (!NetGame.is_host) return;
    if (object.holder && object.holder->controlled == &object) seat_Leave(&object, *object.holder);
    if (object.controlled) seat_Leave(object.controlled, object);
    for (const DcbHandle handle : object.seat_riders) {
        DCB* rider = dcb_FromHandle(handle);
        if (rider && rider->controlled == &object) seat_Leave(&object, *rider);
    }
}

// His hands are on a gun that is about to vanish: there is no time to put it down in good order.
void TakeOwnWeapon(DCB& soldier, const VehicleDcb& gun) {
    const auto is_guns = [&](const InvSlot* slot) { return slot == &gun.gun_slot || slot == &gun.veh_slot; };
    if (is_guns(soldier.prev_slot)) soldier.prev_slot = nullptr;
    if (is_guns(soldier.cur_slot)) {
        soldier.cur_slot = soldier.prev_slot;
        soldier.weapon_rec = soldier.cur_slot ? soldier.cur_slot->weapon : nullptr;
        soldier.weapon_index = static_cast<uint8_t>(wpn_GetIndexOfRecord(soldier.weapon_rec));
        wpn_RequestSwitchTo(soldier.cur_slot);
    }
    if (player_IsLocal(soldier) && is_guns(LocalPlayer.chosen_slot)) LocalPlayer.chosen_slot = soldier.cur_slot;
}

void ReleaseWeapons(DCB& object) {
    if (object.cur_slot && object.cur_slot->holder == &object) wpn_StopEffect(object.cur_slot->action_effect);
    VehicleDcb* gun = AsVehicle(&object);
    if (!gun) return;
    wpn_StopEffect(gun->gun_slot.action_effect);
    wpn_StopEffect(gun->veh_slot.action_effect);
    for (PersonDcb& soldier : dcb_People()) TakeOwnWeapon(soldier, *gun);
}

void CutLinks(DCB& other, const DCB& gone) {
    const auto cut = [&](auto&... links) { ((links = links == &gone ? nullptr : links), ...); };
    if (!dcb_IsEWeapCarrier(other)) cut(other.parent);  // a mounted gun looks for itself whether its mount is freed
    std::ranges::replace(other.seat_riders, dcb_GetHandle(&gone), kNoHandle);
    if (other.start_parent == &gone) other.start_loc = dcb_LocalToWorld(other.start_loc, gone.loc);
    cut(other.killer, other.attached_to, other.holder, other.carried, other.start_parent);
    if (PlacementRec* orders = other.placement_rec) cut(orders->lock_target, orders->order_obj);
    if (VehicleDcb* record = AsVehicle(&other)) {
        cut(record->crane_partner, record->gun_slot.holder, record->veh_slot.holder);
    } else if (PersonDcb* person = AsPerson(&other)) {
        cut(person->target_obj, person->last_attacker, person->fired_at, person->look_target, person->look_last,
            person->look_last2, person->drag_link, person->spawner);
    }
}

void Forget(const DCB& object) {
    for (const PoolId pool : kAllPools) {
        for (DCB& other : dcb_Objects(pool)) CutLinks(other, object);
    }
    dcb_UnlistObject(object);
    spawn_Remove(object);
    obj_ForgetProgress(object);
    rounds_ForgetObject(object);
    sfx_ForgetObject(object);
    debris_RemoveSoundEmitters(object);
    player_ForgetObject(object);
    hud_ForgetObject(object);
}

}  // namespace

void dcb_Free(DCB* object) {
    if (!object) return;
    LookAway(*object);
    objwpn_LeaveGroup(*object);
    ReleaseLooks(*object);
    PutDownLoad(*object);
    ReleaseMind(*object);
    if (!dcb_IsPerson(*object)) objwpn_GroupRelease(*object);
    EmptySeats(*object);
    ReleaseWeapons(*object);
    Forget(*object);

    dcb_BlankRecord(*object);
    object->freed = 1;
}
