// effects/effect_instance.h
//
// Particle effects that play. An instance frees itself when its last particle has gone, so whoever keeps one gives a
// hook, and forgets the instance there; only its owner's `effect` is cleared without one. Every operation takes a null
// instance, and does nothing while particles are off.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "core/types.h"

struct DCB;
struct EffectInstance;
struct GpmModel;

using EffectHook = void (*)(EffectInstance* instance, void* argument);

// A hook whose argument is the address of the pointer that keeps the instance.
inline void ptl_ClearKeeper(EffectInstance* instance, void* keeper) {
    EffectInstance*& kept = *static_cast<EffectInstance**>(keeper);
    if (kept == instance) kept = nullptr;
}

inline constexpr int32_t kFullIntensity = 65535;

struct EffectSpawn {
    int32_t number = 0;          // from ptl_FindEffect
    std::string_view name = {};  // counts when the number is 0
    DCB* owner = nullptr;
    FixVec3 position = {};
    std::optional<FixVec3> direction;
    int32_t intensity = 0;  // up to kFullIntensity; 0 = as the effect is defined
    int32_t age_bias = 0;   // likewise: how long its particles live. The game leaves it alone
    bool emits = true;      // false: only through ptl_EmitAt
    EffectHook free_hook = nullptr;
    void* hook_argument = nullptr;
};

// Starting. Null for an effect that does not exist, and when the pool is full.

EffectInstance* ptl_SpawnEffect(const EffectSpawn& spawn);

inline EffectInstance* ptl_SpawnEffectAt(FixVec3 position, int32_t number, DCB* owner = nullptr,
                                         std::optional<FixVec3> direction = std::nullopt) {
    return ptl_SpawnEffect({.number = number, .owner = owner, .position = position, .direction = direction});
}

// One at each user point whose bit is in the mask; answers how many. The first ones are stored in `kept`, whose
// entries are cleared again as they end.
int ptl_SpawnObjectEffects(DCB& object, const GpmModel* model, uint16_t point_mask, int32_t number,
                           std::span<EffectInstance*> kept = {});

void ptl_SetFreeHook(EffectInstance* instance, EffectHook hook, void* argument);

// Moving

// Without a direction it keeps the one it has; likewise with an intensity of 0.
void ptl_MoveInstance(EffectInstance* instance, FixVec3 position, std::optional<FixVec3> direction, int32_t intensity);
void ptl_InstanceSetPos(EffectInstance* instance, FixVec3 position);
void ptl_InstanceSetDir(EffectInstance* instance, FixVec3 direction);
void ptl_InstanceSetAgeBias(EffectInstance* instance, int32_t age_bias);  // 0 changes nothing

// Takes the object's `effect` to its item's first effect point, or else to the object itself.
void ptl_FollowObject(DCB& object);

// One particle of each of its systems, upwards.
void ptl_EmitAt(EffectInstance* instance, FixVec3 position);

// Ending

// It emits no more; the particles that are out live on.
void ptl_InstanceStopChecked(EffectInstance* instance);
inline void ptl_InstanceStop(EffectInstance* instance) { ptl_InstanceStopChecked(instance); }

// Its particles go at once.
void ptl_InstanceFree(EffectInstance* instance);

// Stops the object's `effect` if that is its own, and clears the member.
void ptl_DetachFromObject(DCB& object);

// Every instance of that effect which the object owns.
void ptl_StopObjectEffect(const DCB& object, int32_t number);
void ptl_FreeObjectEffect(const DCB& object, int32_t number);
