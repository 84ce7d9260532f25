// vehicles/wrecks/break_up.cpp
#include "ai/ai_record.h"
#include "audio/named_sounds.h"
#include "audio/positional.h"
#include "code/ammo/ammodef.h"
#include "code/dcb_pool.h"
#include "code/objects/frames.h"
#include "code/weapons/gun_groups.h"
#include "core/math/math.h"
#include "core/random.h"
#include "core/text/strings.h"
#include "effects/debris.h"
#include "effects/effect_instance.h"
#include "effects/scars.h"
#include "effects/stock_effects.h"
#include "effects/wash.h"
#include "render/lights/lights.h"
#include "render/models/gpm_model.h"
#include "vehicles/body/emitters.h"
#include "vehicles/unit_type.h"
#include "vehicles/wrecks/wreck_parts.h"

using enum DcbFlag;
using enum UnitType;

namespace {

constexpr Argb kFlashColor = 0xFFC080;
constexpr int32_t kFlashTicks = 31;
constexpr int32_t kLeastJump = 0x1000;
constexpr int32_t kDecorationDrop = 0x3F36;

void Flash(const DCB& object, const GpmModel& model) {
    light_SetFlags({}, light_Create(2 * model.radius, object.loc.pos, kFlashTicks, kFlashColor, LightMode::kFading),
                   LightFlag::kNoCorona);
}

// Without a move routine it comes to rest where it is, as does what is under water or has lain there for long.
void aiveh_BreakUp(VehicleDcb& object, MoveFn move, Wrecking how) {
    object.prev_loc = object.loc;
    if (object.gun_group != 0) objwpn_ResetGroupGuns(object);
    GpmModel* model = wreck_Model(object);
    if (!model || object.flags.Has(kHusk)) return;

    object.move_fn = wreck_RestRoutine(object);
    if (how == Wrecking::kQuiet || wreck_IsSubmerged(object)) return;
    const bool decoration = object.def->type == ItemType::kDecoration;
    if (!decoration) Flash(object, *model);
    object.hidden_parts = wreck_ThrowPieces(object, *model);
    if (move) object.move_fn = move;
    object.bounces = 1;
    object.vel.z += decoration ? -kDecorationDrop : (math_Rand16B() >> 4) + kLeastJump;
}

void aiveh_WreckStartVessel(VehicleDcb& vessel, MoveFn move, Wrecking how) {
    if (!wreck_Model(vessel)) return;
    aiveh_BreakUp(vessel, move, how);
    if (how == Wrecking::kQuiet) return;
    vessel.vel.z = std::min(vessel.vel.z, 0);
    vessel.move_fn = move;
    sfx_Play3DFar(vessel.loc.pos, sfx_NamedSound("EXPLO_SHIP_TINY"), &vessel);
}

// A bridge's piers throw up the water.
void aiveh_WreckStartShock(VehicleDcb& bridge, MoveFn move, Wrecking how) {
    aiveh_BreakUp(bridge, move, how);
    if (!wreck_Model(bridge) || how == Wrecking::kQuiet) return;
    wreck_BlastAtPoints(bridge);
    const FixMatrix frame = dcb_CurrentMatrix(bridge);
    for (const GpmUserpoint& point : wreck_Model(bridge)->userpoints) {
        if (!str_EqualNoCase(point.name, "DEAD")) continue;
        const FixVec3 pier = math_TransformPoint(frame, point.position);
        ptl_SpawnEffect({.name = "Effect_ShockWaterBrdg",
                         .position = {pier.x, pier.y, EnvDef.water_level},
                         .direction = mtx_TransformFixed(frame, point.direction)});
    }
}

struct WreckRow {
    UnitType type;
    MoveFn move;
    void (*start)(VehicleDcb&, MoveFn, Wrecking);
};

constexpr WreckRow kWrecks[] = {
    {kBoat, aiveh_WreckDrift, aiveh_WreckStartVessel},
    {kSmallVessel, aiveh_WreckDrift, aiveh_WreckStartVessel},
    {kMediumVessel, aiveh_WreckDrift, aiveh_WreckStartVessel},
    {kLargeVessel, aiveh_WreckDrift, aiveh_WreckStartVessel},
    {kCar, aiveh_WreckFall, aiveh_BreakUp},
    {kArmour, aiveh_WreckFall, aiveh_BreakUp},
    {kLightVehicle, aiveh_WreckFall, aiveh_BreakUp},
    {kEmplacement, aiveh_WreckFall, aiveh_BreakUp},
    {kBridge, nullptr, aiveh_WreckStartShock},
    {kHelicopter, aiveh_HelicopterFall, aiveh_BreakUp},
};

void aiveh_WreckDispatch(VehicleDcb& object, Wrecking how) {
    const auto row = std::ranges::find(kWrecks, aiveh_UnitType(object), &WreckRow::type);
    if (row != std::end(kWrecks)) return row->start(object, row->move, how);
    aiveh_BreakUp(object, nullptr, how);
    object.flags.Clear(kStatic);
}

void ShowImpact(DCB& aircraft) {
    const FixVec3 at = aircraft.loc.pos;
    if (env_IsUnderWater(at.z)) {
        // From under the surface, the sea would cover the splash.
        ptl_SpawnEffectAt({at.x, at.y, EnvDef.water_level}, ptl_StockEffect("Effect_MedSplash"));
        sfx_Play3DFar(at, sfx_NamedSound("EXPLO_HELO_WATER"), &aircraft);
    } else {
        ptl_SpawnEffectAt(at, ptl_StockEffect("Effect_HeloGroundHit"));
        sfx_Play3DFar(at, sfx_NamedSound("EXPLO_HELO_LAND"), &aircraft);
    }
}

}  // namespace

void aiveh_Wreck(DCB& object, Wrecking how) {
    if (VehicleDcb* wreck = object.def ? AsVehicle(&object) : nullptr) {
        scar_RemoveObject(object);
        aiveh_WreckDispatch(*wreck, how);
        aiveh_DeathEffects(*wreck, how);
    }
    object.flags.Set({kDead, kHusk});
}

void aiveh_DestroyHelicopter(DCB& object, bool falling, Wrecking how) {
    VehicleDcb* aircraft = AsVehicle(&object);
    if (!aircraft) return aiveh_Wreck(object, how);
    if (how == Wrecking::kSeen) wreck_Blast(object, SpecialAmmo.moving_item_blast);
    scar_RemoveObject(object);
    aiveh_BreakUp(*aircraft, nullptr, how);
    aiveh_DeathEffects(*aircraft, how);
    if (falling && how == Wrecking::kSeen) object.move_fn = aiveh_HelicopterFall;
    if (!falling && how == Wrecking::kSeen) ShowImpact(object);

    object.flags.Set({kDead, kHusk});
    object.spin.roll = debris_Random(0.45f, 0.65f);
    object.spin.pitch = -debris_Random(0.15f, 0.35f);
    aircraft->rotor_speed = 0;
    if (!object.ai || object.ai->cursor.wash_zone == kNoWash) return;
    wash_Free(object.ai->cursor.wash_zone, dcb_GetHandle(&object));
    object.ai->cursor.wash_zone = kNoWash;
}
