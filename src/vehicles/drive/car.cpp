// vehicles/drive/car.cpp
#include "vehicles/body/emitters.h"
#include "vehicles/body/noises.h"
#include "vehicles/drive/drive.h"

namespace {

constexpr int32_t kGravity = 324;
constexpr int32_t kSimpleGravity = 167;
constexpr int32_t kRolloverDamage = 20;

void PullHandBrake(Drive& drive) {
    VehicleDcb& vehicle = drive.vehicle;
    const bool engaged =
        vehicle.holder && vehicle.flags.Has(DcbFlag::kHandBrakeWanted) && drive.physics.hand_brake != 0;
    if (engaged && !vehicle.hand_brake) vehicle.forced_dir = dcb_MoveDirection(*vehicle.holder);
    vehicle.hand_brake = engaged;
    if (engaged || vehicle.tumbling) drive.ai.want_speed = 0;
}

// Without its wheels on the ground it can only brake.
int32_t Accelerate(Drive& drive) {
    VehicleDcb& vehicle = drive.vehicle;
    int32_t& want = drive.ai.want_speed;
    if (!vehicle.on_ground && !drive.IsAirborne() && (vehicle.speed < 0) == (want < 0)) want = -want;

    const int32_t target = drive_TargetSpeed(drive);
    const int32_t change = drive_RawChange(drive, target);
    if (!vehicle.on_ground || vehicle.crashed) {
        drive_ChangeSpeed(vehicle, target, drive_Within(change, drive.physics.deceleration / 2));
    } else {
        drive_ChangeSpeed(
            vehicle, target,
            drive.IsSliding() ? drive_SlideChange(drive, change) : drive_GripChange(drive, target, change));
    }
    return target;
}

// A car has no exhaust on land and no wake in the water, on purpose.
void RaiseDust(Drive& drive, bool rolls) {
    const bool afloat = drive.vehicle.flags.Has(DcbFlag::kInWater);
    aiveh_FeedEmitters(drive.vehicle, afloat ? drive.ai.want_speed : 0, afloat || !rolls ? 0 : drive.vehicle.speed);
}

void SlideOnBody(Drive& drive) {
    VehicleDcb& vehicle = drive.vehicle;
    drive_AgeSlide(drive);
    const FixVec3 way = vehicle.tumbling ? aiveh_Flat(vehicle.vel) : drive.axes.forward;
    const FixVec3 velocity = math_Scale(way, vehicle.tumbling ? math_Abs(vehicle.speed) : vehicle.speed);
    vehicle.vel = {velocity.x, velocity.y, way.z < 0 ? velocity.z : vehicle.vel.z};
    if (vehicle.tumbling) drive_ScrapeAlong(vehicle);
}

// The simple step

// The ground is never quite even: where it is says how it shakes.
void Wobble(VehicleDcb& vehicle) {
    const int32_t place = (vehicle.loc.pos.y + vehicle.loc.pos.x) * 0x4000;
    vehicle.spin.roll += (place ^ 0x16968000) >> 15;
    vehicle.spin.pitch += (place ^ 0x29690000) >> 15;
}

// Its tail swings round towards where it slides.
void Skid(VehicleDcb& vehicle, FixVec3 wanted) {
    vehicle.vel.x += (wanted.x - vehicle.vel.x + 16) >> 5;
    vehicle.vel.y += (wanted.y - vehicle.vel.y + 16) >> 5;
    const int32_t bearing = math_Bearing(vehicle.vel);
    const int32_t ahead = math_MulRot(math_Cos(vehicle.loc.yaw - bearing), math_FlatLength(vehicle.vel));
    vehicle.spin.yaw += math_MulFixRound(bearing + (ahead < 0 ? kHalfTurn : 0) - vehicle.loc.yaw, math_Abs(ahead) >> 4);
    aiveh_Skid(vehicle);
}

void GripOrSkid(Drive& drive) {
    VehicleDcb& vehicle = drive.vehicle;
    const FixVec3 wanted = math_Scale(drive.axes.forward, vehicle.speed);
    if (drive.physics.slip_speed != 0 && math_FlatLength(wanted - vehicle.vel) > drive.physics.slip_speed)
        return Skid(vehicle, wanted);
    vehicle.loc.pos.z += wanted.z;
    vehicle.vel = {wanted.x, wanted.y, vehicle.vel.z};
    aiveh_Unlatch(vehicle, Noise::kSkid);
}

// It leans out of a turn, and squats as it gathers speed.
void Sway(Drive& drive) {
    SpinRates& spin = drive.vehicle.spin;
    spin.roll += (spin.yaw >> 6) * drive.physics.turnroll;
    spin.pitch += drive.vehicle.speed_change * 512 * drive.physics.speedpitch;
}

}  // namespace

void aiveh_WheeledUpdate(VehicleDcb& vehicle, Amphibious amphibious) {
    Drive drive = drive_Begin(vehicle, Chassis::kWheeled);
    if (vehicle.flags.Has(DcbFlag::kDead)) return;
    drive_TakeControls(drive);
    PullHandBrake(drive);
    drive_Steer(drive);
    if (!drive.IsAirborne() && !drive.IsAskew()) vehicle.spin.yaw = drive_YawRate(vehicle, vehicle.speed);

    const int32_t target = Accelerate(drive);
    if (vehicle.holder && !vehicle.hand_brake) drive_TurnWheels(drive, target);
    const bool rolls = !drive.IsAirborne() && (vehicle.on_ground || vehicle.hand_brake);
    if (rolls) drive_Roll(drive, drive.axes.forward);
    RaiseDust(drive, rolls);
    if (!drive.IsAirborne() && !vehicle.on_ground && vehicle.dyn_ran) SlideOnBody(drive);
    vehicle.vel.z -= kGravity;
    drive_Wade(vehicle);

    vehicle.loc.pos += vehicle.vel;
    aiveh_WheeledDynamics(vehicle, amphibious);
    if (vehicle.on_ground && !drive.IsAirborne() && !drive.IsAskew()) vehicle.loc.yaw += vehicle.spin.yaw;

    if (!vehicle.crashed) drive_SoundEngine(drive);
    drive_SoundSkid(drive);
    drive_Finish(drive);
}

void aiveh_SimpleUpdate(VehicleDcb& vehicle, Amphibious amphibious) {
    Drive drive = drive_Begin(vehicle, Chassis::kSimple);
    if (vehicle.flags.Has(DcbFlag::kDead)) return;
    if (vehicle.holder && drive_IsDrivable(vehicle)) vehicle.spin_angle += kFullRotorSpeed;
    drive_TakeControls(drive);
    drive_Steer(drive);
    if (!drive.IsAirborne()) vehicle.spin.yaw = drive_YawRate(vehicle, vehicle.speed);
    if (!drive.IsAirborne() && vehicle.speed != 0) Wobble(vehicle);

    const int32_t target = drive_TargetSpeed(drive);
    drive_ChangeSpeed(vehicle, target, drive_GripChange(drive, target, drive_RawChange(drive, target)));
    vehicle.wheel_angle += vehicle.speed * 8192;
    if (!drive.IsAirborne()) {
        GripOrSkid(drive);
        Sway(drive);
    }
    RaiseDust(drive, !drive.IsAirborne());
    vehicle.vel.z -= kSimpleGravity;
    drive_Wade(vehicle);

    vehicle.loc.pos += vehicle.vel;
    vehicle.spin.yaw = aiveh_Decay(vehicle.spin.yaw, 5);
    aiveh_SimpleDynamics(vehicle, amphibious);
    drive_Spin(vehicle, kRolloverDamage);

    drive_SoundEngine(drive);
    drive_Finish(drive);
}
