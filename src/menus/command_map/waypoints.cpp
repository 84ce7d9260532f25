// menus/command_map/waypoints.cpp
#include "menus/command_map/waypoints.h"

#include <algorithm>
#include <vector>

#include "code/dcb_pool.h"
#include "code/objects/lifetime.h"
#include "menus/command_map/command_map.h"
#include "netgame/client_requests.h"
#include "netgame/net_game.h"
#include "netgame/player_list.h"
#include "weapons/local_player.h"
#include "weapons/player/goals.h"

namespace {

std::vector<DCB*> g_own;  // in the order of their placing

}  // namespace

std::span<DCB* const> waypoints_Own() { return g_own; }

bool waypoints_Place(int32_t x, int32_t y, std::string_view name) {
    if (g_own.size() == kMostUserWaypoints) return false;
    DCB* waypoint = player_ReceiveWaypoint(x, y, name, LocalPlayer.dcb);
    if (!waypoint) return false;
    waypoint->player_no = NetGame.local_player_no;
    // The same one again takes the place of the first, whose record it may have got.
    std::erase_if(g_own, [&](const DCB* known) { return known == waypoint || known->type_index == 0; });
    g_own.push_back(waypoint);
    client_SendCreateWaypoint(kWholeSquad, *waypoint);
    return true;
}

void waypoints_Remove(DCB& waypoint) {
    if (std::erase(g_own, &waypoint) == 0) return;
    client_SendRemoveWaypoint(waypoint);
    dcb_Free(&waypoint);
}

void waypoints_RemoveAll() {
    while (!g_own.empty()) waypoints_Remove(*g_own.back());
}

void waypoints_Forget() { g_own.clear(); }

void cmap_SendUserWaypoints(uint8_t player_no) {
    for (const DCB* waypoint : g_own) client_SendCreateWaypoint(player_no, *waypoint);
}

void cmap_FreeStrayWaypoints() {
    const uint8_t own = NetGame.local_player_no, leader = client_PlayerList[own].leader;
    for (DCB& waypoint : dcb_Objects(PoolId::kWaypoints)) {
        const uint8_t owner = waypoint.player_no;
        if (owner != own && !net_AreInOneSquad(own, leader, owner, client_PlayerList[owner].leader))
            dcb_Free(&waypoint);
    }
}
