// vehicles/contact/tracked.cpp
#include "vehicles/body/emitters.h"
#include "vehicles/body/noises.h"
#include "vehicles/body/springs.h"
#include "vehicles/contact/dynamics.h"
#include "vehicles/contact/settling.h"
#include "vehicles/damage.h"
#include "vehicles/recoil.h"

using enum DcbFlag;

namespace {

// Four corners, a quarter point beside each, the middles of both tracks, and three of the roof.
constexpr int kTrackProbes = 10, kMiddleOfRoof = 11;
constexpr int kLeadingProbes = 7;
constexpr CollisionRules kRules = {.wheels = 4, .steering = kLeadingProbes, .all_push = true};

constexpr int32_t kRestingFall = 350;
constexpr int32_t kMostFlip = 55;
constexpr int32_t kMostBounce = 0xA000;
constexpr int32_t kDrivesFrom = 0x2000;  // the z of its up axis
constexpr int32_t kHeadOn = -0xC000;     // cosines between a wall's push and the way it goes
constexpr int32_t kStraightBack = -0xDEEE;
constexpr int32_t kHarmfulStride = 0x2256;
constexpr int32_t kThrowableFrom = -0x9000;  // the z of its up axis
constexpr int32_t kQuietSpring = 500;
constexpr int32_t kSwingsBelow = 2000;

void Rest(VehicleDcb& tank) {
    const int32_t up = contact_UndoFall(tank);
    tank.on_ground = up > kUprightFrom && !tank.tumbling;
    if (tank.flags.Has(kRigidBody) && up > 0) tank.crashed = 1;  // even on its tracks, on purpose
    if (!tank.flags.Has(kRigidBody) && up < 0) aiveh_Upright(tank);
}

void AddProbes(Settling& s) {
    VehicleDcb& tank = s.vehicle;
    const FixVec3 size = s.box.max - s.box.min;
    const int32_t radius = size.y >> 2, base = s.box.min.z + radius, quarter = size.x * 3 / 4 >> 2;
    const int32_t front = s.footprint.max_x - radius, rear = s.footprint.min_x + radius;
    const int32_t left = s.footprint.max_y - radius, right = s.footprint.min_y + radius;
    const int32_t sides[] = {left, right, right, left};
    s.track = math_Abs(left - right);
    s.wheelbase = math_Abs(front - rear);
    tank.mid_offset = {(tank.wheel_offset[0] + tank.wheel_offset[3]) / 2,
                       (tank.wheel_offset[1] + tank.wheel_offset[2]) / 2};

    for (int i = 0; i < 4; ++i)
        contact_AddProbe(s, {i < 2 ? front : rear, sides[i], base + tank.wheel_offset[i]}, radius);
    for (int i = 0; i < 4; ++i)
        contact_AddProbe(s, {rear + (i < 2 ? 3 : 1) * quarter, sides[i], base + tank.wheel_offset[i]}, radius);
    for (int i = 0; i < 2; ++i) contact_AddProbe(s, {rear + 2 * quarter, sides[i], base + tank.mid_offset[i]}, radius);
    for (const int32_t quarters : {3, 2, 1}) {
        const int32_t turret = (size.y / 8 - 0x4000) * (quarters == 2 ? 1 : -1);
        contact_AddProbe(s, {s.box.min.x + quarters * size.x / 4, s.box.min.y + size.y / 2, s.box.max.z + turret},
                         radius);
    }
}

bool IsAtWall(const Settling& s, int probe) { return s.contacts.at_wall >> probe & 1; }

int32_t Against(FixVec3 push, FixVec3 way) { return math_Dot(math_NormalizeFixed(push), way); }

// A wall stops a tank dead.
void StopAtWall(Settling& s, FixVec3 way) {
    VehicleDcb& tank = s.vehicle;
    if (s.contacts.at_wall == 0) return;
    FixVec3 sum = {};
    for (int probe = 0; probe < kMaxProbes; ++probe) sum += IsAtWall(s, probe) ? s.contacts.push[probe] : FixVec3{};
    if (Against(sum, way) < kStraightBack && aiveh_IsFragile(tank) &&
        math_Length(tank.loc.pos - tank.prev_loc.pos) > kHarmfulStride) {
        aiveh_Hurt(tank, 0.000025 * math_Abs(tank.speed) * s.physics.mass);
    }
    tank.vel.x = tank.vel.y = tank.speed = 0;
}

// A wall at one leading corner blocks it at any angle, at both only head-on, on purpose.
bool IsBlocked(const Settling& s, FixVec3 way) {
    const int first = s.vehicle.speed >= 0 ? 0 : 2;
    const auto head_on = [&](int probe) {
        return IsAtWall(s, probe) && Against(s.contacts.push[probe], way) < kHeadOn;
    };
    return head_on(first) || head_on(first + 1) || IsAtWall(s, first) != IsAtWall(s, first + 1);
}

void FollowTumble(Settling& s) {
    VehicleDcb& tank = s.vehicle;
    if (tank.tumble_rest && tank.speed < kCrashedBelow) tank.crashed = 1;
    if (tank.tumbling && !tank.crashed && tank.speed > kCrashedBelow) tank.wheel_air = {};
    contact_BurnDown(tank);
    const bool burns = contact_Burn(tank, kLargeFire, tank.def->hit_points >> 2);
    const bool flipped_alone =
        !NetGame.is_host && !tank.tumbling && !tank.tumble_ground && !tank.tumble_rest && s.axes.up.z < 0;
    if ((burns || flipped_alone) && !tank.flags.Has(kRigidBody)) s.body = aiveh_Upright(tank);

    const bool rolled = s.axes.up.z < 0 ? tank.tumbling && tank.tumble_ground : tank.crashed;
    if (!rolled || !(aiveh_IsDiagonalDown(s.depth) || s.Touches(kMiddleOfRoof))) return;
    tank.tumble_rest = tank.tumbling = tank.tumble_ground = 1;
    tank.wheel_air = {};
    aiveh_ResetBlend(tank);
}

int32_t DeepestPush(const Settling& s, size_t among) {
    return std::ranges::max(std::span(s.contacts.push).first(among), {}, &FixVec3::z).z;
}

// A corner counts as down when its quarter point is.
ContactDepths CornerContacts(const Settling& s) {
    const auto& push = s.contacts.push;
    ContactDepths depths = {0, 0, 0, 0, push[kTrackProbes].z, push[kTrackProbes + 1].z, push[kTrackProbes + 2].z};
    for (int i = 0; i < 4; ++i) depths[i] = std::max(push[i].z, push[i + 4].z);
    return depths;
}

// A spring remembers how high it has hung, for when it comes down.
void CountFalls(Settling& s, const ContactDepths& touching) {
    VehicleDcb& tank = s.vehicle;
    for (int i = 0; i < 4; ++i) {
        if (touching[i] == 0 && !tank.unsettled && !tank.tumbling) tank.wheel_air[i] += kFallStep;
        WheelSpring& spring = tank.wheel_springs[i];
        if (s.contacts.clearance[i] > spring.impact && spring.amplitude < kQuietSpring)
            spring.impact = s.contacts.clearance[i] >> 1;
    }
}

void TakeOff(Settling& s) {
    VehicleDcb& tank = s.vehicle;
    if (!NetGame.is_host && !tank.flags.Has(kAirborne) && !tank.tumbling && tank.flags.Has(kRigidBody) &&
        s.axes.up.z > kThrowableFrom) {
        aiveh_StartOverturnTracked(tank, s.body, contact_LowestCornerStruck(s));
    }
    contact_TakeOff(tank);
}

void Fly(Settling& s, const ContactDepths& touching) {
    VehicleDcb& tank = s.vehicle;
    const int32_t deepest = tank.tumbling || s.axes.up.z < 0 ? std::ranges::max(touching) : -1;
    contact_NoteTouchdown(tank, deepest);
    for (int i = 0; i < 4; ++i) {
        if (tank.wheel_springs[i].energy > 0) aiveh_SpringReleaseLinear(tank, i, kTrackStroke);
        if (!tank.tumbling && !tank.unsettled) contact_DropCorner(s, i, kFallStep);
    }
    deepest > 0 ? contact_ScrapeBody(tank, deepest, kMostBounce, true) : TakeOff(s);
    aiveh_AttitudeResponseTracked(tank, s.corners, s.body, deepest > 0 ? &touching : nullptr);
    aiveh_TakeAngles(tank, s.body);
}

// Answers how much of the corner's depth the spring has taken up.
int32_t WorkSpring(Settling& s, int corner) {
    VehicleDcb& tank = s.vehicle;
    WheelSpring& spring = tank.wheel_springs[corner];
    if (spring.impact > 0 && s.contacts.push[corner].z > 0) {
        spring.energy = static_cast<int32_t>(
            std::clamp<int64_t>(spring.energy + int64_t{spring.impact} * s.physics.mass, 0, kFixOne));
        spring.impact = 0;
        tank.spring_energy = std::max(tank.spring_energy, tank.spring_energy + spring.energy * 5 / 4);
    }
    if (spring.energy <= 0) {
        return spring.amplitude != 0 && std::ranges::max(tank.wheel_air) < kSwingsBelow ? aiveh_SpringSlow(tank, corner)
                                                                                        : 0;
    }
    const int32_t stroke = spring.energy / (2 * s.physics.spring);
    if (stroke == 0) spring.energy = 0;
    return aiveh_SpringReleaseLinear(tank, corner, std::min(stroke, kTrackStroke));
}

void SpringTracks(Settling& s, const ContactDepths& touching) {
    VehicleDcb& tank = s.vehicle;
    const bool track_down = (touching[0] != 0 && touching[3] != 0) || (touching[1] != 0 && touching[2] != 0);
    for (int i = 0; i < 4; ++i) {
        int32_t& rise = s.contacts.push[i].z;
        if (s.physics.spring != 0) {
            if (touching[i] == 0 && !tank.unsettled && !tank.tumbling) contact_DropCorner(s, i, kFallStep);
            if (track_down) tank.hard_landing = 0;
            rise = std::max(rise, 0) - WorkSpring(s, i);
        }
        s.corners[i].z += rise;
    }
}

void TakeHeight(Settling& s, std::optional<int32_t> height) {
    VehicleDcb& tank = s.vehicle;
    if (tank.tumbling || s.axes.up.z <= 0) {
        tank.loc.pos.z += DeepestPush(s, kMaxProbes);
        return;
    }
    if (height) tank.vel.z = std::min(tank.vel.z + *height - tank.loc.pos.z, 0);
    tank.loc.pos.z = height.value_or(tank.loc.pos.z + DeepestPush(s, 4));
    for (int i = 0; i < 4; ++i) aiveh_DropWheel(tank, i, s.contacts.clearance[i]);
}

void Stand(Settling& s, const ContactDepths& touching) {
    VehicleDcb& tank = s.vehicle;
    if (!tank.crashed) contact_AwaitHostsLanding(tank);
    if (tank.tumbling) contact_StrikeGround(s, kMostBounce, aiveh_StartOverturnTracked);
    tank.flags.Clear(kAirborne);
    if (aiveh_IsDiagonalDown(s.depth) && !tank.tumble_rest) tank.wheels_down = 1;
    SpringTracks(s, touching);

    const std::optional<int32_t> height = aiveh_AttitudeResponseTracked(tank, s.corners, s.body, &touching);
    aiveh_TakeAngles(tank, s.body);
    TakeHeight(s, height);

    const int32_t firm = tank.crashed ? 0 : kFallStep;
    const bool steady = std::min(touching[0], touching[2]) > firm || std::min(touching[1], touching[3]) > firm;
    for (int i = 0; i < 4; ++i) {
        if (steady || touching[i] > 0) tank.wheel_air[i] = 0;
    }
    if (!tank.flags.Has(kRigidBody) && (tank.crashed || (tank.tumbling && s.axes.up.z < kDrivesFrom)))
        aiveh_Upright(tank);
}

}  // namespace

void aiveh_TrackedDynamics(VehicleDcb& tank) {
    contact_Tidy(tank);
    if (contact_IsParked(tank, kRestingFall) && !tank.holder && !contact_HasFallingCorner(tank)) return Rest(tank);
    if (tank.tumble_rest) tank.tumbling = tank.crashed = 1;
    if (!tank.dyn_ran && !tank.flags.Has(kKeptAwake)) aiveh_ResetBlend(tank);
    if (!tank.graphic) return;

    Settling s = contact_Begin(tank, kMostFlip);
    AddProbes(s);
    contact_Collide(s, kRules);
    contact_CrossWaterline(s, 4, s.wheel_height, s.spheres[0].radius / 2);
    contact_CheckFlip(s, false);

    const FixVec3 way = math_NormalizeFixed(tank.slide_dir != FixVec3{} ? tank.slide_dir : s.axes.forward);
    StopAtWall(s, way);
    tank.on_ground =
        s.axes.up.z > kDrivesFrom && !IsBlocked(s, way) && !tank.tumbling && !tank.crashed && !tank.tumble_rest;
    // A tank takes half the damage on its roof, on purpose. A car does on its wheels.
    contact_Land(s, 4, kLeadingProbes, s.axes.up.z < 0 ? 0.000125 : 0.00025);
    aiveh_ClearForces(tank, s.corners);
    contact_LandOnRoof(s, 4, kTrackProbes);
    FollowTumble(s);

    tank.spring_energy = std::max(tank.spring_energy, 0);
    const ContactDepths touching = CornerContacts(s);
    const bool any_touches = DeepestPush(s, kMaxProbes) > 0;
    CountFalls(s, touching);
    DeepestPush(s, kTrackProbes) > 0 ? Stand(s, touching) : Fly(s, touching);

    aiveh_CalmSprings(tank, 4);
    if (any_touches) contact_RightUnlessTumbling(s);
    contact_DipSlide(tank);
    contact_Finish(tank);
}
