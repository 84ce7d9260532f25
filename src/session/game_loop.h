// session/game_loop.h
//
// The "Game Loop" state: the running game. Entering it loads the mission that GameRecord names, every tick moves the
// whole game on in one fixed order, and leaving it releases the mission. Whoever wants it to end sets MissionState.
#pragma once

#include "core/state.h"

extern const GameState kGameLoopState;

// Starts the running mission again without leaving the state. The terrain, the models and the definitions stay.
void game_RestartMission();

// For whatever waits while a mission is being loaded: looks at the window's messages. True when the player has pressed
// Escape or closed the window; the wait then ends, and the menus come next.
bool game_CheckLoadAbort();
