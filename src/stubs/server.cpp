// stubs/server.cpp
//
// Stands in for what only a game over a network needs of server/, until that is built.
#include "server/reports.h"

void met_StateTimesSetState(ServerPhase) {}
void met_StartSession() {}
void met_ReportId() {}
void met_ReportServerTimes() {}
void server_LobbyReport() {}
