// code/ammo/ammo_counts.h
//
// How much ammunition somebody has: loose rounds by ammunition class, and the rounds in his clips. Callers name the
// holder, and these operations know where his counts are kept:
//
//     class 1 ("CLASS_MANA")      in the object itself, whoever it is
//     a mounted gun, its gunner   in the gun, which has one count for all classes
//     a player                    in his record on the host of a network game, else in LocalPlayer
//     anybody else                nowhere: he reads 0 and changes are dropped. So does a player at the controls.
//
// Any class or bucket may be asked for; one that does not exist is kept nowhere.
#pragma once

#include <cstdint>
#include <optional>

#include "code/weapons/invslot.h"

// A count that neither grows nor shrinks.
inline constexpr int32_t kUnlimitedAmmo = -1;

// What a player carries.
struct PlayerArms {
    Inventory* slots;  // null before a mission starts
    AmmoCounts& class_counts;
    AmmoCounts& bucket_counts;
};

// Nothing when this machine does not keep them for that object.
std::optional<PlayerArms> inv_ArmsOf(const DCB& soldier);

// Loose rounds. The changes keep a count between 0 and its class's carry limit, and answer the new count.
// With the developers' unlimited ammunition every class reads as full.
int32_t inv_GetAmmoCount(DCB& holder, int ammo_class);
int32_t inv_SetAmmoCount(DCB& holder, int ammo_class, int32_t amount);  // below 0: kUnlimitedAmmo
int32_t inv_AddAmmo(int32_t amount, DCB& holder, int ammo_class);
int32_t inv_TakeAmmo(DCB& holder, int ammo_class, int32_t amount);

// Whether he has at least so many.
bool inv_HasAmmo(DCB& holder, int ammo_class, int64_t amount = 1);

// A clip that weapons share. There are as many buckets as ammunition classes, numbered from 0.
int32_t inv_GetClipCount(DCB& holder, int bucket);
void inv_SetClipCount(DCB& holder, int bucket, int32_t rounds);

// The clip of a slot with a weapon, be it the slot's own or a bucket.
int32_t inv_LoadedRounds(const InvSlot& slot, DCB& holder);
void inv_SetLoadedRounds(InvSlot& slot, DCB& holder, int32_t rounds);

// A player's counts as one row of 256 items: the classes, then the buckets. Taking stops at 0.
int32_t player_GetItemCount(const DCB& soldier, uint8_t item);
void player_TakeItemCount(const DCB& soldier, uint8_t item, int32_t amount);
