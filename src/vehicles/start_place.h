// vehicles/start_place.h
//
// Where a vehicle that players may drive begins, and comes back to when it was lost.
#pragma once

struct DCB;

// Puts it on what lies under it, and notes that as the place. The collision lists must have it already.
void vehicle_Settle(DCB& vehicle);

// All those of a mission that has just been loaded.
void vehicle_SettleAll();
