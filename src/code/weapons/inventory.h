// code/weapons/inventory.h
//
// Putting weapons into a soldier's slots, and rounds into their clips. A new life begins like this:
//
//     inv_Clear(slots, soldier);
//     wpnslots_loadall(soldier, slots, loadout);
//     inv_StartRoundsByClass(slots, soldier.char_class, class_counts);
//     inv_RefillAll(slots, &soldier);
//
// The counts themselves are in code/ammo/ammo_counts.h; what a slot does from tick to tick is in
// code/weapons/weapon_update.h.
#pragma once

#include <cstdint>
#include <span>

#include "code/dcb_flags.h"
#include "code/weapons/invslot.h"
#include "core/fixed_text.h"

// Weapons

// An idle slot with an empty clip, and the sights as the weapon starts with them. The weapon may be null.
void inv_InitSlot(InvSlot& slot, DCB* holder, WeaponDef* weapon);
void inv_Clear(Inventory& inventory, DCB& holder);

// Where the host says so, a sniper's rifle cannot zoom out. The holder may be null.
int32_t inv_LeastZoom(const DCB* holder, const WeaponDef& weapon);

// Sets `zero_angle` for the zero of a slot that has a weapon.
void inv_SetParallax(InvSlot& slot);

// What a soldier wears who carries it: armour, or a parachute.
FlagSet<DcbFlag2> inv_GearOf(const WeaponDef& weapon);

// The first that has "QuickSwitch", or null.
InvSlot* inv_QuickSwitchSlot(Inventory& inventory);

struct LoadoutEntry {
    FixedText<35> name;  // empty = unused
    WeaponDef* weapon;   // looked up by wpnslots_loadall
};

// Gives him the weapons of the list, with the armour and the parachute among them. An unknown name, and a weapon whose
// slot is taken, are logged and left out.
void wpnslots_loadall(DCB& soldier, Inventory& inventory, std::span<LoadoutEntry> loadout);

// Gives him the weapon that a pick-up offers, with its sub-classes, and its start rounds in place of those he had.
// Null when the pick-up has been taken or offers nothing.
InvSlot* inv_GiveWeapon(const DCB& pickup, Inventory& inventory, DCB& holder);

// Clips

// Sets the count of each weapon's class to what a soldier of that character class starts with.
void inv_StartRoundsByClass(const Inventory& inventory, int char_class, AmmoCounts& class_counts);

// Reloads: what is left in the clip goes back to the loose rounds, and the clip is filled from them. A mounted gun has
// only one slot, whatever the number. Any number may be given.
void inv_RepackClips(int slot_number, DCB& holder);

// Reload every slot, and empty every clip. Both leave a gunner alone, since his counts are the gun's.
void inv_RefillAll(Inventory& inventory, DCB* holder);
void inv_ResetAmmo(Inventory& inventory, DCB& holder);

// Takes a shot's round from the clip. A weapon without clips takes it from the loose rounds.
void inv_UseRound(InvSlot& slot, DCB& holder);

// Whether there is anything for the slot's weapon to fire, in the clip or loose.
bool inv_CanUse(const InvSlot& slot, DCB& holder);

// Full clips, counting the loaded rounds too: 0 to 127, or -1 for a weapon without clips.
int inv_GetClipsAvailable(DCB& holder, const InvSlot& slot);

inline constexpr int kEveryWeapon = -1;

// Whether he carries that weapon with exactly its start rounds, so that a pick-up would give him nothing. Only the
// host knows; elsewhere the answer is false.
bool inv_HasStartRounds(int weapon_index, DCB& holder);
