// session/player_stats.h
//
// The players' statistics of the running game.
#pragma once

#include <cstdint>

// How long the server's game has been running, in milliseconds.
uint32_t stats_GetPlayTime();
