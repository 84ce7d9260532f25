// server/server_setup.h
//
// What holds for all games that this program hosts.
#pragma once

inline bool StatsEnabled = true;  // games are reported to the online service

// A game begins with the switches of the host's keys off, with no team's wins, with fresh traffic counts, and with the
// machines that "banlist.txt" now bars.
void stats_ResetGameCounters();
