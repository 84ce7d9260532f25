// menus/menu_states.h
//
// The states that the menus run in.
#pragma once

#include "core/state.h"

extern const GameState kMainMenuState;
