// vehicles/contact/boat.cpp
//
// Each corner of the hull is given the height that it should have, and the boat is laid on them. `spring_energy` is the
// height of its bobbing, and `tumble_ground` says that it banks.
#include "terrain/sky/env_def.h"
#include "vehicles/body/emitters.h"
#include "vehicles/body/noises.h"
#include "vehicles/body/springs.h"
#include "vehicles/contact/dynamics.h"
#include "vehicles/contact/settling.h"
#include "vehicles/damage.h"

using enum DcbFlag;

namespace {

constexpr int32_t kRestingFall = 500;
constexpr int32_t kCrashDamage = 100;
constexpr int32_t kMostBobbing = 352;
constexpr float kBottomOfSwell = 4.71f;
constexpr int32_t kIdleSpeed = 100;
constexpr int32_t kBanksFrom = 0x2001;  // a speed
constexpr int32_t kSinkingBack = 500;   // in a tick, without power
constexpr int32_t kSlowLift = 250;

// These are the z of an axis.
constexpr int32_t kHeeled = 0x2000;
constexpr int32_t kListing = 240;
constexpr int32_t kLevel = 5;
constexpr int32_t kBowUp = 100;

constexpr int32_t kListingRate = kOneDegree / 5;

constexpr CollisionRules kRules = {
    [](const Settling&, bool fatal_speed) { return fatal_speed ? 1.0 * kCrashDamage : 0; }, 0, kCarProbes};

struct Hull {
    int32_t draught;
    int32_t slow_lift, planing_lift;  // of the bow, in a tick
    int32_t planing_speed;
    int32_t highest_bow, lowest_bow;  // it nods between these
    std::array<int32_t, 4> immersion;
};

Hull HullOf(const Settling& s) {
    VehiclePhysics& physics = s.vehicle.def->physics;
    physics.lean = std::clamp(physics.lean, 0, 30);
    physics.lean_velocity = std::clamp(physics.lean_velocity, 0, 20);
    for (int32_t* value : {&physics.pitch, &physics.pitch_velocity, &physics.bob}) *value = std::clamp(*value, 0, 10);

    const int32_t radius = s.spheres[0].radius;
    const bool heeled = physics.mass > 1 && math_Abs(s.axes.left.z) > kHeeled;
    const int32_t lift = math_Trunc(physics.pitch_velocity * 0.004 * radius);
    Hull hull = physics.mass > 1 ? Hull{radius, lift / 2, heeled ? kSlowLift : lift, 20000}
                                 : Hull{math_Trunc(radius * 0.65), kSlowLift, physics.pitch_velocity * 100, 10000};
    hull.highest_bow = math_Trunc(physics.pitch * (heeled ? 40.96 : 409.6));
    hull.lowest_bow = math_Trunc(hull.highest_bow * (1 - physics.bob * 0.1));
    for (int i = 0; i < 4; ++i) hull.immersion[i] = EnvDef.water_level + radius - s.spheres[i].centre.z;
    return hull;
}

bool IsAtRest(const VehicleDcb& boat) {
    const FixVec3 moved = boat.loc.pos - boat.prev_loc.pos;
    return contact_IsStill(boat, kRestingFall) && moved.x == 0 && moved.y == 0 && math_Abs(moved.z) < kRestingFall;
}

// A boat's speed follows from its velocity, which must lose what the speed loses: else it hammers on a quay.
void Collide(Settling& s) {
    VehicleDcb& boat = s.vehicle;
    const int32_t speed = boat.speed;
    const FixVec3 ahead = aiveh_Flat(s.axes.forward);
    contact_Collide(s, kRules);
    const FixVec3 lost = math_Scale(ahead, speed - boat.speed);
    boat.vel -= {lost.x, lost.y, 0};
}

void FollowCapsizing(Settling& s) {
    VehicleDcb& boat = s.vehicle;
    const bool down = !boat.flags.Has(kAirborne);
    if (down && s.axes.up.z < 0) boat.crashed = 1;
    contact_AnnounceTumble(boat, boat.crashed && !(down && s.axes.up.z > 0));
    contact_Burn(boat, aiveh_VesselFire(boat), boat.def->hit_points >> 2);
    // One that has capsized and then lies upright is turned over again, on purpose: so it lies on every machine.
    if (boat.flags.Has(kRigidBody) && s.axes.up.z > 0) s.Reorient(aiveh_SetOnRoof(boat));
    contact_RightUnlessTumbling(s);
}

// Under power the bow rises to its limit, sinks a little, and rises again.
void RaiseBow(Settling& s, const Hull& hull) {
    VehicleDcb& boat = s.vehicle;
    if (boat.speed <= 0 || hull.slow_lift <= 0 || hull.planing_lift <= 0 || !boat.flags.Has(kInWater)) return;
    boat.powered = boat.ai->want_speed > 0;
    if (!boat.powered) return;

    boat.wheel_air[0] = boat.wheel_air[1] = 0;
    int32_t lift = 0;
    if (boat.bow_high) {
        boat.bow_high = s.axes.forward.z >= hull.lowest_bow;
        lift = boat.bow_high ? -hull.planing_lift : 0;
    } else if (s.axes.forward.z > hull.highest_bow) {
        boat.bow_high =
            math_FlatLength(boat.loc.pos - boat.prev_loc.pos) / kKmPerHour > boat.ai->want_speed / kKmPerHour / 2;
    } else {
        lift = boat.speed < hull.planing_speed ? hull.slow_lift : hull.planing_lift;
    }
    s.corners[0].z += lift;
    s.corners[1].z += lift;
}

void Bank(Settling& s) {
    VehicleDcb& boat = s.vehicle;
    const int32_t tilt = s.axes.left.z;
    if (boat.powered && boat.flags.Has(kInWater) && boat.speed >= kBanksFrom) {
        aiveh_LeanSteer(boat, tilt);
        boat.wheel_air = {};
        return;
    }
    boat.bank_span = 0;
    if (boat.powered) {
        boat.spin.roll = math_Abs(tilt) <= kListing ? 0 : tilt > 0 ? kListingRate : -kListingRate;
        boat.tumble_ground = 0;
    } else if (!boat.bobbing) {
        for (FixVec3& corner : s.corners) corner.z -= kSinkingBack;
        boat.tumble_ground = 0;
        boat.wheel_air = {};
    }
}

void LetCornerFall(Settling& s, int corner) {
    s.corners[corner].z += std::min(kFallStep - s.vehicle.wheel_air[corner], 0);
}

void Float(Settling& s) {
    s.vehicle.loc.pos.z = aiveh_AttitudeResponseTilt(s.vehicle, s.corners, s.body).value_or(s.vehicle.loc.pos.z);
    aiveh_TakeAngles(s.vehicle, s.body);
}

void RunAground(Settling& s, const Hull& hull) {
    VehicleDcb& boat = s.vehicle;
    boat.flags.Clear(kAirborne);
    boat.tumble_ground = 0;
    boat.spin.roll = boat.vel.z = 0;
    for (int i = 0; i < 4; ++i) {
        const bool afloat = hull.immersion[i] > hull.draught;
        if (afloat && s.depth[i] <= hull.immersion[i]) {
            s.corners[i].z += hull.immersion[i] - hull.draught;
        } else {
            s.corners[i].z += s.depth[i] != 0 ? s.depth[i] : kFallStep - boat.wheel_air[i];
        }
    }
    Float(s);
    boat.wheel_air = {};
}

// Answers how far the swell has lifted it.
int32_t Bob(Settling& s) {
    VehicleDcb& boat = s.vehicle;
    const bool level = math_Abs(s.axes.forward.z) < kLevel && math_Abs(s.axes.left.z) < kLevel;
    const bool idles = boat.speed < kIdleSpeed && boat.flags.Has(kInWater) && level;
    if (idles && !boat.bobbing) boat.wheel_springs[0].phase = kBottomOfSwell;
    boat.bobbing = idles;
    const int32_t swell = idles ? aiveh_Bob(boat) : 0;
    for (FixVec3& corner : s.corners) corner.z += swell;
    return swell;
}

void Buoy(Settling& s, const Hull& hull, int32_t draught) {
    s.vehicle.vel.z = std::max(s.vehicle.vel.z, 0);
    s.vehicle.flags.Clear(kAirborne);
    for (int i = 0; i < 4; ++i) {
        if (hull.immersion[i] < draught) {
            LetCornerFall(s, i);
        } else {
            s.corners[i].z += hull.immersion[i] - draught;
            s.vehicle.wheel_air[i] = 0;
        }
    }
    Float(s);
}

// Without power its two lowest corners stay where they are, so that the raised end comes down.
void RideHigh(Settling& s, const Hull& hull) {
    VehicleDcb& boat = s.vehicle;
    const bool in_water = boat.flags.Has(kInWater);
    if (in_water && boat.ai->want_speed <= 0) {
        std::array deepest_first = {0, 1, 2, 3};
        std::ranges::stable_sort(deepest_first, std::greater(), [&](int corner) { return hull.immersion[corner]; });
        for (const int corner : std::span(deepest_first).first(s.axes.forward.z < kBowUp ? 4 : 2))
            boat.wheel_air[corner] = 0;
    }
    for (int i = 0; i < 4; ++i) LetCornerFall(s, i);
    if (!in_water) boat.flags.Set(kAirborne);

    const std::optional<int32_t> height = aiveh_AttitudeResponse(boat, s.corners, s.body, nullptr);
    aiveh_TakeAngles(boat, s.body);
    if (in_water && height) boat.loc.pos.z = *height;
}

}  // namespace

void aiveh_BoatDynamics(VehicleDcb& boat, Amphibious amphibious) {
    contact_Tidy(boat);
    if (!boat.graphic || (IsAtRest(boat) && !contact_HasFallingCorner(boat))) {
        const int32_t up = boat.graphic ? contact_UndoFall(boat) : aiveh_AxesOf(boat).up.z;
        boat.on_ground = up > kUprightFrom && !boat.tumbling;
        return contact_AnnounceTumble(boat, boat.crashed);
    }

    Settling s = contact_Begin(boat, 100);
    contact_AddCarProbes(s);
    const Hull hull = HullOf(s);
    const int32_t radius = s.spheres[0].radius;
    boat.spring_energy = std::min(radius / 16, kMostBobbing);
    Collide(s);
    contact_CrossWaterline(s, 4, s.wheel_height,
                           amphibious == Amphibious::kYes ? radius / 2 : math_Trunc(radius * 0.9));
    FollowCapsizing(s);

    for (int i = 0; i < 4; ++i) {
        if (!s.Touches(i) && hull.immersion[i] <= hull.draught) boat.wheel_air[i] += kFallStep;
    }
    RaiseBow(s, hull);
    Bank(s);
    if (s.AnyWheelDown()) {
        RunAground(s, hull);
    } else {
        const int32_t draught = hull.draught - Bob(s);
        std::ranges::max(hull.immersion) > draught ? Buoy(s, hull, draught) : RideHigh(s, hull);
    }
    contact_RightUnlessTumbling(s);
    boat.air_ticks = boat.flags.Has(kAirborne) ? boat.air_ticks + 1 : 0;
}
