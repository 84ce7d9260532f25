// menus/pages/in_game_page.h
//
// The menu over a running mission: its options, starting again, and the way out. A game of one stands still behind it.
#pragma once

#include "menus/menu.h"

extern const MenuPage kInGamePageCode;
