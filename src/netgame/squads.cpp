// netgame/squads.cpp
#include "netgame/squads.h"

#include "code/dcb_pool.h"
#include "code/objects/lifetime.h"
#include "hud/instruments/message_lines.h"
#include "menus/command_map/command_map.h"
#include "menus/command_map/waypoints.h"
#include "menus/go_codes.h"
#include "netgame/messages/to_host.h"
#include "netgame/net_game.h"
#include "netgame/player_list.h"
#include "weapons/player/goals.h"

namespace {

void FreeWaypoints(uint8_t player_no, auto which) {
    for (DCB& waypoint : dcb_Objects(PoolId::kWaypoints)) {
        if (waypoint.player_no == player_no && which(waypoint)) dcb_Free(&waypoint);
    }
}

}  // namespace

void client_TakeSquadChange(uint8_t player_no, const ClientPlayerEntry& before) {
    const ClientPlayerEntry& entry = client_PlayerList[player_no];
    const uint8_t own_no = NetGame.local_player_no, own_leader = client_PlayerList[own_no].leader;
    if (player_no == own_no) {
        if (before.leader != kNoLeader && before.leader != entry.leader) cmap_FreeStrayWaypoints();
        // The orders were for the squad and the fire team that he was in.
        if (before.leader != entry.leader) hud_SetOrder(0, "");
        if (before.leader != entry.leader || before.fire_team != entry.fire_team) hud_SetOrder(1, "");
    } else if (NetGame.has_local_player) {
        const bool was = net_AreInOneSquad(own_no, own_leader, player_no, before.leader);
        const bool is = entry.in_use && net_AreInOneSquad(own_no, own_leader, player_no, entry.leader);
        if (is && !was) cmap_SendUserWaypoints(player_no);
        if (was && !is) FreeWaypoints(player_no, [](const DCB&) { return true; });
    }
    cmap_TeamList();
}

void client_TakeOrder(const ServerOrder& order) {
    const ClientPlayerEntry* leader = client_EntryAt(client_PlayerList[NetGame.local_player_no].leader);
    if (order.text.empty() || !leader || !leader->text_ignored) hud_SetOrder(order.line, order.text);
}

void client_TakeGoCode(const ServerGoCode& go) {
    const ClientPlayerEntry* speaker = client_EntryAt(go.player_no);
    if (!speaker) return;
    FlagSet<GoCodeOption> options = {};
    options.SetIf(speaker->voice_ignored, GoCodeOption::kNoSound);
    options.SetIf(speaker->text_ignored, GoCodeOption::kNoText);
    cmap_AnnounceGoCode(speaker->soldier, options, go.code);
}

void client_TakeWaypoint(const ServerWaypoint& placed) {
    const ClientPlayerEntry* owner = client_EntryAt(placed.player_no);
    if (!owner || owner->text_ignored || placed.player_no == NetGame.local_player_no) return;
    const PlayerWaypoint& told = placed.waypoint;
    FreeWaypoints(placed.player_no, [&](const DCB& known) { return known.marker_key == told.handle; });
    size_t his = 0;
    for (const DCB& known : dcb_Objects(PoolId::kWaypoints)) his += known.player_no == placed.player_no;
    if (his >= kMostUserWaypoints) return;
    DCB* waypoint = player_ReceiveWaypoint(told.x, told.y, told.name, owner->soldier);
    if (!waypoint) return;
    waypoint->player_no = placed.player_no;
    waypoint->marker_key = told.handle;
}

void client_TakeWaypointRemoval(const ServerRemoveWaypoint& removal) {
    FreeWaypoints(removal.player_no, [&](const DCB& waypoint) { return waypoint.marker_key == removal.waypoint; });
}
