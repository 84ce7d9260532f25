// menus/player/loadout_page.h
//
// The page "WEAPON" over a running game: the player changes his weapons, and in a network game his class. He works on
// copies of his profile's loadouts, which last for the mission.
#pragma once

#include "menus/menu.h"

extern const MenuPage kLoadoutPage;
