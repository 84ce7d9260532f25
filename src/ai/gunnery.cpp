// ai/gunnery.cpp
#include "ai/gunnery.h"

#include "ai/targets.h"
#include "code/dcb.h"
#include "code/objects/frames.h"
#include "core/math/geometry.h"
#include "core/math/math_float.h"
#include "effects/object_effects.h"
#include "render/models/control_drivers.h"
#include "render/models/gpm_model.h"
#include "weapons/target_sight.h"

using enum AiWeaponFlag;

namespace {

constexpr int32_t kMuzzleHeight = 2 * kFixOne;  // of a vehicle without mounts

// A turret turns by `step` in a call, until it is within `near` for every tick between two calls.
struct Slew {
    int32_t step, near;
};
constexpr Slew kSlowSlew = {0x2108421, 0x18C6318};
constexpr Slew kFastSlew = {0x4210842, 0x318C631};

// At the enemy, or so far to the left of him.
Sighting Look(const DCB& vehicle, const AiWeaponDef& weapon, const Placement& eye, Sight sight, int32_t beside = 0) {
    using enum SightFlag;
    const AiDef& def = *vehicle.ai->def;
    SightQuery query = {.eye = eye,
                        .asker = &vehicle,
                        .beside = math_AlongYaw(vehicle.loc.yaw + kQuarterTurn, beside),
                        .flags = {kRadar, kHeat, kEyesCone, kAllHostile, kPeople, kVehicles},
                        .heat = {def.view_dist, static_cast<uint32_t>(def.view_fov)},
                        .radar = {def.radar_dist, static_cast<uint32_t>(def.radar_fov)},
                        .eyes = {0, static_cast<uint32_t>(weapon.fov)}};
    query.flags.SetIf(sight == Sight::kAssumed, kNoTrace);
    return los_TraceForAi(query, *vehicle.ai->enemy);
}

// Counted rounds go through the mounts by their number, endless ones by a counter.
const GpmUserpoint* ChooseMount(AiRecord& ai, const AiWeapon& weapon) {
    if (weapon.mounts.count == 0) return nullptr;
    if (weapon.rounds <= 0 && ai.mount_rr == 0) ai.mount_rr = UINT32_MAX;
    return weapon.mounts.points[(weapon.rounds > 0 ? weapon.rounds : ai.mount_rr--) % weapon.mounts.count];
}

// A turret aims from where it turns, which its own turning does not move.
FixVec3 AimingPoint(const DCB& vehicle, const GpmUserpoint& mount, bool turret) {
    const GpmRModel* level = vehicle.graphic ? vehicle.graphic->levels[0].get() : nullptr;
    if (!turret || !level || static_cast<size_t>(mount.sub_object) >= level->sub_objects.size()) return mount.position;
    return math_VecFromD3D(level->sub_objects[mount.sub_object].pivot);
}

bool IsInCone(const AiWeaponDef& weapon, const Sighting& sighting) {
    const auto limit = static_cast<int32_t>(static_cast<uint32_t>(weapon.fov) >> 25 | 1);
    return ai_CoarseAngle(sighting.bearing) <= limit && ai_CoarseAngle(sighting.elevation) <= limit;
}

// True when it is there.
bool TurnTurret(AiRecord& ai, const AiWeaponDef& weapon) {
    const Slew& slew = weapon.flags.Has(kSlow) ? kSlowSlew : kFastSlew;
    const int32_t way = ai.turret_place2.yaw - ai.turret_place.yaw;
    if (weapon.flags.HasAny({kSlow, kFast}) && math_Abs(way) >= int64_t{ai.think_interval} * slew.near) {
        ai.turret_place.yaw += way > 0 ? slew.step : -slew.step;
        return false;
    }
    ai.turret_place = ai.turret_place2;
    return true;
}

// The angles are from the weapon's facing. Models turn their turrets clockwise, and from the hull's nose.
Placement TurretPose(const AiWeaponDef& weapon, FixVec3 muzzle, int32_t bearing, int32_t elevation) {
    return {muzzle, ~bearing - weapon.facing, elevation};
}

Placement FromTurnedTurret(DCB& vehicle, const GpmUserpoint* mount, Placement muzzle) {
    const AiRecord& ai = *vehicle.ai;
    const int yaw_register =
        ai.def->type == AiType::kHelo ? ControlDriver("HELO_GUNYAW") : ControlDriver("VEHICLE_GUNYAW");
    ControlRegisters[yaw_register].value = ai.turret_place.yaw >> 16;
    ControlRegisters[yaw_register + 1].value = ai.turret_place.pitch >> 16;
    if (mount && vehicle.graphic) {
        muzzle.pos = c4fx_NodeTransform(*vehicle.graphic, *mount, dcb_BuildMatrix(vehicle), vehicle).position;
    }
    return muzzle;
}

}  // namespace

std::optional<Placement> ai_AimWeapon(DCB& vehicle, const AiWeaponDef& def, const AiWeapon& weapon,
                                      const Placement& from, Sight sight, int32_t beside) {
    AiRecord& ai = *vehicle.ai;
    const bool locked = def.flags.HasAny({kPitchLocked, kPitchLockedMinus45});
    const bool turret = def.flags.Has(kTurret);
    if (!locked && !ai.enemy) return std::nullopt;

    const GpmUserpoint* mount = ChooseMount(ai, weapon);
    Placement muzzle = from;
    muzzle.yaw += def.facing;
    muzzle.pos = mount ? math_TransformPoint(dcb_BuildMatrix(vehicle), AimingPoint(vehicle, *mount, turret))
                       : from.pos + FixVec3{0, 0, kMuzzleHeight};
    if (locked) {
        const int32_t pitch = def.flags.Has(kPitchLockedMinus45) ? math_Degrees(-45) : ai.weapon_pitch;
        muzzle.pitch += pitch;
        if (!turret) return muzzle;
        ai.turret_place = ai.turret_place2 = TurretPose(def, muzzle.pos, 0, pitch);
        return FromTurnedTurret(vehicle, mount, muzzle);
    }

    const Sighting enemy = Look(vehicle, def, muzzle, sight, beside);
    if (!enemy.seen || !IsInCone(def, enemy)) return std::nullopt;
    muzzle = math_MatToAngles(math_MatRotateAngles(math_MatFromPlacement(muzzle), enemy.bearing, enemy.elevation, 0));
    if (!turret) return muzzle;
    ai.turret_place2 = TurretPose(def, muzzle.pos, enemy.bearing, enemy.elevation);
    if (!TurnTurret(ai, def)) return std::nullopt;
    return FromTurnedTurret(vehicle, mount, muzzle);
}

bool ai_TargetInSight(DCB& vehicle) {
    if (!vehicle.ai || !vehicle.ai->enemy) return false;
    const AiRecord& ai = *vehicle.ai;
    const auto sees_along = [&](const AiWeaponDef& def, const AiWeapon& weapon) {
        Placement eye = vehicle.loc;
        eye.yaw += def.flags.Has(kTurret) ? -ai.turret_place.yaw : def.facing;
        return weapon.rounds != 0 && Look(vehicle, def, eye, Sight::kTraced).seen;
    };
    return sees_along(ai.def->primary, ai.primary) || sees_along(ai.def->secondary, ai.secondary);
}
