// weapons/player/saved_image.h
//
// LocalPlayer as a saved game holds it: a block of fixed layout, with handles for objects and numbers for slots.
#pragma once

#include <array>

#include "code/weapons/invslot.h"
#include "core/byte_reader.h"
#include "settings/loadout_text.h"
#include "weapons/player/weapon_choice.h"

using LocalPlayerImage = std::array<uint8_t, 12632>;

LocalPlayerImage player_WriteImage();

// Takes the place of the record, but for his inventory and his chosen slot, which stay. Any bytes may be given; false,
// and nothing is changed, when they name no soldier.
bool player_ReadImage(const LocalPlayerImage& image);

// What he takes along from one mission to the next (see player_KeepLocalSlots).
struct PlayerKit {
    Inventory slots;
    int held = kPrimaryWeaponSlot, special = kAnySlot;  // numbers of slots
    AmmoCounts class_counts = {}, bucket_counts = {};
    int32_t weight = 0;
    LoadoutText loadout = {};  // what he had been given: armouries show it, and refill it
};
inline PlayerKit CarriedKit;
