// vehicles/drive/drive.h
//
// The first half of a vehicle's tick: who drives it, what he wants, and the velocity that comes of that. Each class's
// update is a list of these steps and a few of its own, and ends in its dynamics. The vehicle has an AI record, whose
// `want_speed` and `goal.yaw` say where it is to go.
#pragma once

#include <span>
#include <string_view>

#include "ai/ai_record.h"
#include "code/items/itemdef.h"
#include "vehicles/body/body.h"
#include "vehicles/contact/dynamics.h"

void aiveh_WheeledUpdate(VehicleDcb& vehicle, Amphibious amphibious);
void aiveh_SimpleUpdate(VehicleDcb& vehicle, Amphibious amphibious);
void aiveh_BoatUpdate(VehicleDcb& boat, Amphibious amphibious);
void aiveh_BoatSimpleUpdate(VehicleDcb& boat, Amphibious amphibious);
void aiveh_TankUpdate(VehicleDcb& tank);
void aiveh_BikeUpdate(VehicleDcb& bike);
void aiveh_HelicopterUpdate(VehicleDcb& aircraft);

enum class Chassis { kWheeled, kSimple, kTank, kBike, kBoat };

struct Drive {
    VehicleDcb& vehicle;
    AiRecord& ai;
    const VehiclePhysics& physics;
    Chassis chassis;
    int32_t top_speed;
    BodyAxes axes;  // at the start of the tick

    bool IsAirborne() const { return vehicle.flags.Has(DcbFlag::kAirborne); }
    bool IsSliding() const { return vehicle.slide_dir != FixVec3{}; }
    bool IsAskew() const { return vehicle.tumbling || vehicle.crashed; }
};

// Upkeep (upkeep.cpp)

inline bool drive_IsDrivable(const DCB& vehicle) { return vehicle.def->attrib.Has(ItemAttrib::kPlayerControl); }
inline bool drive_IsCritical(const DCB& vehicle) {
    return vehicle.hit_points >= 1 && vehicle.hit_points <= vehicle.def->critical_hp;
}

// True in one tick of so many, which differs from vehicle to vehicle.
bool drive_IsDue(const DCB& vehicle, uint32_t period);

// What every ground vehicle and boat does before it is steered: its state, its damage, what it rides on, and on a
// client the way to where the host has it.
Drive drive_Begin(VehicleDcb& vehicle, Chassis chassis);

// Parts of that, which aircraft share.
void drive_WatchHealth(VehicleDcb& vehicle, AiState parked, AiState dying, AiState dead);
void drive_DrainCritical(VehicleDcb& vehicle, uint32_t warning_period);
void drive_CarryFire(VehicleDcb& vehicle, FixVec3 position);
void drive_MoveAttachments(VehicleDcb& vehicle);

// The host's word, on a client (smoothing.cpp)

struct Smoothing {
    int32_t snap_beyond;      // further away it jumps ...
    bool snaps_z, snaps_yaw;  // ... with these too
    int32_t still_within;     // nearer it stays
    int16_t most_ticks;
    bool follows_z, follows_yaw;
};

void drive_FollowHost(VehicleDcb& vehicle, const Smoothing& smoothing);

// A `snap_beyond`, from that of a moving vehicle. One that is slow by the host's report, below kSlowReport, jumps
// sooner.
inline constexpr int32_t kSlowReport = 293;
int32_t drive_SnapDistance(const VehicleDcb& vehicle, bool reported_slow, int32_t moving);

// The driver (driver.cpp)

// Sets what the vehicle wants: by the player's keys, by its AI, or to stand.
void drive_TakeControls(Drive& drive);

// Parts of that, which aircraft share.
bool drive_IsDecidedHere(const DCB& vehicle);  // on the host, and on the client whose player drives
void drive_CheckSeats(VehicleDcb& vehicle);
bool drive_EyesAboveWater(const DCB& driver);
bool drive_IsSteeredByPlayer(const DCB& vehicle);  // he lets go when his head is under water
void drive_CheckCrew(VehicleDcb& vehicle);
void drive_PlanTurn(VehicleDcb& vehicle, int32_t haste);
void drive_KeepClear(VehicleDcb& vehicle);
bool drive_AwaitsBoarders(VehicleDcb& vehicle);

// Turns the heading that a stick of -128 to 127 asks for by one tick. It keeps within `reach` of the hull: from further
// ahead the vehicle would go on turning once he has let go, and in the end the other way round.
int32_t drive_TurnByAxis(int32_t heading, int8_t axis, const DCB& vehicle, int64_t reach);

// Halves or quarters it for a driver who asks for that.
int32_t drive_Throttled(int32_t speed, const DCB& driver);

// Speed and motion (motion.cpp)

// Moves the steering towards the wanted heading, less at speed. 64 times the limit is the greatest turn that it heeds.
void drive_Steer(Drive& drive);
int32_t drive_SteeringLimit(const Drive& drive);
int32_t drive_YawRate(const VehicleDcb& vehicle, int32_t speed);

// The wanted speed, less on a slope; and the change that leads there, before any limit.
int32_t drive_TargetSpeed(const Drive& drive);
inline int32_t drive_RawChange(const Drive& drive, int32_t target) { return (target - drive.vehicle.speed + 16) >> 5; }

inline int32_t drive_Within(int32_t value, int32_t limit) { return std::max(std::min(value, limit), -limit); }

// Against its motion; `at_rest` when it has none.
inline int32_t drive_Braking(const Drive& drive, int32_t amount, int32_t at_rest) {
    return drive.vehicle.speed > 0 ? -amount : drive.vehicle.speed < 0 ? amount : at_rest;
}

// The change that gripping wheels allow, and sliding ones.
int32_t drive_GripChange(const Drive& drive, int32_t target, int32_t change);
int32_t drive_SlideChange(Drive& drive, int32_t change);
void drive_ChangeSpeed(VehicleDcb& vehicle, int32_t target, int32_t change);

void drive_TurnWheels(Drive& drive, int32_t target);

// The velocity of wheels on the ground: along `way`, or along the slide while there is one.
void drive_Roll(Drive& drive, FixVec3 way);

// Turns the slide towards the nose.
void drive_BendSlide(Drive& drive, int32_t angle);

// A slide that is not on its wheels ends, unless it is young.
void drive_AgeSlide(Drive& drive);

// A tumbling body that has slowed down crashes; a faster one throws up dirt.
void drive_ScrapeAlong(VehicleDcb& vehicle);

// Slows a land vehicle in water, and drowns it.
void drive_Wade(VehicleDcb& vehicle);

// Holds the rates of turn within reason and turns it by them. On its roof it loses `damage`.
void drive_Spin(VehicleDcb& vehicle, int32_t damage);

inline constexpr int32_t kTurretStep = 0x2108421;
void drive_TurnTurret(AiRecord& ai, int32_t step = kTurretStep);

// Sounds and rotors (engine.cpp)

inline constexpr int32_t kFullRotorSpeed = 0xCCCCCC0;
inline constexpr int32_t kRotorAcceleration = 0x2D82D;

// The engine's loop and its gears. `turning` is how fast a tank swivels.
void drive_SoundEngine(Drive& drive, int32_t turning = 0);
void drive_SoundSkid(Drive& drive);
void drive_SoundHorn(VehicleDcb& vehicle);
void drive_SoundIgnition(VehicleDcb& vehicle, bool stops_loop = true);

// A fan or propeller, while somebody is at the controls.
void aiveh_SpinRotorGround(VehicleDcb& vehicle);

// A helicopter's rotor, with its downwash. False on the host while it is too slow to lift.
bool aiveh_SpinRotor(VehicleDcb& helicopter);

// The end of a land vehicle's tick: turret, horn, ignition and fan.
void drive_Finish(Drive& drive);
