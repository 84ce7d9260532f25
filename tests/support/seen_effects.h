// tests/support/seen_effects.h
//
// What particle effects play.
#pragma once

#include <string_view>

#include "effects/particle_system.h"

// Counts the particle system's instances whose name matches exactly, so one effect playing twice
// counts as two.
inline int CountEffects(std::string_view name) {
    int count = 0;
    for (int i = 0; i < ptl_InstanceCount(); ++i) count += ptl_InstanceName(i) == name;
    return count;
}

inline bool IsEffectSeen(std::string_view name) { return CountEffects(name) != 0; }
