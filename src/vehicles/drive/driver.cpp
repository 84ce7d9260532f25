// vehicles/drive/driver.cpp
#include "ai/route.h"
#include "ai/states.h"
#include "characters/world_update.h"
#include "code/dcb_pool.h"
#include "code/seats/seats.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "terrain/sky/env_def.h"
#include "vehicles/crew.h"
#include "vehicles/drive/drive.h"
#include "weapons/local_player.h"

using enum AiState;

namespace {

constexpr int32_t kThreeQuarters = kFixOne * 3 / 4;
constexpr int32_t kAhead = math_Degrees(30);

// The directions of the keys, against the clock from straight ahead.
enum Direction { kForward, kForwardLeft, kLeft, kBackLeft, kBack, kBackRight, kRight, kForwardRight };

void Halt(Drive& drive) {
    drive.ai.goal.yaw = drive.vehicle.loc.yaw;
    drive.ai.want_speed = drive.ai.key_turn = 0;
    drive.vehicle.flags.Clear({DcbFlag::kHorn, DcbFlag::kExtraKey, DcbFlag::kHandBrakeWanted});
}

// The computer

void SlowForTurn(Drive& drive, int32_t error) {
    AiRecord& ai = drive.ai;
    if (int64_t{drive.physics.turn_rate2} * 64 >= ai.turn_step) return;
    const auto slow_beyond = [&](std::initializer_list<int32_t> degrees) {
        for (const int32_t limit : degrees) {
            if (math_Abs(error) > math_Degrees(limit)) ai.want_speed = math_MulFixRound(ai.want_speed, kThreeQuarters);
        }
    };
    drive.chassis == Chassis::kBoat ? slow_beyond({15, 30, 45}) : slow_beyond({30, 60});
}

// A boat steers against its drift, and slows down until that has ended.
void CounterDrift(Drive& drive) {
    constexpr std::pair<int32_t, int32_t> kSlowings[] = {
        {0x800, kThreeQuarters}, {0x1000, kFixOne / 2}, {0x2000, kFixOne * 3 / 8}, {0x3000, kFixOne / 4}};
    const VehicleDcb& boat = drive.vehicle;
    const int32_t drift = math_MulRot(math_SinCos(boat.loc.yaw - math_Bearing(boat.vel)).sin,
                                      std::min(math_FlatLength(boat.vel), kFixOne));
    drive.ai.goal.yaw += drift * 0x4000;
    for (const auto& [beyond, factor] : kSlowings) {
        if (math_Abs(drift) > beyond) drive.ai.want_speed = math_MulFixRound(drive.ai.want_speed, factor);
    }
}

// A fight that does not keep to the route says itself where to turn.
bool TurnsAsItFights(const AiRecord& ai) {
    return ai.state == kGroundEvade || (ai.state == kGroundCombat && !ai.def->combat_flags.Has(AiTactic::kFollowWp));
}

void FollowRoute(Drive& drive) {
    VehicleDcb& vehicle = drive.vehicle;
    AiRecord& ai = drive.ai;
    drive_PlanTurn(vehicle, 32);
    const int32_t error = drive_Within(ai.target.heading - vehicle.loc.yaw, ai.turn_step);
    SlowForTurn(drive, error);
    // A little more than it must, but never round the other way.
    const bool turns_about = math_Abs(error) > math_Degrees(160);
    ai.goal.yaw = vehicle.loc.yaw + error + (drive.chassis == Chassis::kBoat || turns_about ? 0 : error >> 3);
    if (drive.chassis == Chassis::kBoat) CounterDrift(drive);
}

void DriveByAi(Drive& drive) {
    VehicleDcb& vehicle = drive.vehicle;
    AiRecord& ai = drive.ai;
    if (ai.state == kGroundPretty) ai_ForceState(ai, kGroundFollowWp);
    ai.ai_heading_copy = ai.ai_heading;
    ai.want_speed = std::min(ai.ai_speed, drive.top_speed);
    drive_CheckCrew(vehicle);
    if (TurnsAsItFights(ai)) {
        ai.turn_step = 0;  // the way back to its route is a new turn
    } else {
        FollowRoute(drive);
    }
    drive_KeepClear(vehicle);
    if (drive_AwaitsBoarders(vehicle)) Halt(drive);
}

// What nobody can drive goes as its state says. Disabling it changes nothing, on purpose: that is about drivers.
void DriveUnmanned(Drive& drive) {
    const bool parked = drive.ai.state == kGroundPretty;
    drive.ai.want_speed = parked ? 0 : drive.ai.ai_speed;
    drive.ai.ai_heading_copy = parked ? 0 : drive.ai.ai_heading;
}

// The player

bool UsesAxes(const DCB& driver) { return driver.ctrl_extra != decltype(driver.ctrl_extra){}; }

// Once he has steered by key or stick, the vehicle no longer follows his eyes.
void NoteOwnSteering(const VehicleDcb& vehicle, DCB& driver) {
    const int direction = vehicle.hand_brake ? vehicle.forced_dir : dcb_MoveDirection(driver);
    if (UsesAxes(driver) || (driver.control_bits.Has(Control::kThrottle) && direction != kForward))
        driver.control_bits.Set(Control::kFreeLook);
}

// Without a stick that steers, the vehicle goes where he looks, or straight on.
void ChooseHeading(Drive& drive, const DCB& driver) {
    const auto [throttle, first, second] = driver.ctrl_extra;
    const int8_t steering = std::abs(first) > std::abs(second) ? first : second;
    int32_t& heading = drive.ai.goal.yaw;
    if (steering != 0) {
        heading = drive_TurnByAxis(heading, steering, drive.vehicle, int64_t{drive_SteeringLimit(drive)} * 64);
    } else {
        heading = driver.control_bits.Has(Control::kFreeLook) ? drive.vehicle.loc.yaw : driver.loc.yaw;
    }
}

// Sets the speed that he asks for, and answers the direction.
int ReadThrottle(Drive& drive, const DCB& driver) {
    const FlagSet<Control> keys = driver.control_bits;
    const bool extra_keys_steer = drive.chassis == Chassis::kSimple || drive.chassis == Chassis::kBoat;
    drive.ai.want_speed = drive.top_speed;
    if (extra_keys_steer && keys.Has(Control::kExtraKey2)) return kForwardRight;
    if (extra_keys_steer && keys.Has(Control::kExtraKey1)) return kForwardLeft;
    if (keys.Has(Control::kThrottle) && !drive.vehicle.hand_brake) return dcb_MoveDirection(driver);
    drive.ai.want_speed = -(driver.ctrl_extra[0] * drive.top_speed) >> 7;
    return drive.vehicle.hand_brake ? dcb_MoveDirection(driver) : kForward;
}

void ReadButtons(Drive& drive, FlagSet<Control> keys) {
    FlagSet<DcbFlag>& flags = drive.vehicle.flags;
    flags.SetIf(keys.Has(Control::kHorn), DcbFlag::kHorn);
    if (drive.chassis != Chassis::kWheeled && drive.chassis != Chassis::kBike) return;
    flags.SetIf(keys.Has(Control::kExtraKey1), DcbFlag::kExtraKey);
    flags.SetIf(keys.Has(Control::kExtraKey2), DcbFlag::kHandBrakeWanted);
}

// The longer a key is held, the harder it steers.
void FollowKeys(Drive& drive, int direction) {
    AiRecord& ai = drive.ai;
    const VehicleDcb& vehicle = drive.vehicle;
    if (direction == kForward) {
        ai.key_turn = 0;
        return;
    }
    if (ai.key_turn < math_Degrees(drive.chassis == Chassis::kBoat ? 45 : 50)) ai.key_turn += math_Degrees(2);
    if (drive.chassis == Chassis::kBike && (drive.IsAirborne() || vehicle.wheelie || vehicle.wheelie_lift)) return;

    ai.goal.yaw = vehicle.loc.yaw + (direction < kBack ? ai.key_turn : direction > kBack ? -ai.key_turn : 0);
    if (direction == kLeft || direction == kRight) ai.want_speed = 0;
    if (direction >= kBackLeft && direction <= kBackRight)
        ai.want_speed = -ai.want_speed >> (drive.chassis == Chassis::kBike ? 3 : 1);
}

void DriveByPlayer(Drive& drive, const DCB& driver) {
    AiRecord& ai = drive.ai;
    ai_ForceState(ai, kGroundPretty);
    const int direction = ReadThrottle(drive, driver);
    ai.want_speed = drive_Throttled(ai.want_speed, driver);
    ReadButtons(drive, driver.control_bits);
    ChooseHeading(drive, driver);
    FollowKeys(drive, direction);
    if (!NetGame.is_host) ai.want_speed = (ai.net_speed + ai.want_speed) >> 1;
}

bool IsInTheWay(const DCB& vehicle, const DCB& other) {
    const FixVec3 way = vehicle.loc.pos - other.loc.pos;
    if (!math_WithinBox({way.x, way.y, 2 * way.z}, other.bound_radius + kFixOne + vehicle.bound_radius)) return false;
    const int32_t bearing = math_Bearing(way);
    const auto extent = [&](const DCB& body) {
        return body.bound_radius / 2 + math_MulRot(math_Abs(math_Cos(body.loc.yaw - bearing)), body.bound_radius / 2);
    };
    return math_Length(way) <= extent(vehicle) + extent(other) + kFixOne &&
           math_AngleBetween(vehicle.loc.yaw, bearing + kHalfTurn) <= kAhead;
}

}  // namespace

void drive_TakeControls(Drive& drive) {
    VehicleDcb& vehicle = drive.vehicle;
    if (!drive_IsDrivable(vehicle)) {
        if (NetGame.is_host) DriveUnmanned(drive);
        return;
    }
    drive_CheckSeats(vehicle);
    if (!drive_IsDecidedHere(vehicle)) return;
    DCB* driver = vehicle.holder;
    if (driver && driver->flags.Has(DcbFlag::kPlayer)) NoteOwnSteering(vehicle, *driver);

    // No boat is ever disabled, on purpose.
    if (!driver || (vehicle.flags.Has(DcbFlag::kDisabled) && drive.chassis != Chassis::kBoat)) {
        Halt(drive);
        aiveh_AbandonCheck(vehicle);
        return ai_ForceState(drive.ai, kGroundPretty);
    }
    vehicle.state_timer = 0;
    drive_IsSteeredByPlayer(vehicle) ? DriveByPlayer(drive, *driver) : DriveByAi(drive);
}

bool drive_IsDecidedHere(const DCB& vehicle) {
    return NetGame.is_host || (vehicle.holder && player_IsLocal(*vehicle.holder));
}

void drive_CheckSeats(VehicleDcb& vehicle) {
    const DCB* driver = vehicle.holder;
    const bool at_controls =
        driver && (driver->ride_state == SeatKind::kController || driver->ride_state == SeatKind::kDriver);
    if (!at_controls || driver->controlled != &vehicle || driver->seat != vehicle.def->seat_points[kControlSeat]) {
        vehicle.holder = nullptr;
        vehicle.seat_riders[kControlSeat] = kNoHandle;
    }
    aiveh_FreeVacatedSeats(vehicle);
}

bool drive_EyesAboveWater(const DCB& driver) { return !env_IsUnderWater(driver.loc.pos.z + driver.view_offset.z); }

bool drive_IsSteeredByPlayer(const DCB& vehicle) {
    return vehicle.holder->flags.Has(DcbFlag::kPlayer) && drive_EyesAboveWater(*vehicle.holder);
}

// One that has lost too many of its crew on the way burns out.
void drive_CheckCrew(VehicleDcb& vehicle) {
    const int32_t crew = vehicle.def->physics.minai;
    if (crew >= 2 && !seat_NearMount(vehicle) && seat_CountRiders(vehicle) < crew) {
        vehicle.hit_points = std::min(vehicle.hit_points, vehicle.def->critical_hp);
    }
}

// The wider the last waypoint was, the wider it swings towards the next. Whoever is pushed off his way, or has missed
// the waypoint, has a greater turn before him than he planned.
void drive_PlanTurn(VehicleDcb& vehicle, int32_t haste) {
    AiRecord& ai = *vehicle.ai;
    if (ai.target.kind == GoalKind::kNone) return;
    if (ai.turn_step == 0) ai_TargetHeading(vehicle, ai.target);
    const int32_t turn = math_AngleBetween(vehicle.loc.yaw, ai.target.heading);
    ai.turn_step = std::max(ai.turn_step, turn / ((std::max(ai.turn_scale, 0) >> 15) + 32) * haste);
}

// By a factor that wanders between a quarter and three quarters, so that two in each other's way come loose. Aircraft
// mind no barrels.
void drive_KeepClear(VehicleDcb& vehicle) {
    const bool flies = vehicle.ai->def->type == AiType::kHelo;
    const auto factor = static_cast<int32_t>(((WorldTicks * 256 + vehicle.ssn) & 0x7FFF) + 0x4000);
    for (const DCB& other : dcb_Vehicles()) {
        if (&other == &vehicle || &other == vehicle.parent || other.parent == &vehicle) continue;
        if (other.flags.Has(DcbFlag::kHidden)) continue;
        if ((flies && !dcb_IsVehicle(other)) || !IsInTheWay(vehicle, other)) continue;
        vehicle.ai->want_speed = math_MulFixRound(vehicle.ai->want_speed, factor);
    }
}

bool drive_AwaitsBoarders(VehicleDcb& vehicle) {
    for (const DCB& person : dcb_People()) {
        const PlacementRec* orders = person.placement_rec;
        if (!orders || orders->order != kOrderFollow || orders->order_key != vehicle.ssn) continue;
        if (person.ride_state == SeatKind::kOnFoot && !person.flags.HasAny({DcbFlag::kHidden, DcbFlag::kDead}))
            return seat_CanEnter(vehicle, nullptr);
    }
    return false;
}

int32_t drive_TurnByAxis(int32_t heading, int8_t axis, const DCB& vehicle, int64_t reach) {
    const int32_t ahead = heading - vehicle.loc.yaw - (axis * 192426 >> 1);
    return vehicle.loc.yaw + drive_Within(ahead, static_cast<int32_t>(std::min<int64_t>(reach, kQuarterTurn)));
}

int32_t drive_Throttled(int32_t speed, const DCB& driver) {
    return speed >>
           (driver.control_bits.Has(Control::kHalfSpeed) + 2 * driver.control_bits.Has(Control::kQuarterSpeed));
}
