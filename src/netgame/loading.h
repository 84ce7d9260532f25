// netgame/loading.h
//
// What a network client takes from the host while a mission loads. The waits are in netgame/client.h, the table that
// leads here in netgame/client_handlers.cpp.
#pragma once

#include "netgame/messages/to_clients.h"

void client_TakeSessionInfo(const ServerSessionInfo& info);
void client_TakeSessionSetup(const ServerSessionSetup& setup);
void client_TakeRules(const ServerRules& rules);
void client_TakeBriefings(const ServerBriefings& briefings);
void client_TakePlaces(const ServerPlaces& places);
void client_TakeMissionHeader(const ServerMissionHeader& header);
void client_TakeTiles(const ServerTiles& tiles);
void client_TakeObjects(const ServerObjects& objects);  // in the running game too
void client_TakeBeginPlay(const ServerBeginPlay& begin);
void client_TakeWelcome(const ServerWelcome& welcome);
