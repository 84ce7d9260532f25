// server/settings.h
//
// The rules that a host runs its game by: "game.cfg" as cfg_ApplyToGame found it, so that the menus may change that
// meanwhile. What every machine must know of them stands in GameRecord (`attributes`, `realism`).
#pragma once

#include <algorithm>
#include <cstdint>

#include "settings/game_cfg.h"

inline constexpr int32_t kNoScoreLimit = 65000;
inline constexpr int32_t kNoKothLimit = 35791394;  // as seconds it just fits 32 bits

// Against GameCfg: `max_kills`, `max_score` and `koth_limit` hold the values above for "no limit", and
// `mp_flagreturntime` is 5 or more. Alone, `mpmaxplayers` is 1 and `timeout` 0.
inline GameSettings ServerSettings;

// Minutes until a game is over that nothing but the clock might end: "no limit" is no answer there.
inline int32_t server_MinutesToTheEnd() {
    return ServerSettings.time_limit > 0 ? ServerSettings.time_limit : GameSettings().time_limit;
}

// A setting that is a share, 0 to 1. Who writes 66 means as many per cent.
inline float server_Share(float setting) { return std::clamp(setting > 1 ? setting / 100 : setting, 0.0f, 1.0f); }
