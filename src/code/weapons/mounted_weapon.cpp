// code/weapons/mounted_weapon.cpp
#include "code/weapons/mounted_weapon.h"

#include "code/items/itemdef.h"

namespace {

constexpr int kPointsPerBarrel = 3;

bool HasAttrib(const DCB& object, ItemAttrib attrib) { return object.def && object.def->attrib.Has(attrib); }

struct MountedStore {
    InvSlot* slot;
    int32_t* reserve;
};

MountedStore StoreOf(DCB& object) {
    VehicleDcb* gun = objwpn_IsMountedGun(object) ? AsVehicle(&object) : nullptr;
    if (!gun) return {};
    VehicleDcb* vehicle = HasAttrib(*gun, ItemAttrib::kPlayerControl) ? gun : AsVehicle(objwpn_WeaponLender(*gun));
    if (vehicle) return {&vehicle->veh_slot, &vehicle->veh_reserve};
    return {&gun->gun_slot, &gun->gun_reserve};
}

}  // namespace

bool objwpn_IsMountedGun(const DCB& object) { return HasAttrib(object, ItemAttrib::kEWeap); }

DCB* objwpn_MannedGun(const DCB& soldier) {
    return soldier.ride_state == SeatKind::kGunner ? soldier.controlled : nullptr;
}

DCB* objwpn_WeaponLender(const DCB& gun) {
    const VehicleDcb* record = objwpn_IsMountedGun(gun) ? AsVehicle(&gun) : nullptr;
    return record && record->gun_mode.Has(GunMode::kUseParentWeapon) ? gun.parent : nullptr;
}

DCB* objwpn_WeaponCarrier(DCB& holder) {
    if (holder.ride_state == SeatKind::kController) return holder.controlled;
    if (holder.ride_state != SeatKind::kGunner) return &holder;
    DCB* lender = holder.controlled ? objwpn_WeaponLender(*holder.controlled) : nullptr;
    return lender ? lender : holder.controlled;
}

InvSlot* objwpn_GetMountedSlot(DCB& object) { return StoreOf(object).slot; }

int32_t* objwpn_GetMountedReserve(DCB& object) { return StoreOf(object).reserve; }

uint8_t objwpn_BarrelPoint(int barrel, const DCB& object, BarrelPart part) {
    const VehicleDcb* record = AsVehicle(&object);
    if (!record || barrel < 0 || barrel >= kBarrelCount) return 0;

    const int entry = kPointsPerBarrel * barrel + static_cast<int>(part);
    if (HasAttrib(object, ItemAttrib::kPlayerControl)) return record->mount_table[entry];
    return objwpn_IsMountedGun(object) ? record->gun_barrels[entry] : 0;
}
