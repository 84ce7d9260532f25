// code/weapons/weapon_update.h
//
// A weapon in use is always in one of twelve states (code/weapons/invslot.h). Input, AI and network only ask for a
// state; the update enters it once the action of the present one is done, and runs that state's routine
// (code/weapons/weapon_states.h). An action waits for its start delay, does its work, and waits for its delay. A shot
// goes
//
//     idle -> fire -> recoil -> idle, or fire again, or reload, or emptyidle
//
// and with the trigger held takes the fire's start delay and delay, the recoil's delay, and 2 ticks more.
#pragma once

#include <cstdint>

struct InvSlot;

// Requests. All take a null slot. One that comes at the wrong moment is dropped.

// False when it is dropped. An "Auto" weapon that is firing has `input_action` happen again in the next tick.
bool wpn_RequestFire(InvSlot* slot, uint8_t mode, int32_t input_action);
bool wpn_RequestFireSimple(InvSlot* slot);

void wpn_RequestReload(InvSlot* slot);

// Dropped while a shot, its recoil or another weapon is asked for.
void wpn_RequestScopeUp(InvSlot* slot);
void wpn_RequestScopeDown(InvSlot* slot);

// These, when dropped, also cancel what was asked for before.
void wpn_RequestSwitchRank(InvSlot* slot);  // to another weapon of the category, without lowering it
void wpn_RequestSwitchTo(InvSlot* slot);

// Likewise. False while it is being raised or lowered already.
bool wpn_RequestSwitchFrom(InvSlot* slot);

// Whether it would take a request to fire.
bool inv_IsSlotReady(const InvSlot* slot);

// Runs the weapon of every soldier, and lets abandoned guns cool. Once a tick, after the objects have moved.
void wpn_UpdateAll();
