// stubs/flight.h
//
// Stands in for a mission and its frame until session/ is built: a slow flight round the sample island, for the
// stand-in main menu to show. It makes the calls of a mission's start, tick, frame and end, in their order.
#pragma once

#include "core/types.h"

// Needs the graphics device. False, with nothing left loaded, when the island is not there.
bool flight_Load();
void flight_Unload();

void flight_Tick();

// Where the flight has got to.
Placement flight_Eye();

// Draws the world as seen from there, and leaves the scene open for what lies over it. False when none could begin.
bool flight_BeginFrame(const Placement& eye);
