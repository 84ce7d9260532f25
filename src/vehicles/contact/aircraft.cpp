// vehicles/contact/aircraft.cpp
#include "vehicles/body/emitters.h"
#include "vehicles/body/springs.h"
#include "vehicles/contact/dynamics.h"
#include "vehicles/contact/settling.h"
#include "vehicles/recoil.h"

using enum DcbFlag;

namespace {

constexpr CollisionRules kRules = {contact_CrashDamage, 0, kCarProbes};
constexpr int32_t kRestingFall = 350;
constexpr int32_t kLightMass = 10;
constexpr int32_t kSteepestNose = 0x6000;
constexpr int32_t kFallenOverBelow = 0x2000;  // the z of its up axis
constexpr int32_t kNudge = 10;
constexpr int32_t kFireFromDrains = 20;
constexpr int kMiddleOfHull = 6;

void Rest(VehicleDcb& aircraft) {
    const int32_t up = contact_UndoFall(aircraft);
    aircraft.on_ground = up > kUprightFrom && !aircraft.tumbling;
    contact_AnnounceTumble(aircraft, aircraft.tumbling || aircraft.crashed);
    // A wreck that has come to rest upright is put on its roof, on purpose: so it lies on every player's machine.
    if (aircraft.flags.Has(kRigidBody) && up > 0) aiveh_SetOnRoof(aircraft);
    if (!aircraft.flags.Has(kRigidBody) && up < 0) aiveh_Upright(aircraft);
}

bool StandsOnGear(const Settling& s) {
    const VehicleDcb& aircraft = s.vehicle;
    const bool upright = s.axes.up.z > kUprightFrom;
    if (aircraft.tumbling) return false;
    if (upright && (s.Touches(0) || s.Touches(1)) && (s.Touches(2) || s.Touches(3))) return true;
    if (!s.AnyWheelDown() || s.axes.forward.z >= kSteepestNose || aircraft.crashed || s.physics.mass > kLightMass)
        return false;
    return upright || aircraft.on_ground;
}

void FollowTumble(Settling& s) {
    VehicleDcb& aircraft = s.vehicle;
    if (aircraft.tumbling && aircraft.tumble_ground && (aiveh_IsDiagonalDown(s.depth) || s.Touches(kMiddleOfHull))) {
        aircraft.tumble_rest = 1;
        aircraft.tumbling = aircraft.tumble_ground = aircraft.tumble_by_roll = aircraft.tumble_by_pitch = 0;
        aiveh_ResetBlend(aircraft);
    }
    if (aircraft.tumble_rest && aircraft.speed < kCrashedBelow) aircraft.crashed = 1;
    contact_AnnounceTumble(aircraft, aircraft.tumbling || aircraft.crashed);

    contact_BurnDown(aircraft);
    const bool burns = contact_Burn(aircraft, kMediumFire, kFireFromDrains * aircraft.def->critical_drain);
    if (burns && !aircraft.flags.Has(kRigidBody)) s.Reorient(aiveh_Upright(aircraft));
    if (!aircraft.tumbling) contact_RightUnlessTumbling(s);
}

// An aircraft's corners never fall by themselves: what it notes here only keeps it from going to sleep.
void NoteWheelsInTheAir(Settling& s) {
    for (int wheel = 0; wheel < 4; ++wheel)
        s.vehicle.wheel_air[wheel] = s.Touches(wheel) || s.axes.up.z < 0 ? 0 : kFallStep * 3 / 4;
}

void Fly(Settling& s) {
    VehicleDcb& aircraft = s.vehicle;
    const int32_t deepest = aircraft.tumbling || s.axes.up.z < 0 ? s.Deepest(kCarProbes) : -1;
    contact_NoteTouchdown(aircraft, deepest);
    for (int wheel = 0; wheel < 4; ++wheel) contact_HangSpring(aircraft, wheel);

    const bool lies = (aircraft.tumbling && aircraft.tumble_ground) || aircraft.crashed;
    if (lies) aircraft.loc.pos.z += deepest;
    aircraft.flags.SetIf(!lies, kAirborne);
    aiveh_AttitudeResponse(aircraft, s.corners, s.body, nullptr);
    aiveh_TakeAngles(aircraft, s.body);
}

void SpringGear(Settling& s) {
    const int32_t least = std::ranges::min(std::span(s.depth).first(4));
    for (int wheel = 0; wheel < 4; ++wheel) {
        const bool sprung = s.physics.spring != 0;
        if (sprung) contact_LoadSpring(s, wheel, least);
        if (sprung) contact_WorkSpring(s, wheel);
        s.corners[wheel].z += s.depth[wheel];
    }
}

// A client does as the host's flag says.
void FollowHostsFlag(Settling& s) {
    VehicleDcb& aircraft = s.vehicle;
    if (!aircraft.flags.Has(kRigidBody)) {
        if (aircraft.crashed || (aircraft.tumbling && s.axes.up.z < kFallenOverBelow))
            s.Reorient(aiveh_Upright(aircraft));
    } else if (!aircraft.tumbling && !aircraft.crashed) {
        contact_Topple(s, {0, 3}, kNudge, aiveh_AxesOf(s.body).up);
    }
}

void Stand(Settling& s) {
    VehicleDcb& aircraft = s.vehicle;
    const ContactDepths touching = s.Depths();
    const int32_t deepest = aircraft.tumbling || aircraft.crashed || s.axes.up.z < 0 ? s.Deepest(kCarProbes) : -1;
    if (aircraft.tumbling && !aircraft.crashed && aircraft.flags.Has(kAirborne)) {
        aircraft.tumble_ground = 1;
        aiveh_ResetBlend(aircraft);
    }
    aircraft.flags.Clear(kAirborne);
    if (aircraft.crashed && s.axes.up.z < 0) {
        aircraft.loc.pos.z += deepest;
        return;
    }
    const bool side_down = (s.Touches(0) && s.Touches(3)) || (s.Touches(1) && s.Touches(2));
    SpringGear(s);

    const std::optional<int32_t> height = aiveh_AttitudeResponse(aircraft, s.corners, s.body, &touching);
    aiveh_TakeAngles(aircraft, s.body);
    const bool upright = !aircraft.tumbling && s.axes.up.z > 0;
    if (upright && !aircraft.crashed && height) {
        aircraft.vel.z = std::min(aircraft.vel.z, 0);
        aircraft.loc.pos.z = *height;
    } else {
        aircraft.loc.pos.z += deepest;
    }
    if (upright && side_down) {
        aircraft.hard_landing = aircraft.tumble_ground = 0;
        aircraft.wheel_air = {};
    }
    FollowHostsFlag(s);
}

}  // namespace

void aiveh_AircraftContact(VehicleDcb& aircraft) {
    contact_Tidy(aircraft);
    if (contact_IsParked(aircraft, kRestingFall) && !aircraft.holder && !contact_HasFallingCorner(aircraft))
        return Rest(aircraft);
    if (!aircraft.graphic) return;

    Settling s = contact_Begin(aircraft, INT32_MAX);
    contact_AddCarProbes(s);
    contact_Collide(s, kRules);
    contact_CrossWaterline(s, 4, s.wheel_height, s.spheres[0].radius / 2);
    aircraft.on_ground = StandsOnGear(s);
    aiveh_ClearForces(aircraft, s.corners);
    FollowTumble(s);
    NoteWheelsInTheAir(s);

    aircraft.spring_energy = std::max(aircraft.spring_energy, 0);
    const bool any_touches = s.Deepest(kCarProbes) > 0;
    s.AnyWheelDown() ? Stand(s) : Fly(s);

    aiveh_CalmSprings(aircraft, 4);
    if (any_touches) contact_RightUnlessTumbling(s);
    contact_Finish(aircraft);
}
