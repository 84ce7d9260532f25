// vehicles/crew.h
//
// Who and what a vehicle carries: riders, and guns.
#pragma once

#include "code/dcb_flags.h"

struct DCB;

// Puts the rider into the seat at that user point of the vehicle. False when it is taken.
bool aiveh_EnterSeat(DCB& rider, DCB& vehicle, int seat_point, SeatKind kind);

// Empties the seats whose riders are elsewhere by now.
void aiveh_FreeVacatedSeats(DCB& vehicle);

// On the host: the passengers and the driver die, or are thrown off.
void aiveh_KillOccupants(DCB& vehicle);
void aiveh_EjectRiders(DCB& vehicle);

// Loads an aircraft's own weapon, and finds the user points that it fires from.
void aiveh_InitWeaponMounts(DCB& vehicle);

// The move routine of a vehicle with bound guns (AiRecord::guns): moves it, then them.
void aiveh_PlaceBoundGuns(DCB& vehicle);
