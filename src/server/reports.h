// server/reports.h
//
// What a host tells the online service about its games.
#pragma once

enum class ServerPhase { kLoading = 1, kStartDelay = 2, kRunning = 3, kEnded = 4 };

void met_StateTimesSetState(ServerPhase phase);

void met_StartSession();
void met_ReportId();
void met_ReportServerTimes();

// Refreshes the game's entry in the service's list.
void server_LobbyReport();
