// stubs/flight_scenery.h
//
// The things that the flight passes, as "flight.def" places them. They stand in for a mission's objects and for the
// scene's visibility passes: bare records in the pools, each drawn when its sphere is in view.
#pragma once

#include <cstdint>

struct ParseTokens;

// After the terrain is loaded. False for a line that is not about scenery.
bool scenery_ReadLine(const ParseTokens& line);

// After the level's resources are: the lights that the models carry, which shine by night.
void scenery_CreateLamps();

void scenery_Clear();
void scenery_Tick();

// Draws the opaque parts of what SceneCamera sees, and leaves the blended ones in SceneDrawList.
void scenery_Draw(uint32_t draw_flags);
