// vehicles/contact/wheeled.cpp
#include "terrain/sky/env_def.h"
#include "vehicles/body/emitters.h"
#include "vehicles/body/noises.h"
#include "vehicles/body/springs.h"
#include "vehicles/contact/dynamics.h"
#include "vehicles/contact/settling.h"
#include "vehicles/damage.h"
#include "vehicles/recoil.h"

using enum DcbFlag;

namespace {

constexpr CollisionRules kRules = {contact_CrashDamage, 4, kCarProbes};
constexpr int32_t kRestingFall = 350;
constexpr int32_t kMostFlip = 55;
constexpr int32_t kFall = kFallStep * 3 / 4;
constexpr int32_t kMostBounce = 0x5000;
constexpr int32_t kScreechesFrom = 0x101;
constexpr int32_t kLightMass = 10;         // it drives on with any one wheel down ...
constexpr int32_t kSteepestNose = 0x6000;  // ... unless it rears up so far
constexpr int kFirstRoofProbe = 4, kFrontRoofProbe = 5;

bool IsThrownAbout(const VehicleDcb& vehicle) { return vehicle.tumbling || vehicle.crashed || vehicle.tumble_rest; }

void Rest(VehicleDcb& vehicle) {
    const int32_t up = contact_UndoFall(vehicle);
    vehicle.on_ground = up > kUprightFrom && !vehicle.tumbling;
    contact_AnnounceTumble(vehicle, IsThrownAbout(vehicle));
    if (vehicle.flags.Has(kRigidBody) && up > 0) vehicle.crashed = 1;  // even on its wheels, on purpose
    if (!vehicle.flags.Has(kRigidBody) && up < 0) aiveh_Upright(vehicle);
}

bool CanDrive(const Settling& s) {
    if (s.axes.up.z <= kUprightFrom || IsThrownAbout(s.vehicle)) return false;
    const bool both_axles = (s.Touches(0) || s.Touches(1)) && (s.Touches(2) || s.Touches(3));
    return both_axles || (s.physics.mass <= kLightMass && s.AnyWheelDown() && s.axes.forward.z < kSteepestNose);
}

void CountFalls(Settling& s) {
    VehicleDcb& vehicle = s.vehicle;
    if (vehicle.unsettled || vehicle.tumbling) return;
    if (!vehicle.on_ground && !contact_HasFallingCorner(vehicle) && s.axes.up.z < 0) return;
    for (int wheel = 0; wheel < 4; ++wheel) vehicle.wheel_air[wheel] += s.Touches(wheel) ? 0 : kFall;
}

void FollowTumble(Settling& s) {
    VehicleDcb& vehicle = s.vehicle;
    if (vehicle.tumbling && vehicle.tumble_ground) {
        vehicle.tumble_rest = aiveh_IsDiagonalDown(s.depth) || s.Touches(kFrontRoofProbe);
        if (vehicle.tumble_rest) {
            vehicle.wheel_air = {};
            vehicle.tumble_by_roll = vehicle.tumble_by_pitch = 0;
            aiveh_ResetBlend(vehicle);
        }
    }
    if (vehicle.tumble_rest && vehicle.speed < kCrashedBelow) vehicle.crashed = 1;
    if (vehicle.tumbling || vehicle.crashed || !vehicle.tumble_rest)
        contact_AnnounceTumble(vehicle, IsThrownAbout(vehicle));
    if (vehicle.tumbling && !vehicle.crashed && vehicle.speed > kCrashedBelow) vehicle.wheel_air = {};

    contact_BurnDown(vehicle);
    if (contact_Burn(vehicle, kMediumFire, vehicle.def->hit_points / 4) && !vehicle.flags.Has(kRigidBody))
        s.Reorient(aiveh_Upright(vehicle));
    if (!vehicle.tumbling && !vehicle.tumble_rest) contact_RightUnlessTumbling(s);
}

void StartSlide(Settling& s) {
    VehicleDcb& vehicle = s.vehicle;
    if (!vehicle.hand_brake || !s.Touches(2) || !s.Touches(3)) return;
    if (vehicle.ai->want_speed == 0 && (vehicle.speed == 0 || vehicle.slide_dir != FixVec3{})) return;
    // Never downhill, on purpose. A motorbike's is never uphill.
    vehicle.slide_dir = math_NormalizeFixed({s.axes.forward.x, s.axes.forward.y, std::max(s.axes.forward.z, 0)});
}

void SpringWheels(Settling& s, const ContactDepths& touching) {
    VehicleDcb& vehicle = s.vehicle;
    const int32_t least = std::ranges::min(std::span(touching).first(4));
    const bool side_down = (s.Touches(0) && s.Touches(3)) || (s.Touches(1) && s.Touches(2));
    for (int wheel = 0; wheel < 4; ++wheel) {
        if (s.physics.spring != 0 && !vehicle.tumbling) {
            if (touching[wheel] <= 0 && !vehicle.unsettled) {
                contact_DropCorner(s, wheel, kFall);
                if (side_down) vehicle.hard_landing = 0;
            } else if (!contact_LoadSpringByFall(s, wheel)) {
                contact_LoadSpring(s, wheel, least);
            }
        }
        if (s.physics.spring != 0) contact_WorkSpring(s, wheel);
        s.corners[wheel].z += s.depth[wheel];
    }
}

void Stand(Settling& s) {
    VehicleDcb& vehicle = s.vehicle;
    const ContactDepths touching = s.Depths();
    const int32_t deepest = vehicle.tumbling || vehicle.crashed || s.axes.up.z < 0 ? s.Deepest(kCarProbes) : -1;
    StartSlide(s);
    contact_AwaitHostsLanding(vehicle);
    if (vehicle.tumbling) contact_StrikeGround(s, kMostBounce, aiveh_StartOverturn);
    vehicle.flags.Clear(kAirborne);
    SpringWheels(s, touching);

    const std::optional<int32_t> height = aiveh_AttitudeResponse(vehicle, s.corners, s.body, &touching);
    aiveh_TakeAngles(vehicle, s.body);
    const bool upright = !vehicle.tumbling && s.axes.up.z > 0;
    vehicle.loc.pos.z = upright && height ? *height : vehicle.loc.pos.z + deepest;
    if (upright && !vehicle.crashed) vehicle.vel.z = std::min(vehicle.vel.z, 0);

    for (int wheel = 0; wheel < 4; ++wheel) {
        if (touching[wheel] > 0) vehicle.wheel_air[wheel] = 0;
    }
    if (upright && aiveh_IsDiagonalDown(touching)) {
        vehicle.wheel_air = {};
        vehicle.hard_landing = vehicle.tumble_ground = 0;
    }
    contact_RightUnlessTumbling(s);
}

void TakeOff(Settling& s) {
    VehicleDcb& vehicle = s.vehicle;
    if (!NetGame.is_host && !vehicle.flags.Has(kAirborne) && !vehicle.tumbling && vehicle.flags.Has(kRigidBody)) {
        aiveh_StartOverturn(vehicle, s.body, contact_LowestCornerStruck(s));
    }
    contact_TakeOff(vehicle);
}

void Fly(Settling& s) {
    VehicleDcb& vehicle = s.vehicle;
    const int32_t deepest = vehicle.tumbling || s.axes.up.z < 0 ? s.Deepest(kCarProbes) : -1;
    contact_NoteTouchdown(vehicle, deepest);
    for (int wheel = 0; wheel < 4 && !vehicle.tumbling && !vehicle.crashed; ++wheel) {
        contact_HangSpring(vehicle, wheel);
        if (!vehicle.unsettled) contact_DropCorner(s, wheel, kFall);
    }
    deepest > 0 ? contact_ScrapeBody(vehicle, deepest, kMostBounce, math_Abs(vehicle.speed) >= kScreechesFrom)
                : TakeOff(s);

    const ContactDepths touching = s.Depths();
    aiveh_AttitudeResponse(vehicle, s.corners, s.body, deepest > 0 ? &touching : nullptr);
    aiveh_TakeAngles(vehicle, s.body);
}

}  // namespace

void aiveh_WheeledDynamics(VehicleDcb& vehicle, Amphibious amphibious) {
    contact_Tidy(vehicle);
    if (contact_IsParked(vehicle, kRestingFall) && !vehicle.holder && !contact_HasFallingCorner(vehicle))
        return Rest(vehicle);
    if (!vehicle.graphic) return;

    Settling s = contact_Begin(vehicle, kMostFlip);
    contact_AddCarProbes(s);
    contact_Collide(s, kRules);
    if (amphibious == Amphibious::kYes) contact_FloatWheels(s);
    contact_CrossWaterline(s, 4, s.wheel_height, s.spheres[0].radius / 2);
    contact_CheckFlip(s, vehicle.flags.Has(kRigidBody));
    vehicle.on_ground = CanDrive(s);
    contact_Land(s, 4, kCarProbes, (s.physics.mass <= 3 ? 0.005 : 0.025) * (s.axes.up.z > 0 ? 0.5 : 1));
    aiveh_ClearForces(vehicle, s.corners);
    CountFalls(s);
    contact_LandOnRoof(s, 4, kFirstRoofProbe);
    FollowTumble(s);

    vehicle.spring_energy = std::max(vehicle.spring_energy, 0);
    const bool sinks = vehicle.flags.Has(kAirborne) && env_IsUnderWater(vehicle.loc.pos.z);
    if (sinks || (vehicle.crashed && s.axes.up.z < 0)) vehicle.wheel_air = {};
    if (aiveh_IsDiagonalDown(s.depth) && !vehicle.tumble_rest) vehicle.wheels_down = 1;
    s.AnyWheelDown() ? Stand(s) : Fly(s);

    aiveh_CalmSprings(vehicle, 4);
    if (!NetGame.is_host) contact_RightUnlessTumbling(s);
    if (vehicle.crashed && !vehicle.flags.Has(kAirborne)) vehicle.vel.z >>= 1;
    contact_Finish(vehicle);
}
