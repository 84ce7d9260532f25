// session/game_loop.h
//
// The "Game Loop" state: the running game. Entering it loads the mission that GameRecord names, every tick moves the
// whole game on in one fixed order, and leaving it releases the mission. Whoever wants it to end sets MissionState.
#pragma once

#include "core/state.h"

extern const GameState kGameLoopState;

// Starts the running mission again without leaving the state. The terrain, the models and the definitions stay.
void game_RestartMission();
