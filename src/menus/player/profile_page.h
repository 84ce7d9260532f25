// menus/player/profile_page.h
//
// The page "PLAYER_INFO": the player's name, and for each side the soldier he plays: his looks, his voice, his class
// and what he carries. Most of it is his at once; the weapons and the two options are with "ACCEPT", or when another
// profile, side or class is chosen.
#pragma once

#include "menus/menu.h"

extern const MenuPage kProfilePage;
