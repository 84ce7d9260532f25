// vehicles/body/emitters.cpp
#include "vehicles/body/emitters.h"

#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "code/objects/reactions.h"
#include "core/math/geometry.h"
#include "effects/effect_instance.h"
#include "render/models/gpm_model.h"
#include "render/view.h"
#include "session/session.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "vehicles/unit_type.h"
#include "vehicles/wreck.h"

namespace {

constexpr int32_t kNearCamera = 300 * kFixOne, kInSight = 2 * kNearCamera;
constexpr SurfaceKind kAlternateGround{3};

bool IsWithin(int32_t reach, const DCB& vehicle) {
    return math_FlatLength(vehicle.loc.pos - SceneCamera.position) <= reach;
}

bool IsWorthShowing(const DCB& vehicle) { return IsWithin(gameTick % 4 == 0 ? kInSight : kNearCamera, vehicle); }

bool HasEmitters(const VehicleDcb& vehicle, const ItemEffect& effect) {
    return !vehicle.no_fx && vehicle.graphic && effect.effect != 0 && effect.points != 0;
}

// Calls visit(its slot, where it is) for each point of the effect.
void ForEachPoint(VehicleDcb& vehicle, const ItemEffect& effect, auto visit) {
    const FixMatrix frame = dcb_BuildMatrix(vehicle);
    for (size_t i = 0; i < std::min(vehicle.graphic->userpoints.size(), vehicle.fx_emitters.size()); ++i) {
        if ((effect.points >> i & 1) == 0) continue;
        const GpmUserpoint& point = vehicle.graphic->userpoints[i];
        EffectSpawn spawn = {.number = effect.effect,
                             .owner = &vehicle,
                             .position = math_TransformPoint(frame, point.position),
                             .direction = mtx_TransformFixed(frame, point.direction)};
        visit(vehicle.fx_emitters[i], spawn);
    }
}

}  // namespace

void aiveh_UpdateEmitters(VehicleDcb& vehicle, EmitterKind kind, int32_t strength) {
    const ItemEffect& effect = vehicle.def->effects.fxw[static_cast<int>(kind)];
    if (!IsWithin(kInSight, vehicle) || vehicle.flags.Has(DcbFlag::kHidden)) strength = 0;
    if (!HasEmitters(vehicle, effect) || (strength != 0 && !IsWorthShowing(vehicle))) return;

    const auto intensity =
        static_cast<int32_t>(std::min<int64_t>(int64_t{math_Abs(strength)} * kFullIntensity >> 15, kFullIntensity));
    ForEachPoint(vehicle, effect, [&](EffectInstance*& slot, EffectSpawn& spawn) {
        if (strength == 0) return aiveh_StopEffect(slot);
        if (vehicle.flags.Has(DcbFlag::kInWater)) spawn.position.z = EnvDef.water_level;
        if (slot) {
            ptl_MoveInstance(slot, spawn.position, spawn.direction, intensity);
            return ptl_InstanceSetAgeBias(slot, intensity);
        }
        slot = ptl_SpawnEffect(spawn);
        ptl_SetFreeHook(slot, ptl_ClearKeeper, &slot);
    });
}

void aiveh_FeedEmitters(VehicleDcb& vehicle, int32_t throttle, int32_t speed) {
    const bool afloat = vehicle.flags.Has(DcbFlag::kInWater);
    if (gameTick % (afloat ? 2 : 4) != 0) return;
    aiveh_UpdateEmitters(vehicle, afloat ? EmitterKind::kWash : EmitterKind::kExhaust, throttle);
    aiveh_UpdateEmitters(vehicle, afloat ? EmitterKind::kWake : EmitterKind::kDust, speed);
}

void aiveh_StopEmitters(VehicleDcb& vehicle) { std::ranges::for_each(vehicle.fx_emitters, aiveh_StopEffect); }

void aiveh_SpawnTerrainEffects(VehicleDcb& vehicle) {
    const ItemEffect& effect = vehicle.def->effects.fxs;
    if (!HasEmitters(vehicle, effect) || !IsWorthShowing(vehicle) || vehicle.flags.Has(DcbFlag::kHidden)) return;
    const bool alternate =
        effect.alternate != 0 && polytrn_GetTileAttr(vehicle.loc.pos.x, vehicle.loc.pos.y) == kAlternateGround;
    ForEachPoint(vehicle, effect, [&](EffectInstance*&, EffectSpawn& spawn) {
        if (alternate) spawn.number = effect.alternate;
        ptl_SpawnEffect(spawn);
    });
}

void aiveh_KeepEffect(DCB& owner, EffectInstance*& slot, std::string_view name, FixVec3 position) {
    if (slot) return;
    slot = ptl_SpawnEffect(
        {.name = name, .owner = &owner, .position = position, .free_hook = ptl_ClearKeeper, .hook_argument = &slot});
}

void aiveh_StopEffect(EffectInstance*& slot) {
    ptl_InstanceStop(slot);
    slot = nullptr;
}

std::string_view aiveh_VesselFire(const DCB& vessel) {
    const UnitType type = aiveh_UnitType(vessel);
    return type == UnitType::kLargeVessel ? kLargeFire : type == UnitType::kMediumVessel ? kMediumFire : kSmallFire;
}

void aiveh_ReleaseEmitters(DCB& object) {
    VehicleDcb* vehicle = AsVehicle(&object);
    if (!vehicle || vehicle->no_fx || !vehicle->def) return;
    aiveh_StopEmitters(*vehicle);
    dcb_StopEffectEmitters(object);
    const ItemEffect& puffs = vehicle->def->effects.fxs;
    for (const int32_t effect : {puffs.effect, puffs.alternate}) {
        if (effect != 0) ptl_StopObjectEffect(object, effect);
    }
    vehicle->no_fx = 1;
}
