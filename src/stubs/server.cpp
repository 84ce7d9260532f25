// stubs/server.cpp
//
// Stands in for server/ until it is built.
#include "server/admin.h"
#include "server/players.h"
#include "server/server_setup.h"

void server_InitGameOverStats() {}
void server_LoadTeamNames() {}
void server_SaveBans() {}
void server_LoadPcidBans(int32_t) {}
void server_WritePuntLog() {}

void admin_LoadConfig(const char*) {}
void admin_Listen(int32_t) {}

SrvPlayer* server_FindPlayerByObject(const DCB&) { return nullptr; }
