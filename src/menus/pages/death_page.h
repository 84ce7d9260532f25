// menus/pages/death_page.h
//
// The page "DEATH", over a network game while its player is dead: a map, the places where he may come back with those
// who wait there, how long he must wait, and the way out of the game.
#pragma once

#include "menus/menu.h"

extern const MenuPage kDeathPageCode;

// The local player has fallen, or has only just come and chooses where to begin. Alone one comes back at once.
bool death_IsWaiting();

// Once a tick: the page comes up when he has to wait, unless he has another open, and goes when he is back. A host's
// server screen keeps its room.
void death_OpenOrClose();

// Once a tick while a page is open.
void death_Update();
