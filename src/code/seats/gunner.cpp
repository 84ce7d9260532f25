// code/seats/gunner.cpp
#include "code/seats/gunner.h"

#include "code/classes/mounted_gun.h"
#include "code/dcb_pool.h"
#include "code/draw/object_draw.h"
#include "code/objects/frames.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapon_play.h"
#include "code/weapons/weapondef.h"
#include "netgame/net_game.h"
#include "render/models/gpm_model.h"
#include "weapons/local_player.h"
#include "weapons/player/weapon_choice.h"

namespace {

constexpr int32_t kLongestDelayAlone = 7;

void TakeOverWeapon(VehicleDcb& gun, DCB& rider) {
    // Coming from another gun, he still has his own weapon put by.
    const InvSlot* held = rider.cur_slot;
    const bool holds_a_gun =
        held == &gun.gun_slot || (held && held->weapon && held->weapon->Has(WeaponFlag::kEmplaced));
    if (!holds_a_gun) rider.prev_slot = rider.cur_slot;

    if (player_IsLocal(rider) && held) return player_RefreshWeapon(gun.gun_slot);
    rider.cur_slot = &gun.gun_slot;
}

Placement PlaceBehind(VehicleDcb& gun) {
    if (const GpmUserpoint* point = dcb_Userpoint(gun.graphic, gun.gunner_point)) {
        ewep_PreRender(gun);
        return objwpn_PointPlacement(gun, *gun.graphic, *point);
    }
    return dcb_LocalToWorld({dcb_ModelOffset(*gun.graphic, 0)}, {gun.loc.pos, gun.loc.yaw});
}

}  // namespace

bool objwpn_SetOccupant(DCB& object, DCB& rider, int point, bool host_decided) {
    VehicleDcb* gun = AsVehicle(&object);
    const bool is_unarmed_player = rider.flags.Has(DcbFlag::kPlayer) && !rider.cur_slot;
    if (!gun || (!NetGame.networked && !host_decided && is_unarmed_player)) return false;
    if (NetGame.is_host ? gun->holder && gun->holder != &rider : !host_decided) return false;

    TakeOverWeapon(*gun, rider);
    rider.flags.Clear({DcbFlag::kAirborne, DcbFlag::kInWater});
    rider.flags.Set(DcbFlag::kOnGuard);
    rider.controlled = gun;
    rider.ride_state = SeatKind::kGunner;
    rider.seat = static_cast<uint8_t>(point);
    gun->holder = &rider;
    gun->seat_riders[kGunSeat] = dcb_GetHandle(&rider);
    gun->think_timer = 0;

    VehicleDcb* parent = gun->gun_role.Has(GunRole::kServesGunner) ? AsVehicle(gun->parent) : nullptr;
    if (parent) {
        parent->veh_slot.holder = &rider;
        gun->gun_mode.Clear(GunMode::kUseParentWeapon);
    }
    return true;
}

void objwpn_PlaceGunner(DCB& gunner, DCB& object) {
    VehicleDcb* gun = AsVehicle(&object);
    if (!gun || !gun->graphic || gunner.flags.Has(DcbFlag::kDead)) return;

    const Placement body = PlaceBehind(*gun);
    gunner.loc.pos = body.pos;
    gunner.loc.roll = body.roll;
    gunner.prev_loc.pitch = body.pitch;
    gunner.prev_loc.yaw = gunner.step_yaw_a = gunner.step_yaw_b = body.yaw;
    if (PersonDcb* person = AsPerson(&gunner)) person->step_target_a = person->step_target_b = body.yaw;
}

Placement objwpn_GunnerView(DCB& rider) {
    Placement own = rider.loc;
    own.pos += rider.view_offset;
    DCB* vehicle = rider.controlled;
    if (vehicle && !vehicle->def) return vehicle->loc;
    if (!vehicle || !objwpn_IsMountedGun(*vehicle)) return own;
    // His last roll, not his last pitch, on purpose.
    if (!vehicle->graphic) return {own.pos, own.yaw, own.pitch + rider.prev_loc.roll, own.roll};

    const VehicleDcb* gun = AsVehicle(vehicle);
    const GpmUserpoint* camera = gun ? dcb_Userpoint(gun->graphic, gun->camera_point) : nullptr;
    if (!camera) return vehicle->loc;
    objdraw_RunPreDraw(*vehicle);
    return objwpn_PointPlacement(*vehicle, *vehicle->graphic, *camera);
}

void objwpn_LetGo(InvSlot& slot) {
    slot.countdown = std::min(slot.countdown, kLongestDelayAlone);
    wpn_StopEffect(slot.action_effect);
}
