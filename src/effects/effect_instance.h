// effects/effect_instance.h
//
// Particle effects that play. An instance frees itself when its last particle has gone, so whoever keeps one gives a
// hook, and forgets the instance there. Every operation takes a null instance, and does nothing while particles are
// off.
#pragma once

#include <cstdint>
#include <optional>

#include "core/types.h"

struct DCB;
struct EffectInstance;

using EffectHook = void (*)(EffectInstance* instance, void* argument);

inline constexpr int32_t kFullIntensity = 65535;

struct EffectSpawn {
    int32_t number = 0;  // from ptl_FindEffect
    DCB* owner = nullptr;
    FixVec3 position = {};
    std::optional<FixVec3> direction;
    int32_t intensity = 0;  // up to kFullIntensity; 0 = as the effect is defined
    EffectHook free_hook = nullptr;
    void* hook_argument = nullptr;
};

// Null for the effect number 0, and when the pool is full.
EffectInstance* ptl_SpawnEffect(const EffectSpawn& spawn);

inline EffectInstance* ptl_SpawnEffectAt(FixVec3 position, int32_t number, DCB* owner,
                                         std::optional<FixVec3> direction) {
    return ptl_SpawnEffect({.number = number, .owner = owner, .position = position, .direction = direction});
}

// Without a direction it keeps the one it has; likewise with an intensity of 0.
void ptl_MoveInstance(EffectInstance* instance, FixVec3 position, std::optional<FixVec3> direction, int32_t intensity);

// It emits no more; the particles that are out live on.
void ptl_InstanceStopChecked(EffectInstance* instance);
