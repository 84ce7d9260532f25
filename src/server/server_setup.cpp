// server/server_setup.cpp
#include "server/server_setup.h"

#include "netgame/line_quality.h"
#include "server/bans.h"

void stats_ResetGameCounters() {
    server_LoadPcidBans();
    net_ResetCounters();
}
