// vehicles/drive/motion.cpp
#include "netgame/net_game.h"
#include "session/session.h"
#include "vehicles/body/emitters.h"
#include "vehicles/damage.h"
#include "vehicles/drive/drive.h"

namespace {

// Speeds.
constexpr int32_t kStandstill = 48;
constexpr int32_t kSlideStandstill = 257;
constexpr int32_t kCrashesBelow = 0x1000;
constexpr int32_t kWheelsGripAt = 61440;

constexpr int32_t kWheelTurnPerSpeed = 8192;
constexpr int32_t kSlideWheelSpin = 397934592;
constexpr int32_t kSlideAligned = 0xEEEE;  // the cosine between the slide and the nose
constexpr int32_t kFastestSpin = math_Degrees(15);
constexpr int32_t kOnItsRoof = math_Degrees(100);
constexpr int32_t kDrowningDamage = 2;

bool IsSlideOld(const Drive& drive) {
    return static_cast<int32_t>(gameTick) - drive.vehicle.slide_stamp > drive.physics.tire_slip * 5;
}

void EndSlide(VehicleDcb& vehicle) {
    vehicle.slide_dir = {};
    vehicle.slide_stamp = 0;
}

// The tyres bite again: a slide backwards is braked, one forwards is bent towards the nose. False at its end.
bool RegainGrip(Drive& drive) {
    VehicleDcb& vehicle = drive.vehicle;
    if (math_Dot(vehicle.slide_dir, drive.axes.forward) < 0) {
        if (math_Abs(vehicle.speed) < kSlideStandstill) return false;
        const int32_t braking = drive.physics.acceleration;
        vehicle.speed += vehicle.speed >= braking ? -braking : vehicle.speed < 0 ? braking : 0;
        return true;
    }
    if (vehicle.speed <= 0 || math_Dot(aiveh_Flat(vehicle.slide_dir), aiveh_Flat(drive.axes.forward)) >= kSlideAligned)
        return false;
    drive_BendSlide(drive, kOneDegree);
    return true;
}

bool SlidesOn(Drive& drive) {
    VehicleDcb& vehicle = drive.vehicle;
    if (!drive.IsSliding()) return false;
    if (vehicle.hand_brake && vehicle.speed != 0) return true;
    if (vehicle.slide_stamp == 0) vehicle.slide_stamp = static_cast<int32_t>(gameTick);
    return !IsSlideOld(drive) || RegainGrip(drive);
}

}  // namespace

int32_t drive_SteeringLimit(const Drive& drive) {
    const VehiclePhysics& physics = drive.physics;
    const int64_t slowness =
        drive.top_speed != 0 ? kFixOne - int64_t{drive.vehicle.speed} * kFixOne / drive.top_speed : 0;
    const int32_t at_speed = physics.turn_rate2 != 0 ? physics.turn_rate2 : physics.turn_rate / 4;
    // In reverse it steers harder than "turn_rate", on purpose.
    return at_speed + math_MulFixRound(static_cast<int32_t>(std::clamp<int64_t>(slowness, 0, INT32_MAX)),
                                       physics.turn_rate - at_speed);
}

void drive_Steer(Drive& drive) {
    VehicleDcb& vehicle = drive.vehicle;
    const int32_t error = drive_Within((drive.ai.goal.yaw - vehicle.loc.yaw + 32) >> 6, drive_SteeringLimit(drive));
    vehicle.steer += (4 - 32 * error - vehicle.steer) >> 3;
}

int32_t drive_YawRate(const VehicleDcb& vehicle, int32_t speed) { return math_MulFixRound(vehicle.steer >> 2, -speed); }

int32_t drive_TargetSpeed(const Drive& drive) {
    const int32_t level = math_Cos(drive.vehicle.loc.pitch);
    return math_MulRot(math_MulRot(drive.ai.want_speed, level), level);
}

int32_t drive_GripChange(const Drive& drive, int32_t target, int32_t change) {
    const VehicleDcb& vehicle = drive.vehicle;
    if (int64_t{target} * vehicle.speed > 0) return drive_Within(change, drive.physics.acceleration);
    const bool towed = vehicle.controlled && !vehicle.controlled->flags.Has(DcbFlag::kPlayer);
    return target == 0 && vehicle.speed != 0 && !towed ? drive_Within(change, drive.physics.deceleration) : change;
}

int32_t drive_SlideChange(Drive& drive, int32_t change) {
    aiveh_SpawnTerrainEffects(drive.vehicle);
    const bool power_slide = IsSlideOld(drive) && !drive.vehicle.hand_brake;
    const int32_t gain = std::max(drive.physics.acceleration / 16, 1);  // no change would mean that it has arrived
    return drive_Braking(drive, power_slide ? -gain : drive.physics.deceleration, change);
}

void drive_ChangeSpeed(VehicleDcb& vehicle, int32_t target, int32_t change) {
    vehicle.speed_change = change;
    vehicle.speed += change;
    if (change == 0 || (target == 0 && math_Abs(vehicle.speed) < kStandstill)) vehicle.speed = target;
}

void drive_TurnWheels(Drive& drive, int32_t target) {
    VehicleDcb& vehicle = drive.vehicle;
    if (drive.IsSliding()) vehicle.wheel_spin = -kSlideWheelSpin;
    vehicle.wheel_angle += math_Abs(vehicle.wheel_spin) + vehicle.speed * kWheelTurnPerSpeed;
    if (drive.IsSliding() || vehicle.wheel_spin == 0) return;
    vehicle.wheel_spin =
        target != 0 ? math_Trunc(vehicle.wheel_spin * std::max(1 - 1.0 * math_Abs(vehicle.speed) / kWheelsGripAt, 0.0))
                    : 0;
    if (target != 0) aiveh_SpawnTerrainEffects(vehicle);
}

void drive_Roll(Drive& drive, FixVec3 way) {
    VehicleDcb& vehicle = drive.vehicle;
    const int32_t speed = vehicle.speed;  // what a slide brakes shows in the next tick
    if (!SlidesOn(drive)) EndSlide(vehicle);
    const FixVec3 velocity = math_Scale(drive.IsSliding() ? vehicle.slide_dir : way, speed);
    vehicle.vel = {velocity.x, velocity.y, vehicle.tumbling ? vehicle.vel.z : velocity.z};
}

void drive_BendSlide(Drive& drive, int32_t angle) {
    FixVec3& slide = drive.vehicle.slide_dir;
    const SinCos turn = math_SinCos(aiveh_Cross(slide, drive.axes.forward).z > 0 ? angle : -angle);
    slide = math_Scale(slide, turn.cos >> 6) + math_Scale(aiveh_Cross(drive.axes.up, slide), turn.sin >> 6);
}

void drive_AgeSlide(Drive& drive) {
    if (drive.vehicle.slide_stamp == 0 || IsSlideOld(drive)) return EndSlide(drive.vehicle);
    drive.vehicle.slide_stamp = static_cast<int32_t>(gameTick);
}

void drive_ScrapeAlong(VehicleDcb& vehicle) {
    if (math_Abs(vehicle.speed) >= kCrashesBelow) return aiveh_SpawnTerrainEffects(vehicle);
    vehicle.vel.x >>= 1;
    vehicle.vel.y >>= 1;
    vehicle.speed >>= 1;
    vehicle.spin = {};
    vehicle.crashed = 1;
}

void drive_Wade(VehicleDcb& vehicle) {
    if (!vehicle.flags.Has(DcbFlag::kInWater)) return;
    vehicle.vel = {aiveh_Damp(vehicle.vel.x, 2), aiveh_Damp(vehicle.vel.y, 2), aiveh_Damp(vehicle.vel.z, 2)};
    aiveh_WearDown(vehicle, kDrowningDamage);
}

void drive_Spin(VehicleDcb& vehicle, int32_t damage) {
    SpinRates& spin = vehicle.spin;
    for (int32_t* rate : {&spin.yaw, &spin.pitch, &spin.roll}) *rate = drive_Within(*rate, kFastestSpin);
    vehicle.loc.yaw += spin.yaw;
    vehicle.loc.pitch += spin.pitch;
    vehicle.loc.roll += spin.roll;
    if (std::max(math_Abs(vehicle.loc.roll), math_Abs(vehicle.loc.pitch)) > kOnItsRoof) aiveh_WearDown(vehicle, damage);
}

void drive_TurnTurret(AiRecord& ai, int32_t step) {
    const int32_t way = ai.turret_place2.yaw - ai.turret_place.yaw;
    if (!NetGame.is_host) {
        ai.turret_place.yaw += way / 8;  // the host tells of it in steps that would be seen
    } else if (math_Abs(way) < kTurretStep) {
        ai.turret_place = ai.turret_place2;
    } else {
        ai.turret_place.yaw += way > 0 ? step : -step;
    }
}
