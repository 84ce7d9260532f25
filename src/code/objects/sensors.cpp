// code/objects/sensors.cpp
#include "code/objects/sensors.h"

#include "code/ammo/ammodef.h"
#include "code/dcb_pool.h"
#include "code/weapons/weapondef.h"
#include "core/math/geometry.h"
#include "netgame/net_game.h"
#include "session/game_record.h"
#include "weapons/hull_traces.h"
#include "weapons/target_sight.h"

namespace {

constexpr int32_t kSensorHeight = 19660;  // 0.3 m
constexpr int32_t kCreepingSpeed = 3275;  // what is no faster does not set a mine off

struct Cone {
    const DCB& sensor;
    int32_t range, half_angle;

    bool Sees(const DCB& candidate, int32_t height) const {
        if (!candidate.def || !candidate.graphic || candidate.flags.Has(DcbFlag::kHidden)) return false;
        // Where everybody fights for himself, whoever has placed it is still its friend.
        const DCB* owner = sensor.holder;
        const bool is_friend =
            candidate.team == sensor.team || (owner && (&candidate == owner || candidate.holder == owner));
        if (is_friend && !GameRecord.attributes.Has(GameAttribute::kTeamTriggersClaymores)) return false;
        const FixVec3 towards = candidate.loc.pos - sensor.loc.pos;
        if (math_Length(towards) > range || math_AngleBetween(math_Bearing(towards), sensor.loc.yaw) > half_angle)
            return false;
        const FixVec3 eye = sensor.loc.pos + FixVec3{0, 0, kSensorHeight};
        return objhull_LineOfSight(&sensor, eye, &candidate, candidate.loc.pos + FixVec3{0, 0, height});
    }
};

// 0 for none.
int AmmoOf(const DCB& object) {
    if (object.ammo_type != 0) return object.ammo_type;
    if (object.cur_slot && object.cur_slot->weapon) return std::max(object.cur_slot->weapon->round_type, 0);
    return object.flags.Has(DcbFlag::kPlayer) ? 0 : object.weapon_index;
}

}  // namespace

bool dcb_SensorConeHasEnemy(const DCB& object, int32_t range, int32_t half_angle) {
    const Cone cone = {object, range, half_angle};
    for (const PersonDcb& soldier : dcb_People()) {
        if (!soldier.flags.Has(DcbFlag::kDead) && cone.Sees(soldier, 0)) return true;
    }
    return false;
}

bool dcb_SensorConeHasVehicle(const DCB& object, int32_t range, int32_t half_angle) {
    const Cone cone = {object, range, half_angle};
    for (const VehicleDcb& vehicle : dcb_Vehicles()) {
        if (!dcb_IsVehicle(vehicle) || vehicle.flags.Has(DcbFlag::kDead) || &vehicle == object.parent) continue;
        if (math_Abs(vehicle.speed) > kCreepingSpeed && cone.Sees(vehicle, kFixOne)) return true;
    }
    return false;
}

DCB* objwpn_DetectTargetInRange(DCB& object) {
    const int ammo_index = AmmoOf(object);
    const AMMODEF& ammo = ammo_GetDef(ammo_index);
    if (ammo_index == 0 || ammo.heat_det_range == 0) return nullptr;

    const DCB& fighter = object.holder ? *object.holder : object;
    using enum SightFlag;
    const SightQuery query = {.eye = object.loc,
                              .asker = &object,
                              .flags = {kHeat, kPeople, kVehicles, kFlares, kSpareHolder},
                              .mode = NetGame.networked ? SightMode::kHottest : SightMode::kSmallestAngle,
                              .heat = {ammo.heat_det_range << 16, static_cast<uint32_t>(ammo.boresight_angle)},
                              .team = NetGame.HasSides() ? fighter.team : kNoTeam};
    return los_GatherTargets(query).best;
}
