// stubs/netgame.cpp
//
// Stands in for what only a game over a network needs of netgame/, until that is built.
#include "netgame/client.h"
#include "netgame/client_requests.h"
#include "netgame/net_game.h"
#include "netgame/vhu_client.h"
#include "netgame/vhu_gate.h"

void vhu_LoadGateFile() {}
void vhu_Update() {}
bool vhu_IsConnectionLost() { return false; }
void vhu_SendHostUpdate() {}
