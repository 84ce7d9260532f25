// effects/particles/effect_instance.cpp
#include "effects/effect_instance.h"

#include <algorithm>
#include <bit>

#include "code/dcb.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "core/math/math.h"
#include "core/math/math_float.h"
#include "effects/particles/manager.h"
#include "render/models/gpm_model.h"
#include "terrain/sky/env_def.h"
#include "weapons/collide.h"

namespace {

constexpr size_t kMaskedPoints = 16;
constexpr int kFirstBoatUnitType = 5, kLastBoatUnitType = 8;

float ShareOf(int32_t amount) { return static_cast<float>(amount) / kFullIntensity; }

void ForEachSystem(EffectInstance* instance, auto visit) {
    if (!instance || !ptl_Manager()) return;
    for (const std::unique_ptr<ParticleSystem>& system : instance->systems) visit(*system);
}

const EffectDef* Numbered(const ParticleManager& manager, int32_t number) {
    return number > 0 && number <= std::ssize(manager.numbered) ? manager.numbered[number - 1] : nullptr;
}

void ForEachOwned(const DCB& object, int32_t number, void (*visit)(EffectInstance*)) {
    const ParticleManager* manager = ptl_Manager();
    if (!manager) return;
    for (EffectInstance* instance : manager->live) {
        if (instance->owner == &object && instance->def == Numbered(*manager, number)) visit(instance);
    }
}

void SetIntensity(EffectInstance* instance, int32_t intensity) {
    if (intensity != 0)
        ForEachSystem(instance, [&](ParticleSystem& system) { system.SetIntensity(ShareOf(intensity)); });
}

const GpmUserpoint* EffectPointOf(const DCB& object) {
    if (!object.graphic || !object.def || object.def->effects.fx.points == 0) return nullptr;
    const size_t point = std::countr_zero(object.def->effects.fx.points);
    return point < object.graphic->userpoints.size() ? &object.graphic->userpoints[point] : nullptr;
}

bool IsBoat(const DCB& object) {
    return object.def && object.def->unit_type >= kFirstBoatUnitType && object.def->unit_type <= kLastBoatUnitType;
}

}  // namespace

EffectInstance* ptl_SpawnEffect(const EffectSpawn& spawn) {
    ParticleManager* manager = ptl_Manager();
    if (!manager) return nullptr;
    const EffectDef* effect = spawn.number > 0     ? Numbered(*manager, spawn.number)
                              : spawn.name.empty() ? nullptr
                                                   : manager->library.FindEffect(spawn.name);
    if (!effect) return nullptr;

    EffectInstance* instance = manager->Spawn(
        *effect, {math_VecToD3D(spawn.position), math_VecToD3D(spawn.direction.value_or(FixVec3{})), spawn.emits});
    if (!instance) return nullptr;
    instance->owner = spawn.owner;
    ptl_SetFreeHook(instance, spawn.free_hook, spawn.hook_argument);
    SetIntensity(instance, spawn.intensity);
    ptl_InstanceSetAgeBias(instance, spawn.age_bias);
    if (spawn.owner) instance->rooms = collide_TestPoint(spawn.position).refs;  // the others are always seen
    return instance;
}

int ptl_SpawnObjectEffects(DCB& object, const GpmModel* model, uint16_t point_mask, int32_t number,
                           std::span<EffectInstance*> kept) {
    if (!ptl_Manager() || !model) return 0;
    const FixMatrix matrix = dcb_CurrentMatrix(object);
    size_t spawned = 0;
    for (size_t i = 0; i < std::min(model->userpoints.size(), kMaskedPoints); ++i) {
        if (!(point_mask >> i & 1)) continue;
        const GpmUserpoint& point = model->userpoints[i];
        EffectInstance* instance = ptl_SpawnEffectAt(math_TransformPoint(matrix, point.position), number, &object,
                                                     mtx_TransformFixed(matrix, point.direction));
        if (spawned < kept.size()) {
            kept[spawned] = instance;
            ptl_SetFreeHook(instance, ptl_ClearKeeper, &kept[spawned]);
        }
        ++spawned;
    }
    return static_cast<int>(spawned);
}

void ptl_SetFreeHook(EffectInstance* instance, EffectHook hook, void* argument) {
    if (!instance || !ptl_Manager()) return;
    instance->free_hook = hook;
    instance->hook_argument = argument;
}

void ptl_MoveInstance(EffectInstance* instance, FixVec3 position, std::optional<FixVec3> direction, int32_t intensity) {
    ptl_InstanceSetPos(instance, position);
    if (direction) ptl_InstanceSetDir(instance, *direction);
    SetIntensity(instance, intensity);
}

// What has left the room that it began in is seen from everywhere.
void ptl_InstanceSetPos(EffectInstance* instance, FixVec3 position) {
    if (instance && instance->rooms[0] != 0) instance->rooms = collide_TestPoint(position).refs;
    ForEachSystem(instance, [&](ParticleSystem& system) { system.MoveTo(math_VecToD3D(position)); });
}

void ptl_InstanceSetDir(EffectInstance* instance, FixVec3 direction) {
    ForEachSystem(instance, [&](ParticleSystem& system) { system.Aim(math_VecToD3D(direction)); });
}

void ptl_InstanceSetAgeBias(EffectInstance* instance, int32_t age_bias) {
    if (age_bias != 0) ForEachSystem(instance, [&](ParticleSystem& system) { system.SetAgeBias(ShareOf(age_bias)); });
}

void ptl_FollowObject(DCB& object) {
    if (!object.effect || !ptl_Manager()) return;
    FixVec3 position = object.loc.pos;
    std::optional<FixVec3> direction;
    if (const GpmUserpoint* point = EffectPointOf(object)) {
        const FixMatrix matrix = dcb_CurrentMatrix(object);
        position = math_TransformPoint(matrix, point->position);
        direction = mtx_TransformFixed(matrix, point->direction);
    }
    if (IsBoat(object)) position.z = std::max(position.z, EnvDef.water_level);
    ptl_MoveInstance(object.effect, position, direction, 0);
}

void ptl_EmitAt(EffectInstance* instance, FixVec3 position) {
    ForEachSystem(instance, [&](ParticleSystem& system) {
        if (!system.IsChild()) system.Emit({math_VecToD3D(position), {0, 1, 0}});
    });
}

void ptl_InstanceStopChecked(EffectInstance* instance) {
    ForEachSystem(instance, [](ParticleSystem& system) {
        if (!system.IsChild()) system.Stop();
    });
}

void ptl_InstanceFree(EffectInstance* instance) {
    if (instance && ptl_Manager()) ptl_Manager()->DestroySystems(*instance);
}

void ptl_DetachFromObject(DCB& object) {
    EffectInstance* instance = std::exchange(object.effect, nullptr);
    if (instance && ptl_Manager() && instance->owner == &object) ptl_InstanceStop(instance);
}

void ptl_StopObjectEffect(const DCB& object, int32_t number) { ForEachOwned(object, number, ptl_InstanceStopChecked); }
void ptl_FreeObjectEffect(const DCB& object, int32_t number) { ForEachOwned(object, number, ptl_InstanceFree); }
