// audio/world/listener.h
//
// How the listener hears a place in the world: what the sounds that play once and the loops have in common.
#pragma once

#include <cstdint>
#include <optional>

#include "audio/positional.h"

inline int32_t sfx_SpeedOfSound = 0;       // whole metres in a second; 0 = all is heard at once
inline FixVec3 sfx_ListenerMovement = {};  // in a tick

// Whether the point lies too near to have a side.
bool sfx_IsAtListener(FixVec3 position);

// What the local player carries or sits in is heard from ahead.
uint8_t sfx_PanOf(FixVec3 position, const DCB* source);

// Nothing beyond the range, which is in whole metres.
std::optional<int32_t> sfx_DistanceWithin(FixVec3 position, int32_t range);

// The distance that a sound seems to come from: further, and much further behind a hill or a wall.
int32_t sfx_OcclusionPenalty(FixVec3 position, const DCB* source, int32_t distance);

void sfx_ClearDelayed();
