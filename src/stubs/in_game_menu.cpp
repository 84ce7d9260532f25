// stubs/in_game_menu.cpp
//
// Stands in for the page of vehicles and the one of weapons until they are built.
#include "menus/in_game_menu.h"

void menu_VehicleListTick() {}
void profile_SelectSideLoadout() {}
