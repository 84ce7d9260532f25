// weapons/player/weapon_choice.h
//
// Which of his slots the local player holds, dropping it, and filling them up again. A choice does not change hands at
// once: it becomes LocalPlayer.chosen_slot, and the weapon in hand is asked to give way (code/weapons/weapon_update.h).
#pragma once

#include <cstdint>
#include <span>

#include "code/weapons/invslot.h"

inline constexpr int kAnySlot = -1;
inline constexpr int kPrimaryWeaponSlot = inv_SlotNumber(3, 0);  // in hand as a mission or a new life begins

// Puts the first weapon of that slot's category, or else any, straight into his hand. False when he has none.
bool player_SelectWeapon(int slot_number);

// He holds that slot's weapon from now on. With a mortar he looks level.
void player_TakeInHand(InvSlot& slot);

// Switches to a usable weapon in the category of that slot: to the next one, when he holds one of them already. Not
// while a shot is under way: the key of the weapon in his hand would hurry the bolt.
void player_SwitchWeaponSlot(int slot_number);

// Switches to the next or the previous weapon that has ammunition. Not before a shot is out.
void player_CycleWeapon(int direction);

// Switches to that slot. False when it is empty.
bool player_SelectSlot(InvSlot& slot);

// After his weapons have changed: he shows what has taken the place of the one in his hand. Whoever has lost that takes
// up another, of the kind that he chose last, or else any.
void player_FillEmptyHands();

// Makes it the chosen slot, and sets his aim, zoom and posture for it.
void player_RefreshWeapon(InvSlot& slot);

// Takes the weapon that a pick-up offers. False for anybody but the living local soldier.
bool player_PickUpWeapon(const DCB& pickup, DCB& soldier);

// Gives him the weapons whose indexes are the low bytes of the entries below 1.
void player_GiveListedWeapons(std::span<const int32_t> entries);

// Asks the host to lay the weapon down before him. False when it cannot be dropped; the key also obeys the game's rule.
bool player_DropWeapon(DCB& person);
bool player_DropWeaponKey(DCB& person);

// Empty every clip of a player's soldier, or give him what he starts with.
void player_ResetAmmo(DCB& soldier);
void player_Rearm(DCB& soldier);
