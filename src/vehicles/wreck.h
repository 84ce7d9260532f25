// vehicles/wreck.h
//
// The end of a vehicle, and its return.
#pragma once

struct DCB;
struct VehicleDcb;

// A wreck of which the host tells a newcomer fell long ago: it makes no noise, throws no parts and hurts nobody.
enum class Wrecking { kSeen, kQuiet };

// Blows up a vehicle or any other destructible thing: its wreck takes its place, parts fly, and it falls, drifts or
// sinks by its "unit_type" until it lies.
void aiveh_Wreck(DCB& object, Wrecking how = Wrecking::kSeen);

// The same for an aircraft, which may be on the ground already.
void aiveh_DestroyHelicopter(DCB& aircraft, bool falling, Wrecking how = Wrecking::kSeen);

// The move routines of wrecks, which saved games name by number.
void aiveh_WreckFall(DCB& wreck);
void aiveh_WreckDrift(DCB& wreck);
void aiveh_HelicopterFall(DCB& wreck);
void aiveh_CrashSettle(DCB& wreck);
void aiveh_WreckRest(DCB& wreck);
void aiveh_WreckRestHelicopter(DCB& wreck);

// Makes a wreck a new vehicle again, where it stands.
void aiveh_Restore(DCB& vehicle);

// After a wreck was put somewhere else: what burns on it goes along.
void aiveh_CarryFire(DCB& wreck);

// The fire of a wreck that burnt when the game was saved.
void aiveh_BurnOn(VehicleDcb& wreck);

// Stops the vehicle's dust and wakes, for good.
void aiveh_ReleaseEmitters(DCB& vehicle);

// Those, its fire, and all that its wreck shows. For any object.
void aiveh_StopEffects(DCB& object);

// The routines of the AI's dying and dead states.
void aiveh_HeloDyingEnter(DCB& vehicle);
void aiveh_HeloDyingThink(DCB& vehicle);
void aiveh_HeloDeadEnter(DCB& vehicle);
void aiveh_HeloDeadThink(DCB& vehicle);
void aiveh_GroundDyingEnter(DCB& vehicle);
void aiveh_GroundDyingThink(DCB& vehicle);
void aiveh_GroundDeadEnter(DCB& vehicle);
void aiveh_GroundDeadThink(DCB& vehicle);
