// session/game_loop.h
//
// The "Game Loop" state: the running mission.
#pragma once

#include <cstdint>
#include <string>

// The menu and game states watch this word and end when it asks them to.
inline int32_t GameExitRequest = 0;
inline constexpr int32_t kExitRequestQuit = 2;

struct RunningMission {
    std::string name;
    uint32_t game_tick = 0;  // the ticks that were not paused since the mission began
};

inline RunningMission GameLoopState;
