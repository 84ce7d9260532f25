// menus/pages/single_player_page.h
//
// The missions that can be played alone.
#pragma once

#include "menus/menu.h"

extern const MenuPage kSinglePlayerPage;
