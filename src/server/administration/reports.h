// server/administration/reports.h
//
// What a host tells the online service about its games: the entry in its list of servers, and the statistics. Those go
// to the address that the gate hands out (netgame/online/gate.h); without one, or with "/NOSTAT", none are sent.
#pragma once

#include <cstdint>
#include <string>

enum class ServerPhase { kLoading = 1, kStartDelay = 2, kRunning = 3, kEnded = 4 };

// How long the session was in each phase is part of its last report.
void met_StateTimesSetState(ServerPhase phase);

void met_StartSession();
void met_ReportId();           // once in a session: who hosts, and what
void met_ReportServerTimes();  // its end, when it was reported at all

// A player's, of the time that his host's answers take. Both are called as the service's page has named them.
void met_ReportPing(const std::string& player_id, const std::string& server_id, uint32_t round_trip_ms);

// Brings the game's entry in the service's list up to date (VhuListing).
void server_LobbyReport();

// The service has sent the player of that id to this game. Before that the entry does not name him by it.
void server_ConfirmOnlineId(uint32_t id);
