// loop/mission_items.h
//
// The steps of a mission's start that go over all its objects, in the order in which they run.
#pragma once

struct DCB;

// Loads the models of every item that the mission has or may bring in, and binds the objects to them.
void game_EnableMissionItems();

// Flags, goals and targets get the names that the HUD shows.
void game_NameMissionObjects();

// Finds the rooms that things stand in.
void game_SettleObjects();

// Lights the lamps that models carry.
void game_StartObjectEffects();

// Looks up the items' particle effects, and starts those that play by themselves.
void game_ResolveItemEffects();

// Puts the vehicles that players may drive on what lies under them, and notes that as the place where they come back.
void game_SettleVehicles();

// The same for one that comes in later. The collision lists must have it already.
void game_SettleVehicle(DCB& vehicle);

// Which team the targets belong to.
void game_FindDefenders();
