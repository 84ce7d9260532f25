// server/server_setup.h
//
// What the game server prepares when the program starts and saves when it ends.
#pragma once

#include <cstdint>

inline bool StatsEnabled = true;  // games are reported to the online service

void server_InitGameOverStats();

// From the string tables.
void server_LoadTeamNames();

// Writes "banned.txt".
void server_SaveBans();

// Rewrites "punt.log".
void server_WritePuntLog();

// Forgets the banned player ids; a network game's host then reads "banlist.txt", or writes an empty one with the flag.
void server_LoadPcidBans(int32_t save_flag);

// When the statistics of a finished game are collected: the next game starts with fresh bans and traffic counts.
void stats_ResetGameCounters(int32_t save_flag);
