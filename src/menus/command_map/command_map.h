// menus/command_map/command_map.h
//
// The page "CMAP" over a running game: a map to plan on, the squads, a leader's orders, the players, and the rules.
// Each tab has a file of its own here (tabs.h).
#pragma once

#include <cstdint>

#include "menus/menu.h"

extern const MenuPage kCommandMapPageCode;

// Who follows whom has changed.
void cmap_TeamList();

// A player has come to the squad, or this one has left his: the others' waypoints go with them.
void cmap_SendUserWaypoints(uint8_t player_no);
void cmap_FreeStrayWaypoints();

// A mission starts: nothing that was planned for the last one holds.
void cmap_ForgetPlans();
