// code/weapons/gun_groups.cpp
#include "code/weapons/gun_groups.h"

#include <vector>

#include "code/items/itemdef.h"
#include "code/objects/lifetime.h"
#include "code/seats/seats.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapondef.h"
#include "effects/scars.h"

namespace {

// A copy, since freeing them changes the list.
std::vector<DCB*> OtherGunsOf(const DCB& object) {
    std::vector<DCB*> guns;
    for (DCB* member : GunGroups[object.gun_group].members) {
        if (member != &object && objwpn_IsMountedGun(*member)) guns.push_back(member);
    }
    return guns;
}

void ResetGun(VehicleDcb& gun) {
    scar_RemoveObject(gun);
    if (!dcb_IsVehicle(gun)) {
        gun.gun_yaw = gun.gun_pitch = 0;
        if (gun.gun_slot.weapon) objwpn_Reload(gun.gun_slot.weapon->start_rounds, gun);
    }
    if (gun.holder) seat_LeaveIfHost(*gun.holder);
}

}  // namespace

void mission_FreeSlotTable(GunGroupTable& table) {
    for (GunGroup& group : table) {
        group.in_use = false;
        group.members.Release();
    }
}

void objwpn_JoinGroup(DCB& object, uint8_t number) {
    object.gun_group = number;
    if (number == 0) return;
    GunGroups[number].in_use = true;
    GunGroups[number].members.AddUnique(&object);
}

void objwpn_LeaveGroup(DCB& object) {
    if (object.gun_group == 0) return;
    GunGroup& group = GunGroups[object.gun_group];
    group.members.Remove(&object);
    if (group.members.Count() == 0) group.in_use = false;
}

void objwpn_GroupRelease(DCB& object) {
    const uint8_t number = object.gun_group;
    if (number == 0) return;
    objwpn_LeaveGroup(object);
    for (DCB* gun : OtherGunsOf(object)) {
        if (gun->gun_group == number) dcb_Free(gun);  // else it has gone with an earlier one
    }
    object.gun_group = 0;
}

void objwpn_ResetGroupGuns(DCB& vehicle) {
    if (!dcb_IsVehicle(vehicle) || vehicle.gun_group == 0) return;
    if (!vehicle.def->attrib.Has(ItemAttrib::kPlayerControl)) return objwpn_GroupRelease(vehicle);
    for (DCB* member : OtherGunsOf(vehicle)) {
        if (VehicleDcb* gun = AsVehicle(member)) ResetGun(*gun);
    }
}
