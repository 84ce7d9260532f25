// server/vehicles/rearming.cpp
#include "server/vehicles/rearming.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "code/dcb_pool.h"
#include "code/objects/objectives.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapondef.h"
#include "netgame/client.h"
#include "netgame/messages/to_clients.h"
#include "netgame/net_game.h"
#include "server/players.h"
#include "server/settings.h"
#include "session/session.h"
#include "vehicles/service_point.h"

namespace {

// Guns that have been filled up, and when they may be again.
struct Served {
    const DCB* gun;
    uint32_t ready;
};
std::vector<Served> g_served;
uint32_t g_last_tick = 0;

int32_t TicksToWait(const DCB& gun) {
    const auto served = std::ranges::find(g_served, &gun, &Served::gun);
    return served == g_served.end() ? 0 : static_cast<int32_t>(served->ready - gameTick);
}

void NoteServed(const DCB& gun) {
    const int32_t seconds = NetGame.networked ? ServerSettings.farp_reuse_time : 0;
    if (seconds > 0) g_served.push_back({&gun, gameTick + static_cast<uint32_t>(seconds) * kTicksPerSecond});
}

// All of them when a new mission's clock has begun: the same slots hold other guns.
void ForgetOldGuns() {
    const bool new_clock = gameTick < std::exchange(g_last_tick, gameTick);
    std::erase_if(g_served, [=](const Served& served) { return new_clock || served.ready <= gameTick; });
}

// A weapon's "farpinfo" is so many rounds in every so many ticks; without it, a clip in a second.
void Rearm(VehicleDcb& gun) {
    const bool is_vehicle = dcb_IsVehicle(gun);
    const WeaponDef* weapon = (is_vehicle ? gun.veh_slot : gun.gun_slot).weapon;
    if (!weapon) return;
    const auto [rounds, ticks] = weapon->farp_info;
    if (gameTick % static_cast<uint32_t>(ticks > 0 ? ticks : kTicksPerSecond) != 0) return;

    const DCB* vehicle = is_vehicle ? &gun : gun.parent;
    if (!vehicle || !dcb_LinkTeamTest(*vehicle) || objwpn_HasStartRounds(gun) || TicksToWait(gun) > 0) return;
    (is_vehicle ? objwpn_AddToClip2 : objwpn_AddToClip)(gun, rounds > 0 ? rounds : std::max(weapon->clip_size, 1));
    if (objwpn_HasStartRounds(gun)) NoteServed(gun);
    server_TellGunRounds(gun);
}

}  // namespace

void server_RearmVehicles() {
    if (dcb_Farps().empty()) return;
    ForgetOldGuns();
    for (VehicleDcb& object : dcb_Vehicles()) {
        if (objwpn_IsMountedGun(object) && !object.flags.Has(DcbFlag::kDead)) Rearm(object);
    }
}

void server_TellGunRounds(DCB& gun) {
    const SrvPlayer* gunner = gun.holder ? server_FindPlayerByObject(*gun.holder) : nullptr;
    const InvSlot* slot = objwpn_GetMountedSlot(gun);
    if (!gunner || gunner->IsLocal() || !slot) return;
    net_SendMessage(ToPlayer(*gunner), ServerGunRounds{.gun = dcb_GetHandle(&gun),
                                                       .clip_rounds = slot->clip_rounds,
                                                       .reserve = *objwpn_GetMountedReserve(gun)});
}

uint8_t server_RearmStateOf(const DCB& driver) {
    const bool steers = driver.ride_state == SeatKind::kController || driver.ride_state == SeatKind::kDriver;
    const DCB* vehicle = steers ? driver.controlled : nullptr;
    if (!vehicle || dcb_Farps().empty() || !dcb_LinkTeamTest(*vehicle)) return kNotRearming;
    std::optional<int32_t> least;
    for (VehicleDcb& gun : dcb_Vehicles()) {
        const bool lacks_rounds = (&gun == vehicle || gun.parent == vehicle) && objwpn_IsMountedGun(gun) &&
                                  !gun.flags.Has(DcbFlag::kDead) && !objwpn_HasStartRounds(gun);
        if (lacks_rounds) least = std::min(least.value_or(INT32_MAX), std::max(TicksToWait(gun), 0));
    }
    if (!least) return kNotRearming;
    return static_cast<uint8_t>(std::min((*least + kTicksPerSecond - 1) / kTicksPerSecond, kNotRearming - 1));
}
