// tests/support/seen_effects.h
//
// What particle effects play.
#pragma once

#include <string_view>

#include "effects/particle_system.h"

inline bool IsEffectSeen(std::string_view name) {
    for (int i = 0; i < ptl_InstanceCount(); ++i) {
        if (ptl_InstanceName(i) == name) return true;
    }
    return false;
}
