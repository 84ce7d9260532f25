// server/server_setup.cpp
#include "server/server_setup.h"

#include "netgame/net_game.h"

void stats_ResetGameCounters(int32_t save_flag) {
    server_LoadPcidBans(save_flag);
    net_ResetCounters();
}
