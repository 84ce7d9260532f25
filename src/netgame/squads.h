// netgame/squads.h
//
// What a player's machine does about squads: who follows whom stands in client_PlayerList, and the waypoints of a squad
// in the pool kWaypoints, each with the number of the player who has placed it.
#pragma once

#include "netgame/messages/to_clients.h"

struct ClientPlayerEntry;

// After his entry was renewed. Whoever comes to this player's squad is sent his waypoints.
void client_TakeSquadChange(uint8_t player_no, const ClientPlayerEntry& before);

void client_TakeOrder(const ServerOrder& order);
void client_TakeGoCode(const ServerGoCode& go);
void client_TakeWaypoint(const ServerWaypoint& placed);
void client_TakeWaypointRemoval(const ServerRemoveWaypoint& removal);
