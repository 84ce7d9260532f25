// server/vehicles/respawnables.cpp
//
// Guns that stand by themselves and come back when they were lost, of server/players/spawn_points.h. Vehicles see to
// their own return (vehicles/wrecks/death_states.cpp), and so do power-ups (code/powerup.h).
#include <vector>

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "netgame/net_game.h"
#include "netgame/object_records.h"
#include "server/joining/loading.h"
#include "server/objects.h"
#include "server/players/spawn_points.h"
#include "server/settings.h"
#include "session/session.h"

namespace {

constexpr uint32_t kTicksAway = 25 * kTicksPerSecond;  // about as long as a vehicle's wreck lies

struct Respawnable {
    ObjectRecord whole;    // as the mission has placed it
    uint32_t lost_at = 0;  // 0: it stands
};
std::vector<Respawnable> g_respawnables;

bool ComesBack(const DCB& object) {
    const bool is_on_vehicle = object.parent && dcb_IsVehicle(*object.parent);
    return object.def && dcb_IsEWeapCarrier(object) && !is_on_vehicle;
}

// The slot may have been given to something else since.
DCB* StillThere(const Respawnable& respawnable) {
    DCB* object = dcb_FromHandle(respawnable.whole.handle);
    const bool same = object && object->def && object->def->type_id == respawnable.whole.type_id;
    return same && object->ssn == respawnable.whole.ssn ? object : nullptr;
}

void Return(Respawnable& respawnable) {
    server_RemoveObject(StillThere(respawnable));
    net_AddObject(respawnable.whole);
    if (const DCB* object = StillThere(respawnable)) server_AnnounceObject(*object);
    respawnable.lost_at = 0;
}

}  // namespace

void spawn_CollectRespawnables() {
    g_respawnables.clear();
    const bool any = NetGame.IsNetworkHost() && !game_IsCoop(NetGame.game_type) && ServerSettings.unlimited_vehicles;
    if (!any) return;
    for (const PoolId pool : {PoolId::kVehicles, PoolId::kStatics}) {
        for (const DCB& object : dcb_Objects(pool)) {
            if (ComesBack(object)) g_respawnables.push_back({net_DescribeObject(object)});
        }
    }
}

void spawn_FreeRespawnables() { g_respawnables.clear(); }

void spawn_TickRespawnables() {
    if (gameTick % kTicksPerSecond != 0) return;
    for (Respawnable& respawnable : g_respawnables) {
        const DCB* object = StillThere(respawnable);
        if (!object || !object->flags.Has(DcbFlag::kDead)) {
            respawnable.lost_at = 0;
        } else if (respawnable.lost_at == 0) {
            respawnable.lost_at = gameTick;
        } else if (gameTick - respawnable.lost_at >= kTicksAway) {
            Return(respawnable);
        }
    }
}
