// stubs/netgame.cpp
//
// Stands in for netgame/ until it is built.
#include "code/weapons/inventory.h"
#include "netgame/net_game.h"
#include "netgame/status_icons.h"
#include "netgame/vhu_gate.h"
#include "netgame/weapon_messages.h"

bool net_Init() { return true; }
void net_Shutdown() {}
void net_ResetCounters() {}
void net_UpdateLogCallbacks() {}
void client_InitGameOverStats() {}

void vhu_LoadGateFile() {}

void net_LoadStatusIcons() {}

// As in a single-player game, where this machine is the host. No round flies yet.
void client_SendFire(const Shot&) {}
void client_SendReload(DCB& holder, int slot_number) { inv_RepackClips(slot_number, holder); }
