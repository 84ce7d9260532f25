// loop/mission_items.h
//
// The steps of a mission's start that go over all its objects, in the order in which they run.
#pragma once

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

// Which team the targets belong to.
void game_FindDefenders();
