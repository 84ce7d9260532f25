// vehicles/drive/helicopter.cpp
//
// The commands (vehicles/drive/pilot.h) tilt the rotor, and the tilt gives the thrust.
#include "ai/route.h"
#include "ai/states.h"
#include "code/objects/frames.h"
#include "vehicles/body/emitters.h"
#include "vehicles/body/noises.h"
#include "vehicles/damage.h"
#include "vehicles/drive/drive.h"
#include "vehicles/drive/pilot.h"

using enum AiState;
using enum DcbFlag;

namespace {

constexpr uint32_t kGroundPeriod = 8, kWarningPeriod = 64;
constexpr int32_t kSnapDistance = 10 * kFixOne;
constexpr int32_t kHeavyFrom = 15 * kFixOne;  // its radius
constexpr int32_t kTurnPerDegreeSecond = 0x2EFAA;
constexpr int32_t kForwardThrust = 0x491, kSideThrust = 0x1F5, kSideBraking = 0x14E;
constexpr int32_t kHoversBelow = 0x180;
constexpr int32_t kAudibleLanding = 3000;
constexpr int32_t kDrowningDamage = 100, kRolloverDamage = 200;
constexpr int32_t kGearUpAbove = 5 * kFixOne;
constexpr int32_t kGearStep = 0x63E;

void MeasureGround(VehicleDcb& aircraft) {
    const FixVec3 skids = aircraft.loc.pos - FixVec3{0, 0, aircraft.ai->ground_offset};
    aircraft.ground_z = ai_GroundHeightAt(skids, aircraft, 0);
    aircraft.parent = ai_SupportAt(skids, aircraft);
}

void ShowDamage(VehicleDcb& aircraft) {
    if (drive_IsCritical(aircraft)) {
        aiveh_KeepEffect(aircraft, aircraft.fire_emitter, kMediumFire, aircraft.loc.pos);
        // Only a nudge now and then, on purpose: what spins it is its pilot's heading.
        if (NetGame.is_host && drive_IsDue(aircraft, kWarningPeriod) && pilot_IsAloft(aircraft))
            aircraft.loc.yaw += kTailSpin;
    } else if (aircraft.hit_points > 0 && aircraft.hit_points < aircraft.def->hit_points / 4) {
        aiveh_KeepEffect(aircraft, aircraft.effect, kSmokeEffect, aircraft.loc.pos);
    }
    drive_DrainCritical(aircraft, kWarningPeriod);
    drive_CarryFire(aircraft, aircraft.loc.pos);
}

void FollowHost(VehicleDcb& aircraft) {
    AiRecord& ai = *aircraft.ai;
    if (aircraft.hit_points > 0) ai_ForceState(ai, aircraft.holder ? kHeloFollowWp : kHeloPretty);
    if (aircraft.net_tick == 0) {
        const bool flies = aircraft.flags.Has(kHoldsHeight);
        ai.goal.pos.z = aircraft.net_target.z - (flies ? 0 : kFixOne / 4);
        ai.lift_height = flies ? aircraft.net_target.z - aircraft.ground_z : 0;
        if (flies) aircraft.rotor_speed = kFullRotorSpeed;
    }
    const bool slow = ai.net_speed < kSlowReport && ai.net_side < kSlowReport;  // backwards at any speed, on purpose
    drive_FollowHost(aircraft, {drive_SnapDistance(aircraft, slow, kSnapDistance), true, true, 0x2AAA, 32, true, true});
}

// The flight

// Answers the rate at which it wants to turn.
int32_t FollowCommands(VehicleDcb& aircraft) {
    const AiRecord& ai = *aircraft.ai;
    const VehiclePhysics& physics = aircraft.def->physics;
    const int32_t turn = drive_Within((ai.goal.yaw - aircraft.loc.yaw + 8) >> 4, physics.turn_rate);
    aircraft.spin.yaw = drive_Within(aircraft.spin.yaw + ((turn + 4) >> 3), math_Abs(turn));
    aircraft.spin.pitch -= drive_Within(ai.want_speed * 0x800, physics.acceleration * 0x1000);
    aircraft.spin.roll -= drive_Within(ai.ai_heading_copy * 0x800, physics.acceleration * 0x1000);
    const int inertia = aircraft.bound_radius < kHeavyFrom ? 8 : 9;
    aircraft.vel.z += (ai.goal.pos.z - aircraft.loc.pos.z + (1 << (inertia - 1))) >> inertia;
    return turn;
}

void DampSpins(SpinRates& spin, int shift) {
    spin = {aiveh_Damp(spin.yaw, shift), aiveh_Damp(spin.pitch, shift), aiveh_Damp(spin.roll, shift)};
}

void Taxi(VehicleDcb& aircraft) {
    aircraft.vel = {aiveh_Damp(aircraft.vel.x, 2), aiveh_Damp(aircraft.vel.y, 2), aiveh_Damp(aircraft.vel.z, 4)};
    if (aircraft.vel.z < 0) aircraft.vel.z >>= 2;
    DampSpins(aircraft.spin, 3);
    aircraft.ai->goal.pos.z += (aircraft.loc.pos.z - aircraft.ai->goal.pos.z) >> 2;
}

struct Airflow {
    int32_t off_course;  // from its nose to its way
    int32_t forward, side;
};

Airflow AirflowOf(const DCB& aircraft) {
    const int32_t off_course = math_Bearing(aircraft.vel) - aircraft.loc.yaw;
    const SinCos way = math_SinCos(-off_course);
    return {off_course, math_MulRot(way.cos, math_FlatLength(aircraft.vel)),
            math_MulRot(way.sin, math_FlatLength(aircraft.vel))};
}

// It tilts against whatever speed was not asked for.
void Flare(VehicleDcb& aircraft, const Airflow& air) {
    const AiRecord& ai = *aircraft.ai;
    if (math_Abs(ai.ai_heading_copy) < math_Abs(air.side)) aircraft.spin.roll += 8 * (ai.ai_heading_copy - air.side);
    if (math_Abs(ai.want_speed) >= math_Abs(air.forward)) return;
    const int32_t excess = air.forward - ai.want_speed;
    const bool levels_it = math_Abs(32 * excess + aircraft.loc.pitch) < math_Abs(aircraft.loc.pitch);
    aircraft.spin.pitch += (levels_it ? 16 : 4) * excess;
    aircraft.loc.pitch += (levels_it ? 32 : 4) * excess;
}

void Weathervane(VehicleDcb& aircraft, const Airflow& air) {
    const int32_t turn = math_MulFixRound(air.off_course, math_Abs(air.side >> 6));
    aircraft.loc.yaw += turn;
    if (aircraft.holder && aircraft.holder->ctrl_extra != decltype(aircraft.ctrl_extra){})
        aircraft.ai->goal.yaw += 6 * turn;
}

void Thrust(VehicleDcb& aircraft, const Airflow& air) {
    const int32_t pitch = math_SinCos(aircraft.loc.pitch).sin, roll = math_SinCos(aircraft.loc.roll).sin;
    const int32_t forward = -math_MulRot(pitch, kForwardThrust);
    const int32_t right =
        math_MulRot(roll, math_Abs(aircraft.ai->ai_heading_copy) > math_Abs(air.side) ? kSideThrust : kSideBraking);
    const auto less_if_negative = [](int32_t lift) { return lift < 0 ? lift >> 2 : lift; };
    const SinCos yaw = math_SinCos(aircraft.loc.yaw);
    aircraft.vel += {math_MulRot(yaw.sin, right) + math_MulRot(yaw.cos, forward),
                     math_MulRot(yaw.sin, forward) - math_MulRot(yaw.cos, right),
                     (less_if_negative(math_MulRot(pitch, air.forward)) >> 2) -
                         (less_if_negative(math_MulRot(roll, air.side)) >> 3)};
}

// The computer flies against twice the drag.
void Drag(VehicleDcb& aircraft) {
    const auto dragged = [](int32_t speed) { return (speed * 1019 + 512) >> 10; };
    aircraft.vel = {dragged(aircraft.vel.x), dragged(aircraft.vel.y), (aircraft.vel.z * 240 + 128) >> 8};
    if (aircraft.holder && !aircraft.holder->flags.Has(kPlayer))
        aircraft.vel = {dragged(aircraft.vel.x), dragged(aircraft.vel.y), aircraft.vel.z};
}

void LevelOut(int32_t& angle, int32_t& rate, int32_t most_degrees_a_second) {
    const int32_t pull = (angle + 0x100) >> 9;
    angle -= pull;
    rate = aiveh_Damp(rate - pull, 4);
    if (most_degrees_a_second != 0) rate = drive_Within(rate, most_degrees_a_second * kTurnPerDegreeSecond);
}

void Fly(VehicleDcb& aircraft) {
    const Airflow air = AirflowOf(aircraft);
    Flare(aircraft, air);
    Weathervane(aircraft, air);
    Thrust(aircraft, air);
    Drag(aircraft);
    LevelOut(aircraft.loc.pitch, aircraft.spin.pitch, aircraft.def->physics.speedpitch);
    LevelOut(aircraft.loc.roll, aircraft.spin.roll, aircraft.def->physics.turnroll);
}

// What the pilot's state asks for, which is gentler than the machine can; 0 = nothing. On his way to a waypoint he
// keeps to a slope of his own.
int32_t PilotsClimb(const VehicleDcb& aircraft) {
    const bool flown_by_ai = aircraft.holder && !aircraft.holder->flags.Has(kPlayer);
    return flown_by_ai && aircraft.ai->state != kHeloFollowWp ? aircraft.ai->climb_rate : 0;
}

void Restrain(VehicleDcb& aircraft) {
    const bool hovers = aircraft.ai->want_speed == 0 && aircraft.ai->ai_heading_copy == 0;
    for (int32_t* part : {&aircraft.vel.x, &aircraft.vel.y}) {
        if (hovers && math_Abs(*part) < kHoversBelow) *part = 0;
    }
    const int32_t climb = aircraft.def->physics.climb_speed;
    aircraft.vel.z = std::max(std::min(aircraft.vel.z, climb), -2 * climb);
    if (const int32_t wanted = PilotsClimb(aircraft); wanted > 0) aircraft.vel.z = drive_Within(aircraft.vel.z, wanted);
    if (!aircraft.flags.Has(kHoldsHeight))
        aircraft.spin = {aircraft.spin.yaw, aiveh_Damp(aircraft.spin.pitch, 4), aiveh_Damp(aircraft.spin.roll, 4)};
    if (!aircraft.flags.Has(kInWater)) return;
    aircraft.vel = {aiveh_Damp(aircraft.vel.x, 3), aiveh_Damp(aircraft.vel.y, 3), aiveh_Damp(aircraft.vel.z, 3)};
    DampSpins(aircraft.spin, 4);
    aiveh_WearDown(aircraft, kDrowningDamage);
}

void Move(VehicleDcb& aircraft) {
    const bool comes_down_hard = aircraft.flags.Has(kAirborne) && aircraft.vel.z < -kAudibleLanding;
    aircraft.loc.pos += aircraft.vel;
    aircraft.spin.yaw = aiveh_Damp(aircraft.spin.yaw, 5);
    aiveh_AircraftContact(aircraft);
    if (comes_down_hard && !aircraft.flags.Has(kAirborne)) aiveh_Play(aircraft, SoundSlotNamed("sound_land"));
    drive_Spin(aircraft, kRolloverDamage);
}

// Out of sight no rotor is turned, so a pilot comes down. What nobody can fly would never rise again, and flies on.
bool Lifts(VehicleDcb& aircraft) {
    if (aircraft.hit_points <= 0) return false;
    if (!aircraft.flags.Has(kHidden)) return aiveh_SpinRotor(aircraft);
    return !drive_IsDrivable(aircraft) && aircraft.rotor_speed == kFullRotorSpeed;
}

void WorkGear(VehicleDcb& aircraft) {
    aircraft.heli_bits = aircraft.loc.pos.z - kGearUpAbove > aircraft.ground_z;
    aircraft.gear_anim = static_cast<uint16_t>(
        std::clamp<int>(aircraft.gear_anim + (aircraft.heli_bits ? kGearStep : -kGearStep), 0, UINT16_MAX));
}

}  // namespace

void aiveh_HelicopterUpdate(VehicleDcb& aircraft) {
    drive_WatchHealth(aircraft, kHeloPretty, kHeloDying, kHeloDead);
    if (drive_IsDue(aircraft, kGroundPeriod) || !aircraft.dyn_ran) MeasureGround(aircraft);
    ShowDamage(aircraft);
    const bool lifts = Lifts(aircraft);
    // What it hovers over would tow it.
    if (aircraft.parent && !aircraft.flags.Has(kAirborne)) dcb_CarryAlong(*aircraft.parent, aircraft);
    drive_MoveAttachments(aircraft);
    if (!NetGame.is_host) FollowHost(aircraft);
    if (aircraft.flags.Has(kDead)) return;

    pilot_TakeControls(aircraft, lifts);
    const int32_t turn = FollowCommands(aircraft);
    aircraft.flags.Has(kAirborne) ? Fly(aircraft) : Taxi(aircraft);
    Restrain(aircraft);
    Move(aircraft);
    drive_TurnTurret(*aircraft.ai, math_Abs(turn));
    WorkGear(aircraft);
}
