// stubs/weapons.cpp
//
// Stands in for weapons, ballistics and collision: nothing is in anything's way.
#include "weapons/line_of_sight.h"
#include "weapons/local_player.h"

bool los_TraceObject(LineEnd, LineEnd, int32_t, bool) { return true; }
bool player_UsesHeatSight() { return false; }
