// vehicles/drive/pilot.cpp
#include "vehicles/drive/pilot.h"

#include "ai/combat.h"
#include "ai/route.h"
#include "ai/states.h"
#include "code/dcb_pool.h"
#include "code/seats/seats.h"
#include "netgame/net_game.h"
#include "vehicles/body/noises.h"
#include "vehicles/drive/drive.h"

using enum AiState;

namespace {

// How far below the ground it aims, to stay down.
constexpr int32_t kFirmlyDown = kFixOne / 4, kGentlyDown = kFixOne / 8;

constexpr int32_t kCeiling = 256 * kFixOne;
constexpr int32_t kKeyClimb = kFixOne / 4;
constexpr int32_t kStickClimb = -0x80;
constexpr int32_t kSpinsAbove = 2 * kFixOne;
constexpr int32_t kLandingReach = 6 * kFixOne;
constexpr int32_t kHopHeight = 16 * kFixOne;
constexpr int32_t kCreepSpeed = 132;
constexpr uint32_t kFlarePeriod = 64;

constexpr int32_t kLowestView = -0x11C71C60;
constexpr int32_t kFastestViewTurn = 0x3AB948;

// Forwards and to the left, in halves of its top speed, by the direction of the keys.
constexpr std::pair<int32_t, int32_t> kKeyCommands[] = {{2, 0},  {1, 1},   {0, 1},  {-1, 1},
                                                        {-1, 0}, {-1, -1}, {0, -1}, {1, -1}};

void HoldDown(VehicleDcb& aircraft, int32_t below_ground) {
    AiRecord& ai = *aircraft.ai;
    ai.goal.pos.z = aircraft.ground_z - below_ground;
    ai.goal.yaw = aircraft.loc.yaw;
    ai.want_speed = ai.ai_heading_copy = 0;
}

void Ground(VehicleDcb& aircraft, int32_t below_ground) {
    HoldDown(aircraft, below_ground);
    aircraft.ai->lift_height = 0;
}

// The gun under its nose follows the pilot's eyes.
void FollowPilotsView(VehicleDcb& aircraft) {
    const int32_t wanted = aircraft.holder ? aircraft.holder->loc.pitch - aircraft.loc.pitch : 0;
    int32_t step = (wanted - aircraft.view_pitch + 4) >> 3;
    if (math_Abs(step) > kFastestViewTurn / 2) step = step > 0 ? kFastestViewTurn : -kFastestViewTurn;
    aircraft.view_pitch = std::clamp(aircraft.view_pitch + step, kLowestView, 0);
}

void Abandon(VehicleDcb& aircraft) {
    const int32_t height = aircraft.loc.pos.z - aircraft.ai->ground_offset - aircraft.ground_z;
    if (aircraft.flags.Has(DcbFlag::kAirborne) && height > kSpinsAbove) aircraft.loc.yaw += kTailSpin;
    Ground(aircraft, kFirmlyDown);
    aiveh_AbandonCheck(aircraft);
    ai_ForceState(*aircraft.ai, kHeloPretty);
}

// The computer

// On a straight slope to the waypoint's height.
void Glide(VehicleDcb& aircraft, FixVec3 waypoint, int32_t distance) {
    AiRecord& ai = *aircraft.ai;
    const int64_t rise = std::max(waypoint.z, aircraft.ground_z - kFirmlyDown) - aircraft.loc.pos.z;
    const auto climb = static_cast<int32_t>(
        std::clamp<int64_t>(rise * std::max(math_FlatLength(aircraft.vel), 1) / distance, -kCeiling, kCeiling));
    ai.goal.pos.z = aircraft.loc.pos.z + 4 * climb;
    aircraft.vel.z = (aircraft.vel.z + climb) >> 1;
    ai.lift_height = ai.goal.pos.z - aircraft.ground_z - kFirmlyDown;
    if (ai.lift_height >= 0) return;
    ai.lift_height = 0;
    ai.goal.pos.z = aircraft.ground_z - kGentlyDown;
}

// It lands on a waypoint that lies low, and keeps off the ground anywhere else: off a slope too that it has run into.
void LandOrClear(VehicleDcb& aircraft, FixVec3 waypoint, int32_t distance) {
    AiRecord& ai = *aircraft.ai;
    const int32_t low = aircraft.ground_z + aircraft.bound_radius / 4;
    const bool at_pad = waypoint.z - aircraft.ground_z <= kLandingReach && distance <= kLandingReach;
    if (at_pad && aircraft.loc.pos.z < low) {
        aircraft.loc.pos += {(waypoint.x - aircraft.loc.pos.x) >> 6, (waypoint.y - aircraft.loc.pos.y) >> 6, 0};
        ai.goal.pos.z = aircraft.ground_z - kGentlyDown;
    } else if (!at_pad && (ai.goal.pos.z < low || !aircraft.flags.Has(DcbFlag::kAirborne))) {
        ai.goal.pos.z = low + kHopHeight;
        ai.lift_height = ai.goal.pos.z - aircraft.ground_z;
    } else {
        return;
    }
    ai.want_speed = (ai.want_speed + 4) >> 3;
}

void FlyToWaypoint(VehicleDcb& aircraft, FixVec3 waypoint) {
    AiRecord& ai = *aircraft.ai;
    const int32_t distance = std::max(math_FlatLength(waypoint - aircraft.loc.pos), 1);
    const int32_t off_nose = math_Bearing(waypoint - aircraft.loc.pos) - aircraft.loc.yaw;
    const SinCos way = math_SinCos(off_nose);
    Glide(aircraft, waypoint, distance);
    if (distance > kLandingReach && ai.ai_heading_copy == 0) ai.ai_heading_copy = math_MulRot(way.sin, kCreepSpeed);
    if (distance > kLandingReach && ai.want_speed == 0) ai.want_speed = math_MulRot(way.cos, kCreepSpeed);
    LandOrClear(aircraft, waypoint, distance);
    ai.goal.yaw = aircraft.loc.yaw + drive_Within(off_nose, ai.turn_step);
    ai.want_speed = math_MulRot(math_MulRot(ai.want_speed, math_Abs(way.cos)), math_Abs(way.cos));
}

void FlyByAi(VehicleDcb& aircraft) {
    AiRecord& ai = *aircraft.ai;
    if (ai.state == kHeloPretty && ai.home_state == kHeloLand) return HoldDown(aircraft, kGentlyDown);  // as told
    if (ai.state == kHeloPretty) ai_ForceState(ai, kHeloFollowWp);
    ai.ai_heading_copy = ai.ai_heading;
    ai.want_speed = ai.ai_speed;
    drive_CheckCrew(aircraft);
    drive_PlanTurn(aircraft, 8);
    const bool has_route = ai.target.marker && (ai.target.group != 0 || ai.target.member != 0);
    if (has_route && ai.state == kHeloFollowWp) FlyToWaypoint(aircraft, ai.target.marker->loc.pos);
    drive_KeepClear(aircraft);
    if (drive_AwaitsBoarders(aircraft)) HoldDown(aircraft, kGentlyDown);
}

// What nobody can fly keeps its height, and goes as its state says. Disabling it changes nothing, on purpose: that is
// about pilots.
void FlyUnmanned(VehicleDcb& aircraft) {
    AiRecord& ai = *aircraft.ai;
    ai.want_speed = ai.state == kHeloPretty ? 0 : ai.ai_speed;
    ai.ai_heading_copy = ai.state == kHeloPretty ? 0 : ai.ai_heading;
    ai.goal.pos.z = aircraft.ground_z + ai.lift_height;
}

// The player

// His eyes turn by as much. The heading keeps near the hull, unless he had looked farther away.
void TurnByStick(VehicleDcb& aircraft, DCB& pilot, int8_t turn) {
    const int32_t before = aircraft.ai->goal.yaw;
    const int64_t reach =
        std::max<int64_t>(int64_t{aircraft.def->physics.turn_rate} * 16, math_AngleBetween(before, aircraft.loc.yaw));
    aircraft.ai->goal.yaw = drive_TurnByAxis(before, turn, aircraft, reach);
    if (!pilot.control_bits.Has(Control::kFreeLook)) pilot.loc.yaw += aircraft.ai->goal.yaw - before;
}

void ReadCyclic(VehicleDcb& aircraft, DCB& pilot) {
    AiRecord& ai = *aircraft.ai;
    const int32_t top_speed = aircraft.def->physics.player_speed;
    if (pilot.control_bits.Has(Control::kThrottle)) {
        const auto [forward, left] = kKeyCommands[dcb_MoveDirection(pilot)];
        ai.want_speed = forward * top_speed / 2;
        ai.ai_heading_copy = left * top_speed / 2;
    } else {
        const auto [forward, side, turn] = pilot.ctrl_extra;
        ai.want_speed = -(forward * top_speed) >> 7;
        ai.ai_heading_copy = -(side * top_speed) >> 8;
        if (turn != 0) TurnByStick(aircraft, pilot, turn);
    }
    ai.want_speed = drive_Throttled(ai.want_speed, pilot);
    ai.ai_heading_copy = drive_Throttled(ai.ai_heading_copy, pilot);
}

// Near the ground it holds a height above that, further up an altitude.
void ReadCollective(VehicleDcb& aircraft, const DCB& pilot) {
    AiRecord& ai = *aircraft.ai;
    const FlagSet<Control> keys = pilot.control_bits;
    const int32_t by_keys = (keys.Has(Control::kExtraKey2) - keys.Has(Control::kExtraKey1)) * kKeyClimb;
    const int32_t climb =
        keys.HasAny({Control::kExtraKey1, Control::kExtraKey2}) ? by_keys : pilot.ctrl_lift * kStickClimb;
    const bool low = aircraft.loc.pos.z - aircraft.ground_z < 2 * aircraft.bound_radius;
    ai.goal.pos.z = std::min((low ? aircraft.ground_z + ai.lift_height : ai.goal.pos.z) + climb, kCeiling);
    ai.lift_height = std::max(ai.goal.pos.z - aircraft.ground_z, 0);
}

bool CrewAsksForFlares(DCB& aircraft) {
    const SeatPlaces seats = seat_GunSeatList(aircraft);
    return std::ranges::any_of(std::span(seats.places).first(seats.count), [](const SeatPlaces::Place& place) {
        const DCB* rider = dcb_FromHandle(place.carrier->seat_riders[place.entry]);
        return rider && rider->control_bits.Has(Control::kHorn);
    });
}

void FlyByPlayer(VehicleDcb& aircraft, DCB& pilot) {
    AiRecord& ai = *aircraft.ai;
    ai_ForceState(ai, kHeloPretty);
    ReadCyclic(aircraft, pilot);
    const bool looks_ahead = !pilot.control_bits.Has(Control::kFreeLook);
    if (looks_ahead && drive_IsCritical(aircraft) && pilot_IsAloft(aircraft)) pilot.loc.yaw += kTailSpin;
    ReadCollective(aircraft, pilot);
    if (drive_IsDue(aircraft, kFlarePeriod)) aiveh_Unlatch(aircraft, Noise::kHorn);
    if (NetGame.is_host && ai.lift_height != 0 && CrewAsksForFlares(aircraft) && aiveh_Latch(aircraft, Noise::kHorn))
        ai_DropFlares(aircraft);

    const bool hands_off = pilot.ctrl_extra == decltype(pilot.ctrl_extra){} && pilot.ctrl_lift == 0;
    if (looks_ahead && hands_off) ai.goal.yaw = pilot.loc.yaw;
    if (ai.lift_height == 0) Ground(aircraft, kFirmlyDown);
    if (NetGame.is_host) return;
    ai.want_speed = (ai.want_speed + ai.net_speed) >> 1;
    ai.ai_heading_copy = (ai.ai_heading_copy + ai.net_side) >> 1;
}

void FlyManned(VehicleDcb& aircraft) {
    drive_CheckSeats(aircraft);
    FollowPilotsView(aircraft);
    if (!drive_IsDecidedHere(aircraft)) return;
    if (!aircraft.holder || aircraft.flags.Has(DcbFlag::kDisabled)) return Abandon(aircraft);
    aircraft.state_timer = 0;
    drive_IsSteeredByPlayer(aircraft) ? FlyByPlayer(aircraft, *aircraft.holder) : FlyByAi(aircraft);
}

}  // namespace

bool pilot_IsAloft(const VehicleDcb& aircraft) {
    return aircraft.flags.Has(DcbFlag::kAirborne) && aircraft.ai->goal.pos.z - aircraft.ground_z > kFixOne;
}

void pilot_TakeControls(VehicleDcb& aircraft, bool lifts) {
    if (drive_IsDrivable(aircraft)) {
        FlyManned(aircraft);
    } else if (NetGame.is_host) {
        FlyUnmanned(aircraft);
    }
    if (!(NetGame.is_host ? lifts : aircraft.flags.Has(DcbFlag::kHoldsHeight))) Ground(aircraft, kGentlyDown);
    if (NetGame.is_host) aircraft.flags.SetIf(aircraft.ai->lift_height != 0, DcbFlag::kHoldsHeight);
}
