// menus/pages/death_page.h
//
// The page "DEATH", over a network game while its player is dead: a map, the places where he may come back with those
// who wait there, how long he must wait, and the way out of the game.
#pragma once

#include "menus/menu.h"

extern const MenuPage kDeathPageCode;

// Once a frame while a page is open.
void death_Update();
