// server/vehicles/vehicle_delivery.h
//
// Vehicles that players call for at a vehicle bay.
#pragma once

#include <cstddef>

struct DCB;

enum class Delivery {
    kDone,
    kRefused,     // the bay is the enemy's or does not offer it, or the world is full
    kNoneLeft,    // the team has had all of that kind
    kWayBlocked,  // a vehicle stands where it would come
};

// Puts the vehicle of that entry (code/vehicle_spawn_list.h) before the bay, for the team.
Delivery server_DeliverVehicle(const DCB& bay, size_t entry, int team);
