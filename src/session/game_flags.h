// session/game_flags.h
//
// Switches of the running game: the developers' aids, and the options of the player's profile.
#pragma once

#include <cstdint>

#include "core/flag_set.h"

enum class GameFlag : uint32_t {
    kUnlimitedAmmo = 0x100,
    kFrameRateLine = 0x400,
    kUnnoticedPlayer = 0x800,  // computer soldiers do not see players

    // No key sets these: they are for the debugger.
    kTextMarkers = 0x10000,  // every text of the string tables shows as "&"
    kPreciseHullTraces = 0x40000,
    kNoScars = 0x80000,
    kCollisionView = 0x4000000,  // models are drawn as their hulls
};
inline FlagSet<GameFlag> game_Flags = {};

// The developers' word. No key sets a bit of it.
inline constexpr uint32_t kDebugFixedCameraStays = 0x4, kDebugNoTerrain = 0x10, kDebugDeathMenu = 0x40;
inline uint32_t game_DebugFlags = 0;

inline bool game_AutoReload = true;
