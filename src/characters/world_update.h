// characters/world_update.h
//
// The tick of all world objects.
#pragma once

#include <cstdint>

// One up with each; what is animated by the tick reads it.
inline uint32_t WorldTicks = 0;
