// menus/multiplayer/pages.h
//
// The pages of games with others: finding one on the local network, hosting one, and what is shown before either
// begins.
#pragma once

#include "menus/menu.h"

extern const MenuPage kLanPage, kHostPage, kPreGamePage;

// Each tick of the main menu: lists the games that the running search finds.
void lan_Tick();
