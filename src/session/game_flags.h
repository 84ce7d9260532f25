// session/game_flags.h
//
// Switches of the running game: the developers' aids, and the options of the player's profile.
#pragma once

#include <cstdint>

#include "core/flag_set.h"

enum class GameFlag : uint32_t {
    kUnlimitedAmmo = 0x100,
};
inline FlagSet<GameFlag> game_Flags = {};

inline bool game_AutoReload = true;
