// stubs/netgame.cpp
//
// Stands in for netgame/ until it is built.
#include "netgame/net_game.h"
#include "netgame/status_icons.h"
#include "netgame/vhu_gate.h"

bool net_Init() { return true; }
void net_Shutdown() {}
void net_ResetCounters() {}
void net_UpdateLogCallbacks() {}
void client_InitGameOverStats() {}

void vhu_LoadGateFile() {}

void net_LoadStatusIcons() {}
