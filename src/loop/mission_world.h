// loop/mission_world.h
//
// The steps of a mission's start that bring in its world: the file, the terrain, the weather and the time of day.
// Those that answer false have said what is wrong with the mission.
#pragma once

#include "loop/mission_start.h"

// The mission file is an editor's project: any that is not a ".bms".
bool game_IsProject();

// From the mission file, on the host.
bool game_LoadWorld(StartKind kind);

// By BmsHeader. A restart only wipes the ground clean.
bool game_LoadTerrain(StartKind kind);

void game_SetWind();
void game_SetSkyAndClock();
