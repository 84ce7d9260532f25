// server/vehicle_delivery.h
//
// Vehicles that players call for at a vehicle bay.
#pragma once

#include <cstddef>

struct DCB;

// Puts the vehicle of that entry (code/vehicle_spawn_list.h) before the bay, for the team. False when the bay is the
// enemy's or does not offer it, when the team has none left, while something stands there, and when the world is full.
bool server_DeliverVehicle(const DCB& bay, size_t entry, int team);
