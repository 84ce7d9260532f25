// vehicles/drive/upkeep.cpp
#include "ai/states.h"
#include "characters/model_points.h"
#include "characters/world_update.h"
#include "code/objects/frames.h"
#include "effects/effect_instance.h"
#include "session/session.h"
#include "terrain/sky/env_def.h"
#include "vehicles/body/emitters.h"
#include "vehicles/body/noises.h"
#include "vehicles/damage.h"
#include "vehicles/draw/rope.h"
#include "vehicles/drive/drive.h"
#include "weapons/hull_traces.h"

using enum AiState;

namespace {

constexpr uint32_t kSupportPeriod = 8, kDrainPeriod = 64, kWarningPeriod = 32;
constexpr int32_t kSupportDepth = 32 * kFixOne;
constexpr int32_t kSnapDistance = 6 * kFixOne;

void FindSupport(Drive& drive) {
    const bool due =
        drive.chassis == Chassis::kBoat ? drive_IsDue(drive.vehicle, kSupportPeriod) : WorldTicks % kSupportPeriod == 0;
    if (due) objhull_DropTest(drive.vehicle, kUpward, kSupportDepth);
}

// Empty for one that only smokes.
std::string_view FireOf(const Drive& drive) {
    switch (drive.chassis) {
        case Chassis::kBoat: return aiveh_VesselFire(drive.vehicle);
        case Chassis::kBike: return kSmallFire;
        case Chassis::kTank: return drive.vehicle.hit_points < drive.vehicle.def->critical_hp >> 3 ? kLargeFire : "";
        default: return kMediumFire;
    }
}

void ShowDamage(Drive& drive) {
    VehicleDcb& vehicle = drive.vehicle;
    FixVec3 where = vehicle.loc.pos;
    if (drive.chassis == Chassis::kBoat) where.z = std::max(where.z, EnvDef.water_level);
    const bool critical = drive_IsCritical(vehicle);
    if (critical && !FireOf(drive).empty()) {
        aiveh_KeepEffect(vehicle, vehicle.fire_emitter, FireOf(drive), where);
    } else if (critical || (vehicle.hit_points >= 1 && vehicle.hit_points < vehicle.def->hit_points >> 2)) {
        aiveh_KeepEffect(vehicle, vehicle.effect, kSmokeEffect, where);
    }
    drive_CarryFire(vehicle, where);
}

// The host's yaw and height say nothing about a body that tumbles here in its own way.
Smoothing SmoothingOf(const Drive& drive) {
    const VehicleDcb& vehicle = drive.vehicle;
    const bool steady = !drive.IsAskew();
    // In reverse it counts as slow at any speed, on purpose.
    const int32_t snap_beyond = drive_SnapDistance(vehicle, drive.ai.net_speed < kSlowReport, kSnapDistance);
    Smoothing smoothing = {snap_beyond, true, true, kFixOne / 8, 30, true, true};
    if (drive.chassis == Chassis::kSimple || drive.chassis == Chassis::kBoat) return smoothing;

    smoothing.follows_z = steady && drive.IsAirborne();
    smoothing.snaps_yaw = steady && (drive.chassis != Chassis::kBike || (!vehicle.wheelie && drive.axes.up.z >= 0));
    (drive.chassis == Chassis::kWheeled ? smoothing.snaps_z : smoothing.follows_yaw) = smoothing.snaps_yaw;
    if (drive.chassis == Chassis::kTank && (!steady || vehicle.tumble_rest)) smoothing.snap_beyond = 2 * kSnapDistance;
    return smoothing;
}

}  // namespace

bool drive_IsDue(const DCB& vehicle, uint32_t period) {
    return (gameTick + 36 * static_cast<uint32_t>(vehicle.ssn)) % period == 0;
}

Drive drive_Begin(VehicleDcb& vehicle, Chassis chassis) {
    const VehiclePhysics& physics = vehicle.def->physics;
    Drive drive = {vehicle,
                   *vehicle.ai,
                   physics,
                   chassis,
                   chassis == Chassis::kBoat ? physics.water_speed : physics.player_speed,
                   aiveh_AxesOf(vehicle)};
    drive_WatchHealth(vehicle, kGroundPretty, kGroundDying, kGroundDead);
    FindSupport(drive);
    drive_DrainCritical(vehicle, kWarningPeriod);
    if (chassis != Chassis::kSimple) ShowDamage(drive);
    if (vehicle.parent) dcb_CarryAlong(*vehicle.parent, vehicle);
    drive_MoveAttachments(vehicle);
    if (NetGame.is_host) return drive;

    if (!vehicle.flags.Has(DcbFlag::kDead)) ai_ForceState(drive.ai, kGroundPretty);
    drive_FollowHost(vehicle, SmoothingOf(drive));
    return drive;
}

void drive_WatchHealth(VehicleDcb& vehicle, AiState parked, AiState dying, AiState dead) {
    AiRecord& ai = *vehicle.ai;
    if (ai.state == kNone) ai_ForceState(ai, parked);
    if (!vehicle.flags.Has(DcbFlag::kDead) && vehicle.hit_points < 1 && ai.state != dying && ai.state != dead)
        ai.next_state = dying;
}

// Its killer stays whoever has brought it so low. He scores nothing when it burns out, on purpose.
void drive_DrainCritical(VehicleDcb& vehicle, uint32_t warning_period) {
    if (!drive_IsCritical(vehicle)) return;
    if (drive_IsDue(vehicle, warning_period)) aiveh_Play(vehicle, SoundSlotNamed("warning"));
    if (NetGame.is_host && drive_IsDue(vehicle, kDrainPeriod))
        vehicle.hit_points = static_cast<int16_t>(std::max(vehicle.hit_points - vehicle.def->critical_drain, 0));
}

void drive_CarryFire(VehicleDcb& vehicle, FixVec3 position) {
    if (vehicle.fire_emitter) ptl_MoveInstance(vehicle.fire_emitter, position, aiveh_AxesOf(vehicle).up, 0);
}

void drive_MoveAttachments(VehicleDcb& vehicle) {
    AiRecord& ai = *vehicle.ai;
    for (AiAttachment& part : ai.attachments) {
        if (part.direction == 0) continue;
        const int64_t moved = part.position + int64_t{part.direction == 1 ? 1 : -1} * part.rate;
        part.position = static_cast<int32_t>(std::clamp<int64_t>(moved, 0, kFixOne));
        if (part.position == (part.direction == 1 ? kFixOne : 0)) part.direction = 0;
    }
    if (!vehicle.def->attrib.Has(ItemAttrib::kFastRope)) return;
    if (const std::optional<Placement> hook = model_FindNode(vehicle, "attach")) {
        ai.rope_level = hook->pos.z;
        const int32_t length = kRopeSegments * aiveh_RopeSegmentLength(ai);
        ai.rope_end = std::max(hook->pos.z - length, vehicle.ground_z - ai.ground_offset);
    }
}
