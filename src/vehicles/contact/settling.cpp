// vehicles/contact/settling.cpp
#include "vehicles/contact/settling.h"

#include "code/objects/frames.h"
#include "effects/effect_instance.h"
#include "effects/stock_effects.h"
#include "render/models/gpm_model.h"
#include "server/objects.h"
#include "session/session.h"
#include "terrain/sky/env_def.h"
#include "vehicles/body/emitters.h"
#include "vehicles/body/noises.h"
#include "vehicles/body/springs.h"
#include "vehicles/damage.h"
#include "vehicles/drive/drive.h"
#include "vehicles/recoil.h"
#include "vehicles/unit_type.h"
#include "vehicles/wreck.h"

using enum DcbFlag;

namespace {

constexpr int32_t kWakefulTicks = 200;
constexpr uint32_t kLooksAgainEvery = 64;
constexpr int32_t kAudibleCrash = 2344;  // speeds, like the next four
constexpr int32_t kAudibleLanding = 3000;
constexpr int32_t kHarmfulLanding = 15000;
constexpr int32_t kDeadlyLanding = 100000;
constexpr int32_t kBouncesFrom = 0x1001;
constexpr int32_t kFlipsFrom = 0x7000;  // rising or falling
constexpr int32_t kOffCentre = kFixOne / 2;
constexpr int32_t kLandingGraceTicks = 10;
constexpr int32_t kBurnPerTick = 5;
constexpr int32_t kSwingsBelow = 2000;  // a fall of any corner that keeps the springs from swinging
constexpr int32_t kOverflowEnergy = 0x1000000;

int32_t Now() { return static_cast<int32_t>(gameTick); }

// Of what moves two vehicles, the part that the one of `mass` makes the other take.
int32_t Share(int32_t value, int64_t mass, int64_t other_mass) {
    return mass + other_mass != 0 ? static_cast<int32_t>(value * mass / (mass + other_mass)) : 0;
}

int32_t OwnShare(const Settling& s, const DCB* obstacle, int32_t value) {
    return aiveh_IsLighter(obstacle, s.vehicle) ? Share(value, obstacle->def->physics.mass, s.physics.mass) : value;
}

void Shove(const Settling& s, DCB& other) {
    const FixVec3 closing = s.vehicle.vel - other.vel;
    const auto share = [&](int32_t speed) { return Share(speed, s.physics.mass, other.def->physics.mass); };
    const FixVec3 passed = {share(closing.x), share(closing.y), share(closing.z)};
    other.vel += math_ShiftRight(passed + passed + passed, 2);
    other.loc.pos += math_ShiftRight(passed, 2);
}

FixVec3 SidewaysPush(const Settling& s, size_t probes) {
    FixVec3 sum = {};
    for (const FixVec3& push : std::span(s.contacts.push).first(probes)) sum += {push.x, push.y, 0};
    return sum;
}

// In the way that it goes, it keeps no more speed than both have after the blow: else two cars that meet drive on
// through each other.
void LoseImpact(Settling& s, const DCB& other, size_t probes) {
    VehicleDcb& vehicle = s.vehicle;
    const FixVec3 way_out = math_NormalizeFixed(SidewaysPush(s, probes));
    const int32_t closing = std::max(-math_Dot(vehicle.vel - other.vel, way_out), 0);
    const int32_t change =
        math_MulFixRound(math_Dot(way_out, s.axes.forward), Share(closing, other.def->physics.mass, s.physics.mass));
    const bool goes_ahead = vehicle.speed > 0;
    if ((change < 0) != goes_ahead) return;
    vehicle.speed = goes_ahead ? std::max(vehicle.speed + change, 0) : std::min(vehicle.speed + change, 0);
}

void CatchCorner(Settling& s, const CollisionRules& rules) {
    const auto pushes = std::span(s.contacts.push).first(rules.steering);
    const auto hardest = std::ranges::max_element(pushes, {}, math_FlatLength);
    const FixVec3 lever = s.spheres[hardest - pushes.begin()].centre - s.vehicle.loc.pos;
    if (math_FlatLength(lever) <= kOffCentre) return;
    if (rules.swings) {
        s.vehicle.spin.yaw +=
            OwnShare(s, s.contacts.obstacle, math_Bearing(lever + *hardest) - math_Bearing(lever)) / 4;
    } else if (!s.contacts.obstacle) {
        s.vehicle.speed /= 4;
    }
}

void Crash(Settling& s, const CollisionRules& rules) {
    VehicleDcb& vehicle = s.vehicle;
    const int32_t speed = math_Length(vehicle.vel);
    if (rules.damage && aiveh_IsFragile(vehicle)) {
        const bool fatal = speed > kFatalSpeed && math_Length(vehicle.loc.pos - vehicle.prev_loc.pos) > kFatalSpeed;
        if (aiveh_UnitType(vehicle) != UnitType::kHelicopter) {
            aiveh_Hurt(vehicle, rules.damage(s, fatal));
        } else if (fatal) {
            aiveh_Destroy(vehicle);
        }
    }
    if (speed > kAudibleCrash && aiveh_Latch(vehicle, Noise::kCrash)) {
        aiveh_Play(vehicle, SoundSlotNamed("SSAudio3"), "IMP_DEBMED_LAND");
        DCB* obstacle = s.contacts.obstacle;
        if (obstacle && dcb_IsVehicle(*obstacle)) LoseImpact(s, *obstacle, rules.steering);
        if (aiveh_IsLighter(obstacle, vehicle)) Shove(s, *obstacle);
    }
    CatchCorner(s, rules);
}

// Several probes may ask for the same way out, so it tests again from there and goes no further than it must.
void PushOut(Settling& s, const CollisionRules& rules) {
    FixVec3 way = SidewaysPush(s, rules.all_push ? s.count : rules.steering);
    const ProbeContacts first = s.contacts;
    for (HullSphere& sphere : s.spheres) sphere.centre += way;
    s.contacts = aiveh_ProbeContacts(s.vehicle, std::span(s.spheres).first(s.count), rules.wheels);
    s.contacts.at_wall |= first.at_wall;

    const bool still_in = s.contacts.slope != Slope::kGentle;
    const DCB* obstacle = rules.all_push ? s.contacts.obstacle : first.obstacle;
    const auto settle = [&](int32_t before, int32_t after) {
        return OwnShare(s, obstacle, !still_in ? before : rules.swings ? before + (after >> 1) : (before + after) >> 1);
    };
    const FixVec3 more = SidewaysPush(s, rules.steering);
    s.vehicle.loc.pos += {settle(way.x, more.x), settle(way.y, more.y), 0};
    for (size_t i = 0; i < s.count; ++i) s.depth[i] = settle(s.depth[i], s.contacts.push[i].z);
}

void Splash(VehicleDcb& vehicle, FixVec3 where) {
    const bool falls = vehicle.flags.Has(kAirborne);
    where.z = EnvDef.water_level;
    ptl_SpawnEffectAt(where, falls ? ptl_StockEffect("Effect_SmlSplash") : ptl_StockEffect("Effect_sboatwake"),
                      &vehicle, FixVec3{0, 0, -kFixOne / 2});
    if (falls ? sfx_NamedSound("BODYWATER1") : sfx_NamedSound("SURFACE_WTR"))
        server_SendObjectInfo(falls ? "BODYWATER1" : "SURFACE_WTR", where);
}

bool AllFellMoreThan(const VehicleDcb& vehicle, size_t wheels, int32_t fall) {
    return std::ranges::min(std::span(vehicle.wheel_air).first(wheels)) > fall;
}

bool Bounce(VehicleDcb& vehicle, int32_t most) {
    if (!vehicle.flags.Has(kAirborne)) return false;
    const bool bounces = math_Abs(vehicle.vel.z) >= kBouncesFrom && !vehicle.crashed;
    vehicle.vel.z = bounces ? std::min(math_Abs(vehicle.vel.z) / 2, most) : 0;
    return bounces;
}

}  // namespace

void Settling::Reorient(const FixMatrix& orientation) {
    body = orientation;
    axes = aiveh_AxesOf(body);
    corners = aiveh_GetCorners(vehicle, axes, track, wheelbase);
}

int32_t Settling::Deepest(size_t among) const { return std::max(std::ranges::max(std::span(depth).first(among)), -1); }

ContactDepths Settling::Depths() const {
    ContactDepths depths;
    std::copy_n(depth.begin(), depths.size(), depths.begin());
    return depths;
}

void contact_Tidy(VehicleDcb& vehicle) {
    if (vehicle.hit_points <= vehicle.def->critical_drain) aiveh_StopEffect(vehicle.effect);
    if (Now() - vehicle.active_tick > kWakefulTicks) vehicle.flags.Clear(kKeptAwake);
}

bool contact_IsStill(const VehicleDcb& vehicle, int32_t fall) {
    const bool moves = (vehicle.vel.x | vehicle.vel.y | vehicle.speed | vehicle.spin.yaw | vehicle.spin.pitch |
                        vehicle.spin.roll) != 0;
    return !moves && !vehicle.flags.HasAny({kAirborne, kKeptAwake}) && vehicle.vel.z < 0 && vehicle.vel.z > -fall;
}

bool contact_IsParked(const VehicleDcb& vehicle, int32_t fall) {
    if (drive_IsDue(vehicle, kLooksAgainEvery)) return false;
    Placement before = vehicle.prev_loc;
    before.pos.z = vehicle.loc.pos.z;
    return vehicle.dyn_ran && contact_IsStill(vehicle, fall) && before == vehicle.loc && vehicle.spring_energy == 0;
}

int32_t contact_UndoFall(VehicleDcb& vehicle) {
    vehicle.loc.pos.z -= vehicle.vel.z;
    vehicle.vel.z >>= 1;
    return aiveh_AxesOf(vehicle).up.z;
}

bool contact_HasFallingCorner(const VehicleDcb& vehicle) { return vehicle.wheel_air != decltype(vehicle.wheel_air){}; }

void contact_AnnounceTumble(VehicleDcb& vehicle, bool tumbles) {
    if (NetGame.is_host) vehicle.flags.SetIf(tumbles, kRigidBody);
}

Settling contact_Begin(VehicleDcb& vehicle, int32_t most_flip) {
    VehiclePhysics& physics = vehicle.def->physics;
    physics.spring = std::clamp(physics.spring, 0, 10);
    physics.spring_comp = std::clamp(physics.spring_comp, 0, 100);
    physics.flip = std::clamp(physics.flip, 0, most_flip);
    const FixMatrix body = math_MatFromPlacement(vehicle.loc);
    const GpmCModel& hull = vehicle.graphic->collision;
    return {vehicle, physics, hull.box, hull.lower_footprint, body, aiveh_AxesOf(body)};
}

void contact_AddProbe(Settling& s, FixVec3 centre, int32_t radius) {
    if (s.count == 0) s.wheel_height = centre.z;
    const int32_t scale = dcb_Scale(s.vehicle);
    s.spheres[s.count++] = {math_TransformPoint(s.body, scale != 0 ? math_Scale(centre, scale) : centre), radius};
}

void contact_AddCarProbes(Settling& s, RearWheels order) {
    const FixVec3 size = s.box.max - s.box.min;
    const int32_t radius = size.y >> 2;
    const int32_t front = s.footprint.max_x - radius, rear = s.footprint.min_x + radius;
    const int32_t left = s.footprint.max_y - radius, right = s.footprint.min_y + radius;
    s.track = left - right;
    s.wheelbase = front - rear;
    for (int wheel = 0; wheel < 4; ++wheel) {
        const bool on_left = wheel == 0 || wheel == (order == RearWheels::kLeftFirst ? 2 : 3);
        contact_AddProbe(
            s, {wheel < 2 ? front : rear, on_left ? left : right, s.box.min.z + radius + s.vehicle.wheel_offset[wheel]},
            radius);
    }
    const int32_t roof_radius = std::max(std::min((size.y >> 1) - 0x1000, (size.z >> 1) - 0x4000), 0x2000);
    for (const int32_t quarters : {1, 3, 2}) {
        contact_AddProbe(
            s, {s.box.min.x + (quarters * size.x >> 2), s.box.min.y + (size.y >> 1), s.box.max.z - roof_radius},
            roof_radius);
    }
}

void contact_Collide(Settling& s, const CollisionRules& rules) {
    s.contacts = aiveh_ProbeContacts(s.vehicle, std::span(s.spheres).first(s.count), rules.wheels);
    std::ranges::transform(s.contacts.push, s.depth.begin(), &FixVec3::z);
    const Slope slope = s.contacts.slope;
    if (slope < Slope::kSteep) aiveh_Unlatch(s.vehicle, Noise::kCrash);
    if (slope != Slope::kGentle) {
        s.vehicle.speed -= s.vehicle.speed >> std::clamp(s.physics.torque + (slope == Slope::kSteep ? 1 : 2), 0, 31);
        if (slope == Slope::kWall) Crash(s, rules);
        PushOut(s, rules);
    }
    s.Reorient(math_MatFromPlacement(s.vehicle.loc));
}

// Next to nothing, on purpose.
double contact_CrashDamage(const Settling& s, bool) {
    return 1.0 * math_Abs(s.vehicle.speed) * s.physics.mass * (s.physics.mass < 4 ? 0.0000125 : 0.000025);
}

void contact_CrossWaterline(Settling& s, size_t wheels, int32_t height, int32_t margin) {
    VehicleDcb& vehicle = s.vehicle;
    const auto spheres = std::span(s.spheres).first(wheels);
    int64_t sum = 0;
    for (const HullSphere& sphere : spheres) sum += sphere.centre.z;

    const bool was_in = vehicle.flags.Has(kInWater);
    const auto mean = static_cast<int32_t>(sum / std::ssize(spheres));
    const bool is_in = env_IsUnderWater(mean - (was_in ? margin : 0) - height);
    if (is_in == was_in) return;
    if (is_in)
        Splash(vehicle, std::ranges::min(spheres, {}, [](const HullSphere& sphere) { return sphere.centre.z; }).centre);
    aiveh_UpdateEmitters(vehicle, is_in ? EmitterKind::kExhaust : EmitterKind::kWash, 0);
    aiveh_UpdateEmitters(vehicle, is_in ? EmitterKind::kDust : EmitterKind::kWake, 0);
    vehicle.flags.SetIf(is_in, kInWater);
}

void contact_FloatWheels(Settling& s) {
    if (EnvDef.water_level == 0) return;
    for (int wheel = 0; wheel < 4; ++wheel) {
        s.depth[wheel] = std::max(s.depth[wheel], EnvDef.water_level - s.spheres[wheel].centre.z + s.wheel_height);
    }
}

void contact_Land(Settling& s, size_t wheels, size_t probes, double factor) {
    VehicleDcb& vehicle = s.vehicle;
    if (s.Deepest(probes) <= 0 || vehicle.flags.Has(kIndestructible) || !AllFellMoreThan(vehicle, wheels, kLongFall))
        return;
    const int32_t speed = math_Abs(vehicle.vel.z);
    if (speed > kAudibleLanding) aiveh_Play(vehicle, SoundSlotNamed("sound_land"), "IMP_DEBMED_LAND");
    if (speed > kHarmfulLanding) aiveh_Hurt(vehicle, factor * speed * s.physics.mass);
}

void contact_LandOnRoof(Settling& s, size_t wheels, int first) {
    const bool on_roof = s.axes.up.z < 0 && (s.Touches(first) || s.Touches(first + 1) || s.Touches(first + 2));
    if (on_roof && aiveh_IsFragile(s.vehicle) && AllFellMoreThan(s.vehicle, wheels, kDeadlyFall) &&
        s.vehicle.vel.z < -kDeadlyLanding) {
        aiveh_Destroy(s.vehicle);
    }
}

void contact_CheckFlip(Settling& s, bool tilted) {
    VehicleDcb& vehicle = s.vehicle;
    const bool airborne = vehicle.flags.Has(kAirborne);
    const bool thrown =
        NetGame.is_host ? math_Abs(vehicle.vel.z) > kFlipsFrom : airborne && vehicle.flags.Has(kRigidBody);
    tilted = tilted || math_Abs(s.axes.up.z) < s.physics.flip * kFixOne / 100;
    if (vehicle.tumbling || !(thrown || (airborne && tilted))) return;
    vehicle.unsettled = 1;
    vehicle.wheels_down = 0;
}

void contact_AwaitHostsLanding(VehicleDcb& vehicle) {
    if (NetGame.is_host || vehicle.wheels_down || vehicle.tumbling) return;
    if (vehicle.flags.Has(kAirborne) && vehicle.touchdown_stamp == 0) vehicle.touchdown_stamp = Now();
    vehicle.unsettled = Now() - vehicle.touchdown_stamp < kLandingGraceTicks;
    if (vehicle.unsettled) return;
    vehicle.touchdown_stamp = 0;
    vehicle.wheels_down = 1;
}

void contact_StrikeGround(Settling& s, int32_t most_bounce, decltype(aiveh_StartOverturn)& overturn) {
    if (Bounce(s.vehicle, most_bounce)) {
        overturn(s.vehicle, s.body, s.Depths());
        aiveh_ClearForces(s.vehicle, s.corners);
    } else {
        s.vehicle.tumble_ground = 1;
        aiveh_ResetBlend(s.vehicle);
    }
}

void contact_TakeOff(VehicleDcb& vehicle) {
    vehicle.flags.Set(kAirborne);
    vehicle.tumble_ground = 0;
    aiveh_Unlatch(vehicle, Noise::kTumble);
    aiveh_Unlatch(vehicle, Noise::kHardTumble);
}

ContactDepths contact_LowestCornerStruck(const Settling& s) {
    ContactDepths struck = {};
    struck[std::ranges::min_element(s.corners, {}, &FixVec3::z) - s.corners.begin()] = 1;
    return struck;
}

void contact_ScrapeBody(VehicleDcb& vehicle, int32_t depth, int32_t most_bounce, bool screeches) {
    vehicle.loc.pos.z += depth;
    if (vehicle.tumbling && vehicle.flags.Has(kAirborne)) {
        const bool bounces = Bounce(vehicle, most_bounce);
        if (bounces && !aiveh_IsLatched(vehicle, Noise::kTumble)) aiveh_Play(vehicle, SoundSlotNamed("tumble_hitsoft"));
    } else {
        if (screeches) aiveh_Skid(vehicle);
        vehicle.tumbling = vehicle.tumble_ground = 1;
        aiveh_ResetBlend(vehicle);
    }
    vehicle.flags.Clear(kAirborne);
}

void contact_Topple(Settling& s, std::array<int, 2> corners, int32_t distance, FixVec3 direction) {
    const FixVec3 size = s.box.max - s.box.min;
    for (const int corner : corners) aiveh_ForceCorner(s.vehicle, corner, distance, direction);
    aiveh_ClearForces(s.vehicle, aiveh_GetCorners(s.vehicle, s.axes, size.y, size.x, CornerLayout::kStanding),
                      CornerLayout::kStanding);
    aiveh_ApplyBlend(s.vehicle, s.body);
    s.vehicle.tumbling = 1;
}

void contact_NoteTouchdown(VehicleDcb& vehicle, int32_t depth) {
    if (depth <= 0 || !vehicle.tumbling || vehicle.tumble_ground || vehicle.crashed) return;
    vehicle.tumble_ground = 1;
    (vehicle.spin.roll != 0 ? vehicle.tumble_by_roll : vehicle.tumble_by_pitch) = 1;
}

bool contact_Burn(VehicleDcb& vehicle, std::string_view fire, int32_t fire_from) {
    if (vehicle.hit_points <= 0 || !vehicle.crashed) return false;
    aiveh_ReleaseEmitters(vehicle);
    if (vehicle.hit_points <= vehicle.def->critical_drain) {
        aiveh_StopEffect(vehicle.effect);
        aiveh_StopEffect(vehicle.fire_emitter);
        return true;
    }
    const FixVec3 above_water = {vehicle.loc.pos.x, vehicle.loc.pos.y, env_AboveWater(vehicle.loc.pos.z)};
    aiveh_KeepEffect(vehicle, vehicle.effect, kSmokeEffect, above_water);
    if (vehicle.hit_points <= fire_from) aiveh_KeepEffect(vehicle, vehicle.fire_emitter, fire, above_water);
    return true;
}

void contact_BurnDown(VehicleDcb& vehicle) {
    if (!vehicle.crashed || !aiveh_IsFragile(vehicle) || vehicle.hit_points <= vehicle.def->critical_drain) return;
    aiveh_Hurt(vehicle, kBurnPerTick);
    vehicle.killer = nullptr;
}

void contact_RightUnlessTumbling(Settling& s) {
    if (s.axes.up.z < 0 && !s.vehicle.flags.Has(kRigidBody)) s.Reorient(aiveh_Upright(s.vehicle));
}

void contact_LoadSpring(Settling& s, int wheel, int32_t least_depth) {
    VehicleDcb& vehicle = s.vehicle;
    const int32_t excess = s.depth[wheel] - least_depth - std::max(vehicle.wheel_springs[0].amplitude, 0);
    if (vehicle.spring_energy > 0 || excess <= 0) return;
    const int32_t stroke = std::min(excess, kWheelStroke);
    int32_t& energy = vehicle.wheel_springs[wheel].energy;
    energy = static_cast<int32_t>(std::min<int64_t>(int64_t{energy} + s.physics.spring * stroke * stroke, INT32_MAX));
}

bool contact_LoadSpringByFall(Settling& s, int wheel) {
    VehicleDcb& vehicle = s.vehicle;
    const int64_t fall = vehicle.wheel_air[wheel];
    if (fall <= (s.physics.spring_comp <= 10 ? kLongFall / 5 : kLongFall)) return false;
    int32_t& energy = vehicle.wheel_springs[wheel].energy;
    const double loaded = energy + 0.5 * s.physics.mass * fall * fall;
    energy = loaded >= 0 && loaded <= INT32_MAX ? static_cast<int32_t>(loaded) : kOverflowEnergy;
    vehicle.spring_energy = static_cast<int32_t>(std::min(vehicle.spring_energy + energy * 1.25, double{INT32_MAX}));
    return true;
}

void contact_WorkSpring(Settling& s, int wheel) {
    VehicleDcb& vehicle = s.vehicle;
    WheelSpring& spring = vehicle.wheel_springs[wheel];
    if (spring.energy > 0) {
        const int32_t stroke = math_Trunc(std::sqrt(spring.energy / s.physics.spring));
        if (stroke < 1) spring.energy = 0;
        s.depth[wheel] -= aiveh_SpringRelease(vehicle, wheel, std::min(stroke, kWheelStroke));
    } else if (spring.amplitude != 0 && std::ranges::max(vehicle.wheel_air) < kSwingsBelow) {
        s.depth[wheel] -= aiveh_SpringFast(vehicle, wheel);
    }
}

void contact_HangSpring(VehicleDcb& vehicle, int wheel) {
    const WheelSpring& spring = vehicle.wheel_springs[wheel];
    if (spring.energy > 0) {
        aiveh_SpringRelease(vehicle, wheel, kWheelStroke);
    } else if (spring.amplitude != 0) {
        aiveh_SpringFast(vehicle, wheel);
    }
}

void contact_DropCorner(Settling& s, int wheel, int32_t step) {
    const int32_t fall = std::max(s.vehicle.wheel_air[wheel] - step, 0);
    s.corners[wheel].z -= fall;
    if (fall > kLongFall && s.vehicle.vel.z < 0) s.vehicle.hard_landing = 1;
}

void contact_DipSlide(VehicleDcb& vehicle) {
    constexpr int32_t kDip = -0x7000;
    if (vehicle.slide_dir == FixVec3{} || vehicle.loc.pos.z >= vehicle.prev_loc.pos.z) return;
    vehicle.slide_dir = math_NormalizeFixed({vehicle.slide_dir.x, vehicle.slide_dir.y, kDip});
}

void contact_Finish(VehicleDcb& vehicle) {
    vehicle.dyn_ran = 1;
    vehicle.unsettled = 0;
    vehicle.air_ticks = vehicle.flags.Has(kAirborne) ? vehicle.air_ticks + 1 : 0;
}
