// vehicles/drive/vessel.cpp
#include "session/session.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "vehicles/body/emitters.h"
#include "vehicles/drive/drive.h"

namespace {

constexpr int32_t kGravity = 167;
constexpr int32_t kBobbingPull = 8350;  // holds it against the swell
constexpr int32_t kAdriftBelow = 384;
constexpr int32_t kStuckFrom = 0x7777;  // ground so far above the water
constexpr int32_t kRolloverDamage = 200;
constexpr int32_t kSimpleDraught = 1024;

bool IsAfloat(const VehicleDcb& boat) { return boat.flags.Has(DcbFlag::kInWater); }

void Steer(Drive& drive) {
    drive.vehicle.hand_brake = 0;  // an amphibian may have pulled it ashore
    drive_TakeControls(drive);
    drive_Steer(drive);
    if (!drive.IsAirborne() || IsAfloat(drive.vehicle))
        drive.vehicle.spin.yaw = drive_YawRate(drive.vehicle, drive.vehicle.speed);
}

// Answers the part of the thrust that points upwards.
int32_t Thrust(Drive& drive, bool screw_is_down) {
    VehicleDcb& boat = drive.vehicle;
    const int32_t want = drive.ai.want_speed, size = math_Abs(want);
    for (int32_t* part : {&boat.vel.x, &boat.vel.y}) {
        if (want == 0 && math_Abs(*part) < kAdriftBelow) *part = 0;
    }
    if (want == 0 || !screw_is_down) return 0;
    const FixVec3 thrust =
        math_Scale(drive.axes.forward, drive_Within(want, drive.physics.acceleration + (size >> 8) + (size >> 7)));
    boat.vel += {thrust.x, thrust.y, 0};
    boat.wheel_angle += want * 8192;
    return thrust.z;
}

void Drag(VehicleDcb& boat) { boat.vel -= {boat.vel.x >> 6, boat.vel.y >> 6, 0}; }

// The keel turns a part of the drift into headway. Answers the drift.
int32_t HoldCourse(Drive& drive) {
    VehicleDcb& boat = drive.vehicle;
    Drag(boat);
    const SinCos off_course = math_SinCos(boat.loc.yaw - math_Bearing(boat.vel));
    const int32_t speed = std::min(math_FlatLength(boat.vel), kFixOne);
    const int32_t drift = math_MulRot(off_course.sin, speed);
    boat.speed = math_MulRot(off_course.cos, speed);
    boat.vel += math_AlongYaw(boat.loc.yaw + kQuarterTurn, drift >> 5);
    // Astern it drags while the boat gathers way and not when it is to stop, on purpose: no hull is built for that.
    if (drive.ai.want_speed < boat.speed) Drag(boat);
    return drift;
}

void Scrape(VehicleDcb& boat) {
    boat.vel = {aiveh_Damp(boat.vel.x, 3), aiveh_Damp(boat.vel.y, 3), boat.vel.z};
    boat.spin.yaw = aiveh_Damp(boat.spin.yaw, 2);
}

void FallAshore(VehicleDcb& boat) {
    boat.vel.z -= kGravity;
    Scrape(boat);
}

void Move(VehicleDcb& boat, bool climbs) {
    const int32_t bank =
        polytrn_GetHeightInterp(boat.loc.pos.x + boat.vel.x, boat.loc.pos.y + boat.vel.y) - EnvDef.water_level;
    if (bank >= 0) Scrape(boat);
    if (climbs && bank > kStuckFrom && !boat.parent) boat.vel.x = boat.vel.y = boat.spin.yaw = 0;
    boat.loc.pos += boat.vel;
    boat.spin.yaw = aiveh_Decay(boat.spin.yaw, 5);
}

void Finish(Drive& drive) {
    drive_TurnTurret(drive.ai);
    aiveh_FeedEmitters(drive.vehicle, drive.ai.want_speed, drive.ai.want_speed);  // its wake, too, on purpose
    drive_SoundHorn(drive.vehicle);
    drive_SoundEngine(drive);
}

// The simple step

void RightItself(VehicleDcb& boat) {
    for (int32_t* rate : {&boat.spin.roll, &boat.spin.pitch}) *rate = aiveh_Damp(*rate, 4);
    for (int32_t* angle : {&boat.loc.roll, &boat.loc.pitch}) *angle = aiveh_Damp(*angle, 5);
}

// Large ships feel them less.
void RideWaves(VehicleDcb& boat) {
    const double t = (((boat.loc.pos.y + boat.loc.pos.x) >> 10) + 4.0 * gameTick) / 256;
    const int calm = boat.bound_radius > 12 * kFixOne ? 4 : boat.bound_radius > 6 * kFixOne ? 2 : 0;
    boat.loc.pitch += math_Trunc(std::cos(t) * 655360 + std::cos(1.4 * t) * 327680) >> calm;
    boat.loc.roll += math_Trunc(std::sin(1.2 * t) * 655360 + std::sin(0.8 * t) * 524288) >> calm;
    const int32_t heave = math_Trunc(std::sin(1.6 * t) * kSimpleDraught);
    boat.vel.z = (EnvDef.water_level - kSimpleDraught + heave - boat.loc.pos.z) >> 1;
}

void Trim(Drive& drive, int32_t drift) {
    VehicleDcb& boat = drive.vehicle;
    if (!IsAfloat(boat) || drive.physics.speedpitch * boat.speed <= 0) return;
    boat.loc.pitch += drive.physics.speedpitch * boat.speed * 128;
    boat.loc.roll -= drive.physics.turnroll * drift * 256;
}

}  // namespace

void aiveh_BoatUpdate(VehicleDcb& boat, Amphibious amphibious) {
    Drive drive = drive_Begin(boat, Chassis::kBoat);
    drive_SoundIgnition(boat, false);
    if (boat.flags.Has(DcbFlag::kDead)) return;
    Steer(drive);
    const int32_t upward_thrust = Thrust(drive, drive.axes.up.z > 0);
    HoldCourse(drive);
    if (!IsAfloat(boat)) FallAshore(boat);
    if (IsAfloat(boat) && boat.bobbing) boat.vel.z -= kBobbingPull;

    Move(boat, upward_thrust > 0);
    aiveh_BoatDynamics(boat, amphibious);
    boat.loc.yaw += boat.spin.yaw;
    Finish(drive);
}

void aiveh_BoatSimpleUpdate(VehicleDcb& boat, Amphibious amphibious) {
    Drive drive = drive_Begin(boat, Chassis::kBoat);
    drive_SoundIgnition(boat);
    if (drive_IsDrivable(boat)) aiveh_SpinRotorGround(boat);
    if (boat.flags.Has(DcbFlag::kDead)) return;
    Steer(drive);
    Thrust(drive, true);
    const int32_t drift = HoldCourse(drive);
    RightItself(boat);
    IsAfloat(boat) ? RideWaves(boat) : FallAshore(boat);

    Move(boat, false);
    aiveh_SimpleDynamics(boat, amphibious);
    drive_Spin(boat, kRolloverDamage);
    Trim(drive, drift);
    Finish(drive);
}
