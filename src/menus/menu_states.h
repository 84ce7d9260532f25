// menus/menu_states.h
//
// The states that the menus run in.
#pragma once

#include "core/state.h"

extern const GameState kMainMenuState;

// Opens or joins a network game; see menus/multiplayer/pre_game.h.
extern const GameState kPreMenuState;

// Follows a game, and goes on by MissionState.
extern const GameState kPostMenuState;

// Ends the menus for good, wherever the program was left from. May be called again and again.
void menu_Shutdown();
