// vehicles/contact/dynamics.h
//
// The second half of a vehicle's tick. Its move routine (vehicles/drive/) has moved it by its velocity; these push it
// out of what it has run into, hurt it for that, spring its wheels, and set its height and tilt. The vehicle has an AI
// record.
#pragma once

struct VehicleDcb;

// Whether the water carries its wheels.
enum class Amphibious : bool { kNo, kYes };

void aiveh_WheeledDynamics(VehicleDcb& vehicle, Amphibious amphibious);
void aiveh_SimpleDynamics(VehicleDcb& vehicle, Amphibious amphibious);  // it never tumbles; for items without "physics"
void aiveh_TrackedDynamics(VehicleDcb& tank);
void aiveh_BoatDynamics(VehicleDcb& boat, Amphibious amphibious);
void aiveh_AircraftContact(VehicleDcb& aircraft);
void aiveh_BikeDynamics(VehicleDcb& bike);
