// server/server_setup.cpp
#include "server/server_setup.h"

#include "netgame/line_quality.h"
#include "server/administration/bans.h"
#include "server/host.h"

void stats_ResetGameCounters() {
    Server.team_wins = {};
    Server.screen_list_page = Server.last_game = Server.locked = false;
    server_LoadPcidBans();
    net_ResetCounters();
}
