// loop/saves/saved_player.h
//
// The local player in a saved game: his own block with his soldier's record behind it, his ammunition, his inventory.
#pragma once

#include "loop/saves/section.h"

struct WeaponDef;

inline constexpr size_t kSavedAmmoBytes = 4656;
inline constexpr size_t kSavedSlotBytes = 100;

// The number of a weapon in a saved game: its `stat_id`, or for one without, a number below 0. 0 for null.
int32_t save_WeaponKey(const WeaponDef* weapon);

void save_WritePlayer(SaveBytes& out);
void save_WriteAmmunition(SaveBytes& out);
void save_WriteInventory(SaveBytes& out);

struct SavedPlayer {
    ByteSpan block, soldier;
    FoundSection loadout, ammunition, inventory;
    int32_t held_weapon;  // its key
};

// Whether it is about the soldier that he has in this mission.
bool save_IsSoundPlayer(const SavedPlayer& saved);

// After the other objects: his soldier, what he carries, and what he holds. He stands beside his vehicle ...
void save_RestorePlayer(const SavedPlayer& saved);

// ... and counts his rounds when he sits in it again, for at a gun he has none of his own.
void save_RestoreAmmunition(const SavedPlayer& saved);

// What he brought along from the mission before, and its script's G variables: whoever begins this one again has them
// again. Nothing is written of a mission that no other led to.
extern const size_t kSavedHandOverBytes;
void save_WriteHandOver(SaveBytes& out);
void save_RestoreHandOver(const FoundSection& found);
