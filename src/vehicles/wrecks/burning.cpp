// vehicles/wrecks/burning.cpp
#include <algorithm>

#include "audio/named_sounds.h"
#include "audio/positional.h"
#include "code/ammo/ammodef.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "core/math/math.h"
#include "core/random.h"
#include "effects/effect_instance.h"
#include "effects/stock_effects.h"
#include "render/models/gpm_model.h"
#include "terrain/sky/env_def.h"
#include "vehicles/body/emitters.h"
#include "vehicles/wrecks/wreck_parts.h"
#include "weapons/impacts.h"

namespace {

constexpr int16_t kWreckAttackerId = 1;
constexpr int32_t kSecondaryBlastChance = 16;  // of 65,536, in every tick at every fire

using EffectSlots = std::array<EffectInstance*, 4>;

// The nth of the effect's points; nothing when it has fewer.
std::optional<FixVec3> aiveh_MaskedPoint(DCB& wreck, const ItemEffect& effect, int n) {
    const GpmModel& model = *wreck_Model(wreck);
    for (size_t i = 0; i < std::min<size_t>(model.userpoints.size(), 16); ++i) {
        if ((effect.points >> i & 1) && n-- == 0)
            return math_TransformPoint(dcb_CurrentMatrix(wreck), model.userpoints[i].position);
    }
    return std::nullopt;
}

// Where an effect plays that has no point: a floating hull has its middle under water.
FixVec3 MiddleOf(const DCB& wreck, bool under_water) {
    const FixVec3 middle = wreck.loc.pos;
    return {middle.x, middle.y, under_water ? middle.z : env_AboveWater(middle.z)};
}

bool IsWet(FixVec3 point) { return env_IsUnderWater(point.z); }

void Start(DCB& wreck, EffectInstance*& slot, const ItemEffect& effect, FixVec3 where) {
    slot = ptl_SpawnEffectAt(where, effect.effect, &wreck);
    ptl_SetFreeHook(slot, ptl_ClearKeeper, &slot);
}

int StartAtPoints(DCB& wreck, EffectSlots& slots, const ItemEffect& effect) {
    return effect.effect != 0 ? ptl_SpawnObjectEffects(wreck, wreck_Model(wreck), effect.points, effect.effect, slots)
                              : 0;
}

// Each ends where its point crosses the water's surface.
void Follow(DCB& wreck, EffectSlots& slots, const ItemEffect& effect, bool under_water) {
    for (int i = 0; i < std::ssize(slots); ++i) {
        if (!slots[i]) continue;
        const FixVec3 point = aiveh_MaskedPoint(wreck, effect, i).value_or(MiddleOf(wreck, under_water));
        IsWet(point) == under_water ? ptl_InstanceSetPos(slots[i], point) : aiveh_StopEffect(slots[i]);
    }
}

void FollowBlastAndSmoke(VehicleDcb& wreck) {
    const ItemEffects& effects = wreck.def->effects;
    Follow(wreck, wreck.death_fx, wreck.death_fx_wet ? effects.water_death : effects.death, wreck.death_fx_wet);
    Follow(wreck, wreck.other_fx, effects.other, false);
}

void FeedFire(DCB& wreck, EffectInstance*& slot, FixVec3 point) {
    if (IsWet(point)) {
        // From under the surface, the sea would cover the steam.
        const FixVec3 surface = {point.x, point.y, EnvDef.water_level};
        if (slot) ptl_SpawnEffectAt(surface, ptl_StockEffect("Effect_Boat01Steam"));
        return aiveh_StopEffect(slot);
    }
    if (math_Rand16A() < kSecondaryBlastChance) {
        ptl_SpawnEffectAt(point, ptl_StockEffect("Effect_BoatExpSec"));
        sfx_Play3DFar(wreck.loc.pos, sfx_NamedSound("EXPLO_SHIP_SM"), &wreck);
    }
    slot ? ptl_InstanceSetPos(slot, point) : Start(wreck, slot, wreck.def->effects.fire, point);
}

void StopWreckEffects(VehicleDcb& wreck) {
    aiveh_StopEffect(wreck.fire_emitter);
    for (EffectSlots* slots : {&wreck.death_fx, &wreck.fire_fx, &wreck.other_fx})
        std::ranges::for_each(*slots, aiveh_StopEffect);
}

}  // namespace

void wreck_Blast(DCB& wreck, int ammo_index) {
    const float radius = wreck.def->kz != 0 ? wreck.def->kz : static_cast<float>(wreck.bound_radius >> 16);
    rounds_AddImpact(wreck.loc.pos, ammo_GetDef(ammo_index), &wreck, kWreckAttackerId, radius);
}

void wreck_BlastAtPoints(DCB& wreck) {
    rounds_AddImpactAtNode(wreck, ammo_GetDef(SpecialAmmo.organic_blast), wreck_Model(wreck), "KZ", kWreckAttackerId);
}

void aiveh_DeathEffects(VehicleDcb& wreck, Wrecking how) {
    StopWreckEffects(wreck);
    if (how == Wrecking::kQuiet) return;
    sfx_Play3DFar(wreck.loc.pos, wreck.def->sounds.death.set, &wreck);
    if (!wreck_Model(wreck)) return;

    ptl_DetachFromObject(wreck);
    if (wreck.ai) aiveh_ReleaseEmitters(wreck);
    const ItemEffects& effects = wreck.def->effects;
    wreck.death_fx_wet = wreck_IsSubmerged(wreck) && effects.water_death.effect != 0;
    const ItemEffect& death = wreck.death_fx_wet ? effects.water_death : effects.death;
    if (StartAtPoints(wreck, wreck.death_fx, death) == 0 && death.effect != 0)
        Start(wreck, wreck.death_fx[0], death, MiddleOf(wreck, wreck.death_fx_wet));
    wreck_BlastAtPoints(wreck);
    StartAtPoints(wreck, wreck.fire_fx, effects.fire);
    StartAtPoints(wreck, wreck.other_fx, effects.other);
}

void aiveh_BurnOn(VehicleDcb& wreck) {
    if (!wreck_Model(wreck)) return;
    if (wreck.ai) aiveh_ReleaseEmitters(wreck);
    StartAtPoints(wreck, wreck.fire_fx, wreck.def->effects.fire);
    StartAtPoints(wreck, wreck.other_fx, wreck.def->effects.other);
}

void aiveh_CarryFire(DCB& object) {
    VehicleDcb* wreck = AsVehicle(&object);
    if (!wreck || !wreck_Model(object)) return;
    FollowBlastAndSmoke(*wreck);
    Follow(object, wreck->fire_fx, object.def->effects.fire, false);
}

void aiveh_WreckEmitters(VehicleDcb& wreck) {
    if (!wreck_Model(wreck)) return;
    const ItemEffects& effects = wreck.def->effects;
    FollowBlastAndSmoke(wreck);
    for (int i = 0; i < std::ssize(wreck.fire_fx) && effects.fire.effect != 0; ++i) {
        if (const std::optional<FixVec3> point = aiveh_MaskedPoint(wreck, effects.fire, i))
            FeedFire(wreck, wreck.fire_fx[i], *point);
    }
}

void aiveh_StopEffects(DCB& object) {
    VehicleDcb* vehicle = AsVehicle(&object);
    if (!vehicle) return;
    aiveh_ReleaseEmitters(object);
    StopWreckEffects(*vehicle);
}
