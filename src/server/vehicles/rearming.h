// server/vehicles/rearming.h
//
// A vehicle that stands on a rearming point of its side gets rounds for its own weapon and for the guns mounted on it.
// In a network game a gun that has been filled up waits a while for its next rounds.
#pragma once

#include <cstdint>

struct DCB;

// Once a tick, on the host.
void server_RearmVehicles();

// Lets a player on another machine know what is left in the gun or vehicle that he fires.
void server_TellGunRounds(DCB& gun);

// What the driver of a vehicle reads on such a point: 0 that it is being rearmed, else in how many seconds that begins.
// kNotRearming when there is nothing to say.
uint8_t server_RearmStateOf(const DCB& driver);
