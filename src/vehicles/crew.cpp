// vehicles/crew.cpp
#include "vehicles/crew.h"

#include "ai/ai_record.h"
#include "characters/animation/actions.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "code/seats/seats.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapondef.h"
#include "core/math/math.h"
#include "netgame/game_type.h"
#include "render/models/gpm_model.h"
#include "session/team_spawn.h"
#include "vehicles/damage.h"
#include "vehicles/service_point.h"
#include "weapons/local_player.h"
#include "weapons/player/aim.h"
#include "weapons/player/weapon_choice.h"

namespace {

constexpr int32_t kThrownForwards = kAnimDeathGrenade + 2;

bool TakePassengerSeat(const DCB& rider, DCB& vehicle, int point) {
    const auto seats = std::span(vehicle.def->seat_points).first(kPassengerSeats);
    const auto seat = std::ranges::find(seats, point);
    if (seat == seats.end()) return true;  // no entry to fill; whoever asks for such a seat is refused earlier
    DcbHandle& taken_by = vehicle.seat_riders[seat - seats.begin()];
    if (taken_by != kNoHandle) return false;
    taken_by = dcb_GetHandle(&rider);
    return true;
}

void TakeWeapon(DCB& rider, InvSlot& weapon) {
    if (player_IsLocal(rider) && rider.cur_slot) {
        if (rider.cur_slot != &weapon) rider.prev_slot = rider.cur_slot;
        player_RefreshWeapon(weapon);
    } else {
        rider.prev_slot = rider.cur_slot != &weapon ? rider.cur_slot : nullptr;
        rider.cur_slot = &weapon;
    }
    weapon.holder = &rider;
}

bool TakeControls(DCB& rider, DCB& vehicle, SeatKind kind) {
    const bool gun = kind == SeatKind::kGunner;
    if (vehicle.holder && (gun || vehicle.holder != &rider)) return false;
    if (!gun && !vehicle.def->attrib.Has(ItemAttrib::kPlayerControl)) return false;
    if (player_IsLocal(rider)) player_ResetAim();
    vehicle.holder = &rider;
    vehicle.seat_riders[gun ? kGunSeat : kControlSeat] = dcb_GetHandle(&rider);
    VehicleDcb* armed = kind == SeatKind::kController && objwpn_IsMountedGun(vehicle) ? AsVehicle(&vehicle) : nullptr;
    if (armed) TakeWeapon(rider, armed->veh_slot);
    return true;
}

// The gunner is left out on purpose.
void ForEachOccupant(DCB& vehicle, auto visit) {
    for (int entry = 0; entry <= kControlSeat && NetGame.is_host; ++entry) {
        if (PersonDcb* rider = AsPerson(dcb_FromHandle(vehicle.seat_riders[entry]))) visit(*rider);
    }
}

}  // namespace

bool aiveh_EnterSeat(DCB& rider, DCB& vehicle, int seat_point, SeatKind kind) {
    if (kind == SeatKind::kPassenger ? !TakePassengerSeat(rider, vehicle, seat_point)
                                     : kind != SeatKind::kOnFoot && !TakeControls(rider, vehicle, kind)) {
        return false;
    }
    rider.seat = static_cast<uint8_t>(seat_point);
    rider.controlled = &vehicle;
    rider.ride_state = kind;
    rider.flags.Clear({DcbFlag::kAirborne, DcbFlag::kInWater});
    rider.flags.Set(DcbFlag::kOnGuard);
    return true;
}

void aiveh_FreeVacatedSeats(DCB& vehicle) {
    for (int entry = 0; entry < kSeatCount; ++entry) {
        const DCB* rider = dcb_FromHandle(vehicle.seat_riders[entry]);
        if (rider && (rider->controlled != &vehicle || rider->seat != vehicle.def->seat_points[entry]))
            vehicle.seat_riders[entry] = kNoHandle;
    }
}

void aiveh_KillOccupants(DCB& vehicle) {
    ForEachOccupant(vehicle, [](PersonDcb& rider) {
        rider.death_action = kThrownForwards;
        aiveh_Destroy(rider);
    });
}

void aiveh_EjectRiders(DCB& vehicle) {
    ForEachOccupant(vehicle, [&](PersonDcb& rider) {
        if (rider.controlled) seat_Leave(&vehicle, rider);
    });
}

void aiveh_InitWeaponMounts(DCB& object) {
    VehicleDcb* aircraft = AsVehicle(&object);
    if (!aircraft || !objwpn_IsMountedGun(object)) return;
    objwpn_WeaponInfo(aircraft->veh_slot, object);
    const WeaponDef* weapon = aircraft->veh_slot.weapon;
    if (weapon) objwpn_Reload2(weapon->start_rounds, object);
    aircraft->mount_table = objwpn_FindBarrels(object, weapon);
}

void aiveh_PlaceBoundGuns(DCB& vehicle) {
    if (vehicle.ai && vehicle.ai->gun_mover) vehicle.ai->gun_mover(vehicle);
    if (!vehicle.ai) return;
    const FixMatrix frame = dcb_BuildMatrix(vehicle);
    for (const auto& [point, gun] : std::span(vehicle.ai->guns).first(vehicle.ai->gun_count)) {
        if (!point || !gun) continue;
        const bool wrecked = gun->hit_points <= 0 || gun->flags.HasAny({DcbFlag::kDead, DcbFlag::kHusk});
        gun->loc = vehicle.loc;
        gun->loc.pos = math_TransformPoint(frame, point->position);
        gun->vel = wrecked ? FixVec3{} : vehicle.vel;
        gun->spin = wrecked ? SpinRates{} : vehicle.spin;
    }
}

bool dcb_ServesTeam(const DCB& pad, int team) {
    if (pad.objective_no != 0) return spawn_TeamMask(team) >> (pad.objective_no & 31) & 1;
    return !NetGame.IsTeamGame() || pad.team == team;
}

bool dcb_LinkTeamTest(const DCB& vehicle) {
    const DCB* pad = vehicle.parent;
    const bool is_on_pad = vehicle.flags2.Has(DcbFlag2::kOnServiceFace) && pad && pad->def;
    return is_on_pad && pad->def->attrib2.Has(ItemAttrib2::kFarp) && dcb_ServesTeam(*pad, vehicle.team);
}

bool dcb_IsBeingServiced(const DCB& holder) {
    constexpr int kLongestChainOfParents = 19;  // parents may form a ring
    const DCB* link = &holder;
    for (int step = 0; link && step <= kLongestChainOfParents; ++step, link = link->parent) {
        if (dcb_IsVehicle(*link)) return dcb_LinkTeamTest(*link);
    }
    return false;
}
