// vehicles/wrecks/falling.cpp
#include "ai/route.h"
#include "characters/ground.h"
#include "code/ammo/ammodef.h"
#include "core/math/geometry.h"
#include "effects/debris.h"
#include "effects/effect_instance.h"
#include "effects/stock_effects.h"
#include "render/models/gpm_model.h"
#include "terrain/query.h"
#include "vehicles/body/body.h"
#include "vehicles/body/emitters.h"
#include "vehicles/body/noises.h"
#include "vehicles/unit_type.h"
#include "vehicles/wrecks/wreck_parts.h"
#include "weapons/hull_traces.h"

namespace {

constexpr int32_t kProbeDepth = 32 * kFixOne;
constexpr int32_t kDeepWater = 10 * kFixOne;
constexpr int32_t kLostBelow = 25 * kFixOne;  // the bottom of deep water
constexpr int32_t kAdriftBelow = 8;
constexpr int32_t kSinkingGravity = 0xA7;
constexpr int32_t kAircraftSinks = -0x800;
constexpr int32_t kCraterDepth = kFixOne / 2;

// `mat` is rebuilt when it is next needed.
void NoteMoved(DCB& wreck) { wreck.flags.Clear(DcbFlag::kStatic); }

void Burn(DCB& object) {
    NoteMoved(object);
    if (VehicleDcb* wreck = AsVehicle(&object)) aiveh_WreckEmitters(*wreck);
}

void aiveh_WreckSettle(DCB& object) {
    if (const int32_t finale = object.def->effects.finale.effect; finale != 0)
        ptl_SpawnEffectAt(object.loc.pos, finale, &object);
    debris_RemoveSoundEmitters(object);
    object.move_fn = wreck_RestRoutine(object);
    object.prev_loc = object.loc;
    if (VehicleDcb* wreck = AsVehicle(&object)) std::ranges::for_each(wreck->fire_fx, aiveh_StopEffect);
}

// On its base, or on its roof. What it lies on becomes its `parent`.
int32_t RestingHeight(DCB& wreck) {
    const int32_t ground = objhull_DropTest(wreck, kUpward, kProbeDepth);
    const GpmModel* model = wreck_Model(wreck);
    if (!model || model->collision.objects.empty()) return ground;
    const GpmBox& body = model->collision.objects[0].box;
    return aiveh_AxesOf(wreck).up.z >= 0 ? ground - body.min.z : ground + body.max.z;
}

void Splash(DCB& wreck, FixVec3 where, NamedSoundName sound) {
    ptl_SpawnEffectAt({where.x, where.y, EnvDef.water_level}, ptl_StockEffect("Effect_MedSplash"));
    aiveh_Play(wreck, SoundSlotNamed("sound_impactwater"), sound);
}

void StrikeGround(DCB& wreck, NamedSoundName sound) {
    if (!wreck.parent) wreck_MarkGround(wreck.loc.pos);
    aiveh_Play(wreck, SoundSlotNamed("sound_land"), sound);
    wreck_Blast(wreck, SpecialAmmo.organic_blast);
}

// Whoever jumps off it takes its speed along.
void LieStill(DCB& wreck) {
    wreck.vel = {};
    wreck.speed = 0;
}

// It falls until the next step would end below the floor, and stays there.
void DropTo(DCB& wreck, int32_t floor) {
    if (wreck.loc.pos.z + wreck.vel.z <= floor) return LieStill(wreck);
    wreck.loc.pos += wreck.vel;
    NoteMoved(wreck);
}

void Tumble(DCB& aircraft) {
    if (ai_Rand16() % 2 == 0) {
        aircraft.loc.yaw += math_Degrees(4);
        return;
    }
    aircraft.loc.roll += aircraft.spin.roll;
    aircraft.loc.pitch += aircraft.spin.pitch;
}

// Two degrees nearer to the slope that it comes to lie on.
int32_t LeanTowards(int32_t slope, int32_t angle) {
    constexpr int32_t kStep = math_Degrees(2);
    const int32_t off = angle - slope;
    return math_Abs(off) < 2 * kStep ? slope : off > 0 ? angle - kStep : angle + kStep;
}

}  // namespace

MoveFn wreck_RestRoutine(const DCB& wreck) {
    return aiveh_UnitType(wreck) == UnitType::kHelicopter ? aiveh_WreckRestHelicopter : aiveh_WreckRest;
}

void aiveh_WreckFall(DCB& wreck) {
    wreck.prev_loc = wreck.loc;
    const bool was_submerged = wreck_IsSubmerged(wreck);
    wreck_Sink(wreck.vel, was_submerged);
    const int32_t floor = RestingHeight(wreck);
    wreck.loc.pos += wreck.vel;
    const bool lands = wreck.loc.pos.z <= floor;
    if (lands) wreck.loc.pos.z = floor;
    Burn(wreck);
    if (!was_submerged && wreck_IsSubmerged(wreck)) Splash(wreck, wreck.loc.pos, "IMP_DEBLRG_WATER");
    if (!lands) return;
    aiveh_WreckSettle(wreck);
    StrikeGround(wreck, "IMP_VCL_DROP");
}

// It drifts to a stop first, and only then goes down.
void aiveh_WreckDrift(DCB& wreck) {
    if (!wreck_Model(wreck)) return;
    const int32_t bottom = polytrn_GetHeightInterp(wreck.loc.pos.x, wreck.loc.pos.y);
    const int32_t depth = EnvDef.water_level - bottom;
    wreck.prev_loc = wreck.loc;
    wreck.loc.pos += wreck.vel;
    for (int32_t* part : {&wreck.vel.x, &wreck.vel.y})
        *part = math_Abs(*part * 97 / 100) < kAdriftBelow ? 0 : *part * 97 / 100;
    const bool sinks = wreck.vel.x == 0 && wreck.vel.y == 0;
    if (sinks) wreck.vel.z -= kSinkingGravity;
    Burn(wreck);
    if (depth >= 0 && !(sinks && wreck.loc.pos.z < bottom - (depth > kDeepWater ? kLostBelow : 0))) return;
    wreck.loc.pos.z = bottom;
    NoteMoved(wreck);
    aiveh_WreckSettle(wreck);
}

void aiveh_HelicopterFall(DCB& wreck) {
    wreck.prev_loc = wreck.loc;
    if (!env_IsUnderWater(wreck.loc.pos.z)) {
        wreck.vel.z -= kWreckGravity;
        Tumble(wreck);
    } else {
        if (wreck.loc.pos.z - wreck.vel.z >= EnvDef.water_level) Splash(wreck, wreck.loc.pos, "EXPLO_HELO_WATER");
        wreck.spin = {};
        wreck.vel = {wreck.vel.x >> 1, wreck.vel.y >> 1, std::clamp(wreck.vel.z - kSinkingGravity, kAircraftSinks, 0)};
    }
    wreck.loc.pos += wreck.vel;
    Burn(wreck);

    const GroundTilt ground = obj_SampleGroundTilt(wreck);
    if (wreck.loc.pos.z >= ground.height) return;
    if (env_IsUnderWater(wreck.loc.pos.z)) return aiveh_WreckSettle(wreck);
    wreck.move_fn = aiveh_CrashSettle;
    wreck.loc.pos.z = ground.height - kCraterDepth;
    wreck.spin.pitch = ground.pitch;
    NoteMoved(wreck);
    ptl_SpawnEffectAt(wreck.loc.pos, ptl_StockEffect("Effect_HeloGroundHit"));
    wreck.parent = ai_SupportAt(wreck.loc.pos, wreck);
    StrikeGround(wreck, "EXPLO_VEHCL_LG");
    wreck_Blast(wreck, SpecialAmmo.moving_item_blast);
}

// `spin.pitch` is the slope of the ground here.
void aiveh_CrashSettle(DCB& wreck) {
    wreck.prev_loc = wreck.loc;
    if (wreck.loc.pitch == wreck.spin.pitch) return aiveh_WreckSettle(wreck);
    wreck.loc.pitch = LeanTowards(wreck.spin.pitch, wreck.loc.pitch);
    Burn(wreck);
}

void aiveh_WreckRest(DCB& object) {
    object.prev_loc = object.loc;
    if (object.def->attrib2.Has(ItemAttrib2::kStaticDeath)) return LieStill(object);
    wreck_Sink(object.vel, wreck_IsSubmerged(object));
    DropTo(object, RestingHeight(object));
    ptl_DetachFromObject(object);
    if (VehicleDcb* wreck = AsVehicle(&object); wreck && dcb_IsVehicle(object)) aiveh_StopEffect(wreck->fire_emitter);
}

void aiveh_WreckRestHelicopter(DCB& wreck) {
    wreck.prev_loc = wreck.loc;
    wreck_Sink(wreck.vel, wreck_IsSubmerged(wreck));
    const GroundTilt ground = obj_SampleGroundTilt(wreck);
    DropTo(wreck, ground.height);
    Placement& lies = wreck.loc;
    if (lies.pitch == ground.pitch && lies.roll == ground.roll) return;
    lies.pitch = LeanTowards(ground.pitch, lies.pitch);
    lies.roll = LeanTowards(ground.roll, lies.roll);
    NoteMoved(wreck);
}
