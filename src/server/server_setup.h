// server/server_setup.h
//
// What the game server prepares when the program starts and saves when it ends.
#pragma once

inline bool StatsEnabled = true;  // games are reported to the online service

void server_InitGameOverStats();

// From the string tables.
void server_LoadTeamNames();

// A game begins with fresh traffic counts, and with the machines that "banlist.txt" now bars.
void stats_ResetGameCounters();
