// code/ammo/ammo_class.h
//
// Ammunition classes: the pouches that loose rounds are counted in. Weapons of one class draw on the same count, and
// each class has a limit to what one holder can carry. "weapon.def" declares them by naming them.
#pragma once

#include <cstdint>
#include <string_view>

// Ten classes are always there: "CLASS_MANA", "CLASS_HP" and "CLASS_POWER1" to "CLASS_POWER8", numbered from 1.
inline constexpr int kNoAmmoClass = 0;
inline constexpr int kManaClass = 1;

// Leaves those ten, and no limits.
void ammo_ResetClasses();

// The number of the class of that name, without regard to case; kNoAmmoClass when there is none.
int ammo_ClassByName(std::string_view name);

// The same, but an unknown name gets the next number. kNoAmmoClass when the 127 numbers are used up.
int ammo_DeclareClass(std::string_view name);

int ammo_ClassCount();

// 0 until it is set, and for a number that is no class.
int32_t ammo_CarryLimit(int ammo_class);
void ammo_SetCarryLimit(int ammo_class, int32_t limit);
