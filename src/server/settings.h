// server/settings.h
//
// The rules that a host runs its game by: "game.cfg" as cfg_ApplyToGame found it, so that the menus may change that
// meanwhile. What every machine must know of them stands in GameRecord (`attributes`, `realism`).
#pragma once

#include <cstdint>

#include "settings/game_cfg.h"

inline constexpr int32_t kNoScoreLimit = 65000;
inline constexpr int32_t kNoKothLimit = 35791394;  // as seconds it just fits 32 bits

// Against GameCfg: `max_kills`, `max_score` and `koth_limit` hold the values above for "no limit", and
// `mp_flagreturntime` is 5 or more. Alone, `mpmaxplayers` and `unlimited_vehicles` are 1 and `timeout` is 0.
inline GameSettings ServerSettings;
