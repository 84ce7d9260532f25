// stubs/server.cpp
//
// Stands in for what only a game over a network needs of server/, until that is built.
#include "server/host.h"
#include "server/reports.h"
#include "server/server_setup.h"
#include "server/spawn_points.h"

void server_InitGameOverStats() {}
void server_LoadTeamNames() {}

void server_RebuildItemIdList() {}
void server_InitItemRules() {}
void server_SendServerInfoToAll() {}

void spawn_FreeMarkerBudgets() {}
void spawn_MarkerBudgetAdd(const DCB&) {}
void spawn_BuildMarkerLists() {}
void spawn_CollectRespawnables() {}
void spawn_FreeRespawnables() {}

void met_StateTimesSetState(ServerPhase) {}
void met_StartSession() {}
void met_ReportId() {}
void met_ReportServerTimes() {}
void server_LobbyReport() {}
