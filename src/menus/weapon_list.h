// menus/weapon_list.h
//
// The weapons as the menus offer them.
#pragma once

// Reads "weapon.def".
void wpndef_Load();
