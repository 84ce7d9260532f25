// vehicles/wreck.h
//
// The end of a vehicle, and its return.
#pragma once

struct DCB;

// Blows up a vehicle or any other destructible thing: its wreck takes its place, parts fly, and its riders die.
void aiveh_Wreck(DCB& object);

// Makes a wreck a new vehicle again, where it stands.
void aiveh_Restore(DCB& vehicle);

// Stops every particle effect of the vehicle, for good.
void aiveh_ReleaseEmitters(DCB& vehicle);

// The routines of the AI's dying and dead states.
void aiveh_HeloDyingEnter(DCB& vehicle);
void aiveh_HeloDyingThink(DCB& vehicle);
void aiveh_HeloDeadEnter(DCB& vehicle);
void aiveh_HeloDeadThink(DCB& vehicle);
void aiveh_GroundDyingEnter(DCB& vehicle);
void aiveh_GroundDyingThink(DCB& vehicle);
void aiveh_GroundDeadEnter(DCB& vehicle);
void aiveh_GroundDeadThink(DCB& vehicle);
