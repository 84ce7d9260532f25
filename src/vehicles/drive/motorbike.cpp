// vehicles/drive/motorbike.cpp
#include "vehicles/body/emitters.h"
#include "vehicles/drive/drive.h"

namespace {

constexpr int32_t kGravity = 250;
constexpr int32_t kWheelieGain = 25;  // of acceleration, in every tick that the front is lifted

// Speeds.
constexpr int32_t kWheelieFrom = 0x1000, kWheelieUntil = 0x4000;
constexpr int32_t kFastestSkid = 0x6000;
constexpr int32_t kFastestClimb = 0x4000;

void ReadLevers(Drive& drive) {
    VehicleDcb& bike = drive.vehicle;
    const bool brakes =
        bike.holder && bike.flags.Has(DcbFlag::kHandBrakeWanted) && !bike.wheelie && bike.front_ticks > 0;
    if (brakes && !bike.hand_brake) bike.forced_dir = dcb_MoveDirection(*bike.holder);
    bike.hand_brake = brakes;
    if (bike.flags.Has(DcbFlag::kExtraKey) && bike.speed > kWheelieFrom) bike.wheelie = bike.wheelie_lift = 1;
    if (brakes || (bike.tumbling && bike.tumble_ground)) drive.ai.want_speed = 0;
}

int32_t SpeedChange(Drive& drive, int32_t target) {
    const VehicleDcb& bike = drive.vehicle;
    const int32_t braking = drive.physics.deceleration;
    const bool lifts = bike.wheelie && bike.wheelie_lift && bike.speed < kWheelieUntil;
    const int32_t change = lifts ? bike.speed_change + kWheelieGain : drive_RawChange(drive, target);
    if (bike.tumbling) return drive_Braking(drive, braking, change);
    if (drive.IsSliding()) return drive_SlideChange(drive, change);
    if (bike.hand_brake || !bike.on_ground || bike.crashed)
        return drive_Braking(drive, braking, drive_Within(change, braking));
    return drive_GripChange(drive, target, change);
}

void Roll(Drive& drive) {
    VehicleDcb& bike = drive.vehicle;
    if (bike.hand_brake && drive.IsSliding() && bike.speed != 0) bike.wheelie = 0;
    drive_Roll(drive, bike.wheelie && !drive.IsSliding() ? bike.travel_dir : drive.axes.forward);
}

void RaiseDust(Drive& drive, bool rolls) {
    VehicleDcb& bike = drive.vehicle;
    const int32_t least = bike.flags.Has(DcbFlag::kInWater) ? INT32_MIN : 0;
    aiveh_FeedEmitters(bike, std::max(drive.ai.want_speed, least), rolls ? std::max(bike.speed, least) : 0);
}

void SlideOnBody(Drive& drive) {
    VehicleDcb& bike = drive.vehicle;
    if (bike.tumbling) {
        bike.speed = drive_Within(bike.speed, kFastestSkid) +
                     drive_Braking(drive, drive.physics.deceleration, drive.physics.deceleration);
        bike.vel = math_Scale(math_NormalizeFixed(bike.vel), math_Abs(bike.speed));
        return drive_ScrapeAlong(bike);
    }
    const FixVec3 velocity = math_Scale(bike.wheelie ? bike.travel_dir : aiveh_Flat(drive.axes.forward), bike.speed);
    bike.vel = {velocity.x, velocity.y, bike.vel.z};
    drive_AgeSlide(drive);
}

}  // namespace

void aiveh_BikeUpdate(VehicleDcb& bike) {
    Drive drive = drive_Begin(bike, Chassis::kBike);
    if (bike.flags.Has(DcbFlag::kDead)) return;
    drive_TakeControls(drive);
    ReadLevers(drive);
    drive_Steer(drive);
    if (!drive.IsAirborne()) bike.spin.yaw = drive_YawRate(bike, bike.speed);

    const int32_t target = drive_TargetSpeed(drive);
    bike.speed_change = SpeedChange(drive, target);
    if (bike.on_ground && !bike.tumbling && !drive.IsAirborne()) drive_ChangeSpeed(bike, target, bike.speed_change);
    if (bike.holder && !bike.holder->control_bits.Has(Control::kExtraKey2)) drive_TurnWheels(drive, target);
    const bool rolls = !drive.IsAirborne() && (bike.on_ground || bike.hand_brake);
    if (rolls) {
        Roll(drive);
    } else if (!drive.IsAirborne() && bike.dyn_ran) {
        SlideOnBody(drive);
    }
    RaiseDust(drive, rolls);
    if (!bike.wheelie || drive.IsAirborne()) bike.vel.z = std::min(bike.vel.z, kFastestClimb);
    bike.vel.z -= kGravity;
    drive_Wade(bike);

    bike.loc.pos += {bike.vel.x / 2 * 2, bike.vel.y / 2 * 2, bike.vel.z / 2 * 2};  // in even steps, on purpose
    aiveh_BikeDynamics(bike);
    bike.loc.yaw += drive.IsAirborne() ? bike.spin.yaw >> 2 : bike.spin.yaw;

    drive_SoundEngine(drive);
    drive_SoundSkid(drive);
    drive_Finish(drive);
    bike.wheelie_lift = 0;
}
