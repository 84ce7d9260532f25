// effects/particles/manager.h
//
// The particle system's one owner: the definitions, and the pool of effects that play. The game reaches it through
// effects/particle_system.h and effects/effect_instance.h.
#pragma once

#include "effects/effect_instance.h"
#include "effects/particles/emitter.h"
#include "effects/particles/library.h"

inline constexpr size_t kMaxEffectInstances = 1024;

struct EffectInstance {
    const EffectDef* def = nullptr;  // null: the record is free
    DCB* owner = nullptr;
    std::array<uint32_t, 4> rooms = {};  // that it is in, as DCB::interior_refs, unless it began in the open
    bool visible = true;
    std::vector<std::unique_ptr<ParticleSystem>> systems;  // children after their parents
    EffectHook free_hook = nullptr;
    void* hook_argument = nullptr;
};

struct ParticleManager {
    // Null for an effect that is not resolved, and when the pool is full.
    EffectInstance* Spawn(const EffectDef& effect, const SystemStart& start);

    // Its record is freed by the next step.
    void DestroySystems(EffectInstance& instance);

    // Frees the instances that have nothing left alive.
    void Step(float dt);
    void KillAll();

    ParticleLibrary library;
    std::vector<const EffectDef*> numbered;  // effect number 1 is the first
    ParticleWorld world;
    float detail_scale = 1;

    std::array<EffectInstance, kMaxEffectInstances> pool;
    size_t next_search = 0;
    std::vector<EffectInstance*> live;  // the oldest first
};

// Null until the definitions are loaded, and while particles are off.
ParticleManager* ptl_Manager();

// In place of the one there is, whose effects end.
void ptl_SetManager(std::unique_ptr<ParticleManager> manager);
