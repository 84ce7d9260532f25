// loop/tick.h
//
// What a mission's start needs of the tick (loop/tick.cpp).
#pragma once

struct DCB;

// The first tick after this does the work that is due once a second.
void game_RestartTickCounters();

// Whether the position history follows that person.
bool game_IsRecorded(const DCB& person);
