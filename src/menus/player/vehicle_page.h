// menus/player/vehicle_page.h
//
// The page "VEHICLE", which opens at a vehicle bay: what the bay offers, how many the host still has, and the chosen
// one to be looked at. "ACCEPT" calls for it.
#pragma once

#include "menus/menu.h"

extern const MenuPage kVehicleListPage;
