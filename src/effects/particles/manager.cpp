// effects/particles/manager.cpp
#include "effects/particles/manager.h"

#include <algorithm>
#include <span>

#include "code/dcb.h"
#include "effects/particle_system.h"
#include "picture/scene/visibility.h"
#include "weapons/collide.h"

namespace {

std::unique_ptr<ParticleManager> g_manager;

EffectInstance* TakeRecord(ParticleManager& manager) {
    for (size_t tried = 0; tried < kMaxEffectInstances; ++tried) {
        EffectInstance& record = manager.pool[manager.next_search];
        manager.next_search = (manager.next_search + 1) % kMaxEffectInstances;
        if (!record.def) return &record;
    }
    return nullptr;
}

bool CanStart(const ParticleDef* def) { return def && def->enabled && def->system_class != SystemClass::kNone; }

ParticleSystem& AddSystem(ParticleManager& manager, EffectInstance& instance, ParticleDef& def,
                          const SystemStart& start, const ParticleSystem* parent) {
    return *instance.systems.emplace_back(
        std::make_unique<ParticleSystem>(def, manager.world, start, parent, manager.library.hook));
}

// A definition that comes round again counts as no child.
void AddChildren(ParticleManager& manager, EffectInstance& instance, ParticleSystem* system, const SystemStart& start) {
    std::vector<const ParticleDef*> chain;
    for (; CanStart(system->def.child); system = system->child) {
        chain.push_back(&system->def);
        if (std::ranges::count(chain, system->def.child) > 0) return;
        system->child = &AddSystem(manager, instance, *system->def.child, start, system);
    }
}

bool IsRoomSeen(InteriorRef room) {
    const size_t building = collide_BuildingOf(room);
    return room != 0 && building < BuildingVisibility.size() &&
           BuildingVisibility[building] >> collide_RoomOf(room) & 1;
}

void Destroy(const PtlEventHook& hook, std::unique_ptr<ParticleSystem>& system) {
    if (hook.Send(PtlEvent::kSystemDestroyed, system.get()) == 0) static_cast<void>(system.release());
    system = nullptr;
}

// Answers whether anything of it lives on.
bool Update(const PtlEventHook& hook, EffectInstance& instance, float dt) {
    instance.visible = !instance.owner || instance.rooms[0] == 0 || std::ranges::any_of(instance.rooms, IsRoomSeen);
    for (std::unique_ptr<ParticleSystem>& system : instance.systems) {
        if (!system->Update(dt, instance.visible)) Destroy(hook, system);
    }
    std::erase(instance.systems, nullptr);
    return !instance.systems.empty();
}

// Both are always inlined, as the compiler drops calls of functions that do nothing else.
[[gnu::always_inline]] inline void Fetch(const void* from, size_t bytes) {
    constexpr size_t kCacheLine = 64;
    for (size_t at = 0; at < bytes; at += kCacheLine) __builtin_prefetch(static_cast<const char*>(from) + at);
}

// A battle has more particles than the cache holds, and waiting for them takes longer than moving them. So those whose
// turn is near are sent for: the systems first, which know where their particles are.
[[gnu::always_inline]] inline void FetchAhead(std::span<EffectInstance* const> next) {
    constexpr size_t kSystemsAhead = 4, kParticlesAhead = 2, kMostBytes = 512;
    if (next.size() <= kSystemsAhead) return;
    for (const auto& system : next[kSystemsAhead]->systems) Fetch(system.get(), sizeof *system);
    for (const auto& system : next[kParticlesAhead]->systems)
        Fetch(system->particles.data(), std::min(system->particles.size() * sizeof(Particle), kMostBytes));
}

void Remove(ParticleManager& manager, size_t place) {
    EffectInstance& instance = *manager.live[place];
    manager.live.erase(manager.live.begin() + place);
    const bool frees = manager.library.hook.Send(PtlEvent::kInstanceRemoved, &instance) != 0;
    manager.DestroySystems(instance);
    if (!frees) return;

    if (instance.free_hook) instance.free_hook(&instance, instance.hook_argument);
    if (instance.owner && instance.owner->effect == &instance) instance.owner->effect = nullptr;
    instance = {};
}

}  // namespace

EffectInstance* ParticleManager::Spawn(const EffectDef& effect, const SystemStart& start) {
    EffectInstance* instance = effect.resolved && live.size() < kMaxEffectInstances ? TakeRecord(*this) : nullptr;
    if (!instance) return nullptr;
    *instance = {.def = &effect};
    live.push_back(instance);
    library.hook.Send(PtlEvent::kInstanceMade, instance);

    for (ParticleDef* part : effect.parts) {
        if (CanStart(part)) AddSystem(*this, *instance, *part, start, nullptr);
    }
    for (size_t i = 0, parents = instance->systems.size(); i < parents; ++i)
        AddChildren(*this, *instance, instance->systems[i].get(), start);
    return instance;
}

void ParticleManager::DestroySystems(EffectInstance& instance) {
    for (std::unique_ptr<ParticleSystem>& system : instance.systems) Destroy(library.hook, system);
    instance.systems.clear();
}

void ParticleManager::Step(float dt) {
    for (size_t place = 0; place < live.size();) {
        FetchAhead(std::span(live).subspan(place));
        if (Update(library.hook, *live[place], dt))
            ++place;
        else
            Remove(*this, place);
    }
}

void ParticleManager::KillAll() {
    while (!live.empty()) Remove(*this, 0);
}

ParticleManager* ptl_Manager() { return ParticlesOff ? nullptr : g_manager.get(); }

void ptl_SetManager(std::unique_ptr<ParticleManager> manager) {
    if (g_manager) {
        g_manager->KillAll();
        g_manager->library.textures.FreeTextures();
    }
    g_manager = std::move(manager);
}
