// mission/create_object.h
//
// From a mission's record to a world object. Creating takes what the record says; completing takes what the item and
// its model say, and is the last step of everyone who makes objects.
#pragma once

#include <cstdint>
#include <span>

#include "core/types.h"

struct DCB;
struct MissionObjectRec;
struct TextTable;
struct VehicleDcb;

// Clears the slot and makes the object in it; its names come from `texts`, which may be null. False, and the slot
// free, for a record that has no place in this game or in that pool, or whose item does not exist.
// A player start becomes the local player's soldier; in a network game it is only noted. What the host has announced
// has its place by that.
bool mission_CreateObject(DCB& slot, const MissionObjectRec& record, const TextTable* texts);

// In a network game.
struct PlayerStart {
    Placement loc;
    int32_t team;
    bool above_ground = false;  // its height is counted from there, until a project's objects are placed on the terrain
};
void mission_AddPlayerStart(const PlayerStart& start);
std::span<PlayerStart> mission_PlayerStarts();

// Completes an object whose item, place, models and routines are set: bounds, matrix, home, shadow and face.
void dcb_InitFromDef(DCB& object);

// The steps before and after that for an object that is made during a mission, and has its `def`: its item's models,
// hit points and mana; the init routine of its class.
void mission_BindToItem(DCB& object);
void mission_RunInitRoutine(DCB& object);

// For a helicopter that begins in the air.
void mission_StartRotor(VehicleDcb& helicopter);

// Creates the guns that come with the object's item, among the moving things, as far as there is room. For an object
// that is made during a mission.
void mission_CreateSubObjects(DCB& object);

// At the start of a mission, once the items have their models: completes every object and runs its init routine.
void mission_InitAllObjects();

// To whom the settings gave none when they were made.
void mission_GiveShadowsAndFaces();

// For the loaders: the guns of every object, those of mounted things too. They are completed with all others, by
// mission_InitAllObjects.
void mission_CreateAllSubObjects();

// For mission_Clear: every placement record is free, and the next object thinks at once.
void mission_ResetCreation();
