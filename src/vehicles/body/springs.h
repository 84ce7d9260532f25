// vehicles/body/springs.h
//
// A vehicle's suspension, and the lean of motorbikes and boats. A spring that has energy is compressed until that is
// spent; then it swings out, by less each time.
#pragma once

#include "code/dcb.h"

inline constexpr int32_t kFullTravel = 65535;

// The most that a spring is compressed in one tick.
inline constexpr int32_t kWheelStroke = kFullTravel >> 4;
inline constexpr int32_t kTrackStroke = kFullTravel >> 6;

// These answer how far the wheel has moved up.
int32_t aiveh_SpringFast(VehicleDcb& vehicle, int wheel);
int32_t aiveh_SpringSlow(VehicleDcb& vehicle, int wheel);  // of tracks, like the last
int32_t aiveh_SpringRelease(VehicleDcb& vehicle, int wheel, int32_t stroke);
int32_t aiveh_SpringReleaseLinear(VehicleDcb& vehicle, int wheel, int32_t stroke);

// Lets the wheel reach down towards the ground that lies so far below it.
void aiveh_DropWheel(VehicleDcb& vehicle, int wheel, int32_t clearance);

// Forgets the suspension's energy once the first `wheels` hardly swing.
void aiveh_CalmSprings(VehicleDcb& vehicle, int wheels);

// How far a boat at rest has risen on its swell in this tick.
int32_t aiveh_Bob(VehicleDcb& vehicle);

// Set the rate of roll that leans it into its turn, or rights it. `tilt` is the z of its left axis.
void aiveh_LeanBike(VehicleDcb& bike, int32_t tilt);
void aiveh_LeanSteer(VehicleDcb& boat, int32_t tilt);
