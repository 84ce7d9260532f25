// vehicles/drive/tank.cpp
//
// While a tank pivots, `slide_dir` keeps the way that its hull was going.
#include "core/state.h"
#include "session/session.h"
#include "vehicles/body/emitters.h"
#include "vehicles/body/noises.h"
#include "vehicles/drive/drive.h"

namespace {

constexpr int32_t kGravity = 250;
constexpr int32_t kPivotsFrom = math_Degrees(4);  // of steering
constexpr int32_t kAudibleSwivel = math_Degrees(10);

// Speeds.
constexpr int32_t kPivotSpeed = 0x4000;  // it turns as it would at this one
constexpr int32_t kCrawling = 0x1000, kDriving = 0x2000, kSlideStandstill = 0x500;

constexpr int32_t kSlideAligned = 0xEFFF;
constexpr int32_t kClatterEvery = 0x7FFFF;
constexpr double kRecoilSpeed = 28.16;

bool SteersHard(const VehicleDcb& tank) { return math_Abs(tank.steer) > kPivotsFrom; }

int32_t SpeedChange(const Drive& drive, int32_t target) {
    const VehicleDcb& tank = drive.vehicle;
    const int32_t change = drive_RawChange(drive, target), braking = drive.physics.deceleration;
    if (tank.speed == 0 || int64_t{target} * tank.speed < 0) return drive_Within(change, 2 * braking);
    if (!drive.IsSliding() || !SteersHard(tank)) return drive_GripChange(drive, target, change);
    return drive_Braking(drive, math_Abs(tank.speed) <= kCrawling && target != 0 ? braking >> 2 : 2 * braking, 0);
}

void RollTracks(VehicleDcb& tank) {
    tank.track_angle[0] += (tank.speed * 4096 - tank.spin.yaw) * 8;
    tank.track_angle[1] += (tank.speed * 4096 + tank.spin.yaw) * 8;
}

void Pivot(Drive& drive) {
    VehicleDcb& tank = drive.vehicle;
    if (!drive.IsSliding()) tank.slide_dir = tank.speed > 0 ? drive.axes.forward : -drive.axes.forward;
    tank.slide_dir.z = std::min(tank.slide_dir.z, 0);
    tank.vel = math_Scale(tank.slide_dir, math_Abs(tank.speed));
    tank.spin.yaw = drive_YawRate(tank, kPivotSpeed);
}

void DriveOn(Drive& drive, int32_t target) {
    VehicleDcb& tank = drive.vehicle;
    if (drive.IsSliding() && (target == 0 || math_Abs(tank.speed) <= kDriving)) {
        // In reverse a slide ends at once, on purpose.
        const bool still_askew =
            math_Dot(tank.slide_dir, drive.axes.forward) < kSlideAligned && tank.speed > kSlideStandstill;
        if (still_askew) drive_BendSlide(drive, math_Degrees(5));
        if (!still_askew) tank.slide_dir = {};
    }
    tank.vel = math_Scale(drive.axes.forward, tank.speed);
    tank.spin.yaw = drive_YawRate(tank, tank.speed);
}

void SlideOnBody(Drive& drive) {
    VehicleDcb& tank = drive.vehicle;
    tank.speed += drive_Braking(drive, 2 * drive.physics.deceleration, 2 * drive.physics.deceleration);
    tank.vel = math_Scale(math_NormalizeFixed(tank.vel), math_Abs(tank.speed));
    drive_ScrapeAlong(tank);
}

void TakeRecoil(VehicleDcb& tank) {
    tank.vel += math_Scale(tank.recoil_dir, math_Trunc(tank.recoil_force * kRecoilSpeed));
    if (!tank.blend_hold) tank.recoil_dir = {};
}

void SoundSwivel(Drive& drive) {
    VehicleDcb& tank = drive.vehicle;
    if (tank.speed != 0 || tank.spin.yaw == 0 || int64_t{tank.spin.yaw} * drive.ai.prev_yaw_rate < 0) {
        aiveh_Unlatch(tank, Noise::kSwivel);
    } else if (tank.holder && math_AngleBetween(drive.ai.goal.yaw, tank.loc.yaw) > kAudibleSwivel &&
               aiveh_Latch(tank, Noise::kSwivel)) {
        aiveh_Play(tank, SoundSlotNamed("swivel_shift"));
    }
}

void Sound(Drive& drive) {
    VehicleDcb& tank = drive.vehicle;
    AiRecord& ai = drive.ai;
    if (!tank.crashed) {
        drive_SoundEngine(drive, aiveh_IsLatched(tank, Noise::kSwivel) ? math_Abs(tank.spin.yaw) : 0);
        drive_SoundSkid(drive);
        if (state_LastTick) SoundSwivel(drive);
    }
    if (state_LastTick) ai.prev_yaw_rate = tank.spin.yaw;
    if (gameTick % 2 != 0) return;

    ai.track_travel += ai.prev_speed + tank.speed;
    ai.prev_speed = tank.speed;
    if (math_Abs(ai.track_travel) <= kClatterEvery) return;
    ai.track_travel = 0;
    aiveh_Play(tank, SoundSlotNamed("drive_repeat"));
}

}  // namespace

void aiveh_TankUpdate(VehicleDcb& tank) {
    Drive drive = drive_Begin(tank, Chassis::kTank);
    if (tank.flags.Has(DcbFlag::kDead)) return;
    drive_TakeControls(drive);
    if (tank.tumbling && tank.tumble_ground) drive.ai.want_speed = 0;
    drive_Steer(drive);

    const int32_t target = drive_TargetSpeed(drive);
    const bool grips = tank.on_ground && !drive.IsAirborne();
    if (grips && !tank.tumbling) drive_ChangeSpeed(tank, target, SpeedChange(drive, target));
    RollTracks(tank);
    if (grips) {
        target == 0 && SteersHard(tank) ? Pivot(drive) : DriveOn(drive, target);
    } else if (!drive.IsAirborne() && tank.dyn_ran && tank.tumbling) {
        SlideOnBody(drive);
    }
    aiveh_FeedEmitters(tank, drive.ai.want_speed, grips ? tank.speed : 0);
    tank.vel.z -= kGravity;
    drive_Wade(tank);
    if (tank.crashed) tank.vel.x = tank.vel.y = 0;
    TakeRecoil(tank);

    tank.loc.pos += tank.vel;
    aiveh_TrackedDynamics(tank);
    if (!tank.crashed) tank.loc.yaw += drive.IsAirborne() ? tank.spin.yaw >> 2 : tank.spin.yaw;

    Sound(drive);
    drive_Finish(drive);
}
