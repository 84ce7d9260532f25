// code/weapons/weapon_firing.h
//
// What goes with a shot, be it fired here or shown for another machine: whether it may be fired, the heat that it
// leaves, the sound of sustained fire, and the kick of a tank's gun. The slot has a weapon.
#pragma once

#include <cstdint>

struct DCB;
struct InvSlot;
struct ItemAction;
struct WeaponDef;

// Whether the holder may fire it now. A weapon that is empty or drowned is also asked for the state that says so.
bool wpn_CanFire(InvSlot& slot, DCB& holder);

// Whether water has reached a weapon that is not made for it: that puts out its effects and cools it.
bool wpn_IsQuenched(const InvSlot& slot, const DCB& holder);

// Heat is not stored: the slot knows when it will be cold, and loses its weapon's decay in every tick until then.
inline constexpr int32_t kHottestToFire = 65535;
int32_t wpn_HeatLevel(const InvSlot& slot);
void wpn_AddHeat(InvSlot& slot);  // of one shot

// Keeps the fire loop going through the recoil and for `margin` ticks more. The first shot plays the head sound.
inline constexpr int32_t kLongestFireLoop = 20;  // of a weapon that is fired here; others' shots add to it
void wpn_SoundShot(InvSlot& slot, const DCB& holder, int32_t margin);
void wpn_ExtendFireLoop(InvSlot& slot, const ItemAction& through, int32_t margin);

// The holder stabs or throws, with a weapon of that kind.
void wpn_MoveArm(const WeaponDef& weapon, DCB& holder);

// Rocks the tank whose gun he mans, by the action's value. Nothing in any other seat.
void wpn_PushTankBack(const ItemAction& action, InvSlot& slot, const DCB& gunner);
