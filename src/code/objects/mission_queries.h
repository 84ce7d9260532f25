// code/objects/mission_queries.h
//
// What a mission's events ask about its objects, and the timers of its groups.
#pragma once

#include <cstdint>

// Nothing for a group outside 0 to 63.
void mission_SetGroupTimer(int32_t value, int32_t group);

// True when the mission has play areas, and the local player is in none of them. Heights do not count.
bool mission_PlayerOutsideAreas();

// Whether the first soldier, or else vehicle, of that key has a placement record in that state of alert.
bool mission_ObjectStateIs(int32_t ssn, int32_t state);
