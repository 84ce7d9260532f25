// vehicles/contact/bike.cpp
//
// A motorbike's corners stand upright. While it is ridden, `tumble_ground` says that it leans.
#include "terrain/sky/env_def.h"
#include "vehicles/body/emitters.h"
#include "vehicles/body/noises.h"
#include "vehicles/body/springs.h"
#include "vehicles/contact/dynamics.h"
#include "vehicles/contact/settling.h"
#include "vehicles/crew.h"
#include "vehicles/damage.h"
#include "vehicles/recoil.h"

using enum DcbFlag;
using enum CornerLayout;

namespace {

enum BikeProbe { kFront, kRear, kTail, kNose, kMiddle, kRider, kBikeProbes };

constexpr double kLightness = 0.1;  // of the damage that a car would take
constexpr CollisionRules kRules = {
    [](const Settling& s, bool fatal) { return contact_CrashDamage(s, fatal) * kLightness; }, 4, kRider};

constexpr int32_t kRestingFall = 300;
constexpr int32_t kFall = 100;
constexpr int32_t kLyingTilt = 0xA000;  // the z of its left axis
constexpr int32_t kSteepNose = kFixOne / 2;
constexpr int32_t kHeadOn = -57070;  // the cosine between a wall's push and its way

// Speeds.
constexpr int32_t kBeheadsFrom = 26370, kKillsFrom = 21975, kDentsFrom = 19045, kBrakesFrom = 17580;
constexpr int32_t kDentDamage = 20;
constexpr int32_t kLoopsFrom = 20480, kNosedivesFrom = 16384;  // rising or falling
constexpr int32_t kComesToRest = 0x2000, kSpinsOn = 0x1000, kCreeping = 256;

constexpr int32_t kWheelieLift = 50, kWheelieTicks = 10;
constexpr int32_t kFallPush = 5000, kSlowFallPush = 4000;
constexpr int32_t kRestSpin = math_Degrees(2), kRestSpinLoss = 298261;

void AddProbes(Settling& s) {
    const FixVec3 size = s.box.max - s.box.min;
    const int32_t radius = (size.z >> 1) - 0x4000;
    const int32_t y = s.box.min.y + (size.y >> 1), wheels_y = (s.footprint.min_y + s.footprint.max_y) >> 1;
    s.track = s.footprint.max_y - s.footprint.min_y - 2 * radius;
    s.wheelbase = s.footprint.max_x - s.footprint.min_x - 2 * radius;
    contact_AddProbe(s, {s.footprint.max_x - radius, wheels_y, s.box.min.z + radius + s.vehicle.wheel_offset[kFront]},
                     radius);
    contact_AddProbe(s, {s.footprint.min_x + radius, wheels_y, s.box.min.z + radius + s.vehicle.wheel_offset[kRear]},
                     radius);
    for (const int32_t quarters : {1, 3, 2})
        contact_AddProbe(s, {s.box.min.x + (quarters * size.x >> 2), y, s.box.min.z + 2 * radius}, radius);
    contact_AddProbe(s, {s.box.min.x + (size.x >> 1), y, s.box.min.z + 3 * radius}, radius);
}

void Lean(Settling& s) {
    VehicleDcb& bike = s.vehicle;
    if (!bike.tumbling) bike.tumble_ground = 0;
    if (!bike.tumbling && !bike.crashed && !bike.flags.Has(kAirborne)) aiveh_LeanBike(bike, s.axes.left.z);
    if (!bike.tumble_ground) bike.spin.pitch = bike.spin.roll = 0;
}

void FindFooting(Settling& s) {
    VehicleDcb& bike = s.vehicle;
    const bool upright = math_Abs(s.axes.left.z) < kLyingTilt && s.axes.up.z > kUprightFrom && !bike.tumbling;
    bike.on_ground = upright && s.Touches(kRear) && bike.rear_ticks > 1;
    if (bike.on_ground) bike.front_ticks = s.Touches(kFront) ? bike.front_ticks + 1 : 0;
}

void CountFalls(Settling& s) {
    VehicleDcb& bike = s.vehicle;
    const bool falls = contact_HasFallingCorner(bike) || s.axes.up.z >= 0;
    // While it does not stand, even a wheel that touches falls, on purpose.
    for (const int wheel : {kFront, kRear})
        bike.wheel_air[wheel] += (bike.on_ground ? !s.Touches(wheel) : falls) ? kFall : 0;
}

void Unsettle(VehicleDcb& bike) { bike.unsettled = bike.unsettled || !bike.tumbling; }

void HitWall(Settling& s) {
    VehicleDcb& bike = s.vehicle;
    if (s.contacts.at_wall == 0) return;
    FixVec3 push = {};
    for (int probe = 0; probe < kBikeProbes; ++probe)
        push += s.contacts.at_wall >> probe & 1 ? s.contacts.push[probe] : FixVec3{};
    const int32_t speed = math_Length(bike.vel);
    if (speed > kBrakesFrom) bike.speed >>= 1;
    if (!NetGame.is_host || math_Dot(math_NormalizeFixed(push), math_NormalizeFixed(bike.vel)) >= kHeadOn) return;

    if ((s.contacts.at_wall >> kRider & 1) && speed > kBeheadsFrom) {
        aiveh_KillOccupants(bike);
        if (s.Touches(kFront) || s.Touches(kRear)) Unsettle(bike);
    } else if (speed > kFatalSpeed) {
        aiveh_Destroy(bike);
    } else if (speed > kKillsFrom) {
        aiveh_KillOccupants(bike);
    } else if (speed > kDentsFrom) {
        aiveh_WearDown(bike, kDentDamage);
    }
}

void LiftFront(Settling& s, int32_t distance) {
    for (const int corner : {0, 3}) aiveh_PushCorner(s.vehicle, corner, distance, s.axes.up);
    aiveh_ClearForces(s.vehicle, s.corners, kStanding);
}

// Falling over

void FallOver(VehicleDcb& bike) {
    if (NetGame.is_host) bike.flags.Set(kRigidBody);
    if (!bike.flags.Has(kRigidBody)) return;
    bike.tumbling = 1;
    bike.tumble_ground = bike.hard_landing = 0;
    aiveh_EjectRiders(bike);
}

// Whatever is off the ground is pushed over to the side, until it lies.
void TumbleOnGround(Settling& s, const ContactDepths& touching) {
    VehicleDcb& bike = s.vehicle;
    const int32_t speed = math_Abs(bike.speed);
    const bool dug_in = touching[kFront] > kFallStep && touching[kRear] > kFallStep;
    if (dug_in || touching[kMiddle] > 0 || touching[kRider] > kLongFall) bike.wheelie = 0;
    aiveh_ResetBlend(bike);
    if (!bike.tumble_rest && std::min({touching[kFront], touching[kRear], touching[kMiddle]}) > 0 &&
        speed < kComesToRest) {
        bike.tumble_rest = 1;
        bike.spin_rate = speed > kSpinsOn ? kRestSpin : 0;
    }
    if (bike.tumble_rest) {
        s.body = math_MatRotateAngles(s.body, 0, bike.spin_rate, 0);
        bike.spin_rate = std::max(bike.spin_rate - kRestSpinLoss, 0);
        return;
    }

    const int32_t push = speed <= kCreeping ? kSlowFallPush : kFallPush;
    if (bike.wheelie) {
        LiftFront(s, push);
        aiveh_ApplyBlend(bike, s.body);
    }
    const int first = touching[kRider] > 2 * kFallStep || s.axes.up.z < 0 ? 0 : 2;
    for (const int corner : {first, first + 1}) {
        if (touching[corner] == 0) aiveh_PushCorner(bike, corner, push, s.axes.left);
    }
    aiveh_ClearForces(bike, s.corners, kStanding);
    aiveh_ApplyBlend(bike, s.body);
}

// Sets its orientation, and answers the height at which it rides.
int32_t aiveh_BikeFall(Settling& s, const ContactDepths& touching) {
    VehicleDcb& bike = s.vehicle;
    if (bike.tumbling && bike.tumble_ground) {
        TumbleOnGround(s, touching);
        return bike.loc.pos.z;
    }
    int32_t height = bike.loc.pos.z;
    if (bike.tumbling) {
        if (bike.wheelie) LiftFront(s, kFallPush);
    } else if (bike.unsettled) {
        FallOver(bike);
    } else if (s.corners[0] != s.corners[1]) {
        const FixVec3 up =
            math_NormalizeFixed(aiveh_Cross(math_NormalizeFixed(s.corners[0] - s.corners[1]), s.axes.left));
        s.body = aiveh_MatrixOf({math_NormalizeFixed(aiveh_Cross(s.axes.left, up)), s.axes.left, up});
        height = static_cast<int32_t>((int64_t{s.corners[0].z} + s.corners[1].z) / 2);
    }
    if (bike.tumble_ground && !bike.tumbling) s.body = math_MatRotateAngles(s.body, 0, bike.spin.pitch, bike.spin.roll);
    aiveh_ApplyBlend(bike, s.body);
    return height;
}

// On its wheels

void TouchDown(Settling& s) {
    VehicleDcb& bike = s.vehicle;
    if (bike.flags.Has(kAirborne) && !bike.wheelie_lift) aiveh_ResetBlend(bike);
    const bool level_again = s.Touches(kFront) && s.Touches(kRear) && bike.front_ticks >= kWheelieTicks;
    if (bike.wheelie && level_again && !bike.tumbling && !bike.wheelie_lift) {
        bike.wheelie = 0;
        aiveh_ResetBlend(bike);
    }
    const int32_t climb = math_Abs(bike.vel.z), nose = s.axes.forward.z;
    if (bike.wheelie && (s.axes.up.z < 0 || (climb > kLoopsFrom && nose > kSteepNose))) Unsettle(bike);
    if (climb > kNosedivesFrom && nose < -kSteepNose) Unsettle(bike);
    bike.flags.Clear(kAirborne);
    if (bike.tumbling) bike.tumble_ground = 1;

    if (s.Touches(kRear) && bike.hand_brake &&
        (bike.ai->want_speed != 0 || (bike.speed != 0 && bike.slide_dir == FixVec3{}))) {
        // Never uphill, on purpose. A car's is never downhill.
        bike.slide_dir = math_NormalizeFixed({s.axes.forward.x, s.axes.forward.y, std::min(nose, 0)});
    }
}

void SpringWheels(Settling& s) {
    const int32_t least = std::min(s.depth[kFront], s.depth[kRear]);
    for (const int wheel : {kFront, kRear}) {
        const bool sprung = s.physics.spring != 0;
        if (sprung && !s.Touches(wheel) && !s.vehicle.wheelie_lift) contact_DropCorner(s, wheel, kFall);
        if (sprung && !(s.Touches(wheel) && contact_LoadSpringByFall(s, wheel))) contact_LoadSpring(s, wheel, least);
        if (sprung) contact_WorkSpring(s, wheel);
        s.corners[wheel].z += s.depth[wheel];
    }
}

void Ride(Settling& s, const ContactDepths& touching) {
    VehicleDcb& bike = s.vehicle;
    const int32_t deepest = bike.tumbling || bike.crashed || s.axes.up.z < 0 ? s.Deepest(kRider) : -1;
    TouchDown(s);
    if (!bike.crashed) SpringWheels(s);
    const int32_t height = aiveh_BikeFall(s, touching);
    aiveh_TakeAngles(bike, s.body, bike.crashed || bike.wheelie || s.axes.up.z < 0);
    if (bike.tumbling || bike.crashed || s.axes.up.z <= 0) {
        bike.loc.pos.z += deepest;
    } else {
        bike.vel.z = std::min(bike.vel.z, 0);
        bike.loc.pos.z = height;
        for (int wheel = kFront; wheel <= kRear && (bike.hand_brake || bike.slide_dir != FixVec3{}); ++wheel) {
            aiveh_DropWheel(bike, wheel, s.contacts.clearance[wheel]);
        }
    }
    if (bike.crashed) return;

    for (const int wheel : {kFront, kRear}) {
        if (touching[wheel] > 0) bike.wheel_air[wheel] = 0;
    }
    if (touching[kFront] > 0 && touching[kRear] > 0) {
        bike.hard_landing = 0;
        if (bike.vel.z < 0) bike.vel.z -= bike.vel.z >> 1;
    }
    if (bike.flags.Has(kRigidBody) && !bike.tumbling) contact_Topple(s, {2, 3}, 2, aiveh_AxesOf(s.body).left);
}

// In a long jump the front wheel sinks, until the nose points a little down.
void Fly(Settling& s, const ContactDepths& touching) {
    constexpr int32_t kLowestNose = -4096, kTakeOffTicks = 16, kLevelFlight = 5 * kFall;
    VehicleDcb& bike = s.vehicle;
    if (bike.wheelie && (s.Touches(kTail) || s.Touches(kNose) || s.Touches(kRider))) Unsettle(bike);
    const int32_t deepest = bike.tumbling || s.axes.up.z < 0 ? s.Deepest(kRider) : -1;
    if (deepest > 0 && bike.tumbling) bike.tumble_ground = 1;

    auto& air = bike.wheel_air;
    for (const int wheel : {kFront, kRear}) {
        contact_HangSpring(bike, wheel);
        if (s.axes.forward.z <= kLowestNose && bike.air_ticks >= kTakeOffTicks) continue;
        const int32_t fall = std::max(air[wheel] - kFall, 0) * 3 / 2;
        if (air[kFront] >= kLevelFlight && math_Abs(air[kFront] - air[kRear]) < kLevelFlight) air[kRear] = 0;
        if (!bike.wheelie_lift) s.corners[wheel].z -= fall;
    }
    if ((bike.tumbling && bike.tumble_ground) || bike.crashed) bike.loc.pos.z += deepest;
    bike.flags.Set(kAirborne);
    aiveh_BikeFall(s, touching);
    aiveh_TakeAngles(bike, s.body, true);
    bike.rear_ticks = 0;
}

}  // namespace

void aiveh_BikeDynamics(VehicleDcb& bike) {
    contact_Tidy(bike);
    if (contact_IsParked(bike, kRestingFall) && !bike.tumbling) {
        contact_UndoFall(bike);
        if (bike.ai->want_speed == 0) return;
    }
    if (!bike.graphic) return;

    Settling s = contact_Begin(bike, 100);
    AddProbes(s);
    contact_Collide(s, kRules);
    s.corners = aiveh_GetCorners(bike, s.axes, s.track, s.wheelbase, kStanding);
    contact_CrossWaterline(s, 2, 0, 0);
    Lean(s);
    FindFooting(s);
    contact_Land(s, 2, kRider, (s.physics.mass <= 3 ? 0.005 : 0.025) * kLightness * (s.axes.up.z > 0 ? 0.5 : 1));
    CountFalls(s);
    contact_LandOnRoof(s, 2, kTail);
    contact_BurnDown(bike);
    contact_Burn(bike, kSmallFire, bike.def->hit_points >> 2);
    HitWall(s);

    bike.spring_energy = std::max(bike.spring_energy, 0);
    if (bike.crashed || (bike.flags.Has(kAirborne) && env_IsUnderWater(bike.loc.pos.z))) bike.wheel_air = {};
    if (!bike.tumbling) bike.wheelie&& bike.wheelie_lift ? LiftFront(s, kWheelieLift) : aiveh_ResetBlend(bike);
    const ContactDepths touching = s.Depths();
    s.Touches(kFront) || s.Touches(kRear) ? Ride(s, touching) : Fly(s, touching);

    aiveh_CalmSprings(bike, 2);
    if (touching[kRear] > 0 && bike.rear_ticks < INT32_MAX) ++bike.rear_ticks;
    const int32_t rise = math_NormalizeFixed(bike.loc.pos - bike.prev_loc.pos).z;
    bike.travel_dir = math_NormalizeFixed({s.axes.forward.x, s.axes.forward.y, rise});
    contact_AnnounceTumble(bike, bike.tumbling || bike.crashed);
    if (std::ranges::max(touching) > 0) contact_RightUnlessTumbling(s);
    contact_DipSlide(bike);
    contact_Finish(bike);
}
