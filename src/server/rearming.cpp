// server/rearming.cpp
#include "server/rearming.h"

#include <algorithm>

#include "code/dcb_pool.h"
#include "code/objects/objectives.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapondef.h"
#include "session/session.h"
#include "vehicles/service_point.h"

namespace {

// A weapon's "farpinfo" is so many rounds in every so many ticks; without it, a clip in a second.
void Rearm(VehicleDcb& gun) {
    const bool is_vehicle = dcb_IsVehicle(gun);
    const WeaponDef* weapon = (is_vehicle ? gun.veh_slot : gun.gun_slot).weapon;
    if (!weapon) return;
    const auto [rounds, ticks] = weapon->farp_info;
    if (gameTick % static_cast<uint32_t>(ticks > 0 ? ticks : kTicksPerSecond) != 0) return;

    const DCB* vehicle = is_vehicle ? &gun : gun.parent;
    if (!vehicle || !dcb_LinkTeamTest(*vehicle) || objwpn_HasStartRounds(gun)) return;
    (is_vehicle ? objwpn_AddToClip2 : objwpn_AddToClip)(gun, rounds > 0 ? rounds : std::max(weapon->clip_size, 1));
}

}  // namespace

void server_RearmVehicles() {
    if (dcb_Farps().empty()) return;
    for (VehicleDcb& object : dcb_Vehicles()) {
        if (objwpn_IsMountedGun(object) && !object.flags.Has(DcbFlag::kDead)) Rearm(object);
    }
}
