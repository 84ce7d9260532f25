// menus/multiplayer/pages.h
//
// The pages of games with others: finding one on the local network, hosting one, and what is shown before either
// begins.
#pragma once

#include <vector>

#include "menus/menu.h"

extern const MenuPage kLanPage, kHostPage, kPreGamePage;

// The rotation that the host's page shows, as numbers of the mission list.
std::vector<int> hostpage_Missions();

// Each tick of the main menu: lists the games that the running search finds.
void lan_Tick();
