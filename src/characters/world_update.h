// characters/world_update.h
//
// The tick of all world objects. People and vehicles are visited in every tick, static things in every eighth and
// markers in every sixty-fourth; between the pools the world's own systems (rounds, weather, faces) take their step.
// An object thinks when its `think_timer` has run out, and moves at every visit.
#pragma once

#include <cstdint>

struct DCB;

inline constexpr int kStaticTurns = 8;  // ticks from one visit of a static thing to the next

// One up with each tick outside the epilogue; what is animated by the tick reads it.
inline uint32_t WorldTicks = 0;

// Advances the world by one tick. Does nothing while the game is paused or the local player has no soldier yet.
void obj_UpdateAll(uint32_t tick);

// One tick of a vehicle or another moving thing: its countdown to removal, its thought and its move.
void obj_UpdateOne(DCB* object);
