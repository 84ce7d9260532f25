// code/weapons/invslot.h
//
// One weapon as somebody holds it: which weapon, what is in its clip, how hot it is and what it is doing just now.
// A soldier's inventory has a slot for every category and rank of the weapon table; a mounted gun has its slots
// in its own record. Plain data: all zero is an empty slot.
#pragma once

#include <array>
#include <cstdint>

#include "core/flag_set.h"
#include "core/types.h"

struct DCB;
struct EffectInstance;
struct WeaponDef;

// What a weapon can be doing. "weapon.def" may give each state an action (code/actions/item_action.h).
enum class WeaponState : int32_t {
    kIdle,
    kEmptyIdle,
    kFire,
    kRecoil,
    kReload,
    kEmpty,
    kSwitchTo,
    kSwitchFrom,
    kSwitchRank,
    kScopeUp,
    kScopeDown,
    kOverheated,
};
inline constexpr int kWeaponStateCount = 12;

// How far the action of the current state has got. With no flag set the slot has not run an action yet.
enum class SlotStatus : uint8_t {
    kEntered = 0x1,       // in this tick
    kStarted = 0x2,       // animation, sound and effect have begun
    kDone = 0x4,          // the next state may be entered
    kReplayed = 0x40,     // another machine's shot is shown, or the gun was left: states follow each other at once
    kReloadAsked = 0x80,  // the host has been asked for the rounds
};

enum class SlotView : uint8_t {
    kKeepOrigin = 0x1,    // effects leave `origin` as it is
    kFirstPerson = 0x2,   // effects belong to the first-person model
    kAimingSight = 0x10,  // while the HUD asks where a vehicle's weapon points
};

struct InvSlot {
    WeaponDef* weapon;  // null = the slot is empty
    DCB* holder;

    // The state machine.
    WeaponState state;
    WeaponState request;               // kIdle = nothing is asked for
    WeaponState request_after_switch;  // asked for when a switch ends
    FlagSet<SlotStatus> status;
    int32_t countdown;        // ticks left of the current action
    int16_t switch_progress;  // 0 = raised, -900 = lowered

    // Firing.
    int16_t clip_rounds;  // for weapons without an ammunition bucket
    uint8_t fire_mode;    // as the last fire request gave it
    uint8_t burst_left;
    uint8_t fire_loop_ticks;  // left of the looping fire sound
    int32_t heat_time;        // the tick at which it is cold again; 0 = cold

    // Sights.
    int16_t zero;        // in steps of the weapon's `zero_step`; -1 = automatic
    int32_t zero_range;  // the elevation that setting needs, from the weapon's range table
    int32_t zero_angle;  // the parallax at that distance
    int32_t zoom;        // magnification
    int32_t crosshair;

    // Particle effects.
    EffectInstance* action_effect;
    WeaponState action_effect_state;  // whose action started it
    uint8_t effect_barrel;            // of the shot that is made, or was last
    uint8_t effect_point;             // user point of the holder's model, from 1
    FlagSet<SlotView> view_flags;
    Placement origin;  // where the last effect appeared

    bool IsAtRest() const { return status.Empty() || status == SlotStatus::kDone; }
    bool MayChangeState() const { return IsAtRest() || status == SlotStatus::kReplayed; }
    bool IsSwitching() const { return state == WeaponState::kSwitchTo || state == WeaponState::kSwitchFrom; }
};

inline constexpr int kWeaponCategories = 12;
inline constexpr int kWeaponRanks = 65;
using Inventory = std::array<InvSlot, kWeaponCategories * kWeaponRanks>;

// One count for each ammunition class, or for each ammunition bucket.
inline constexpr int kAmmoCounters = 128;
using AmmoCounts = std::array<int32_t, kAmmoCounters>;

constexpr int inv_SlotNumber(int category, int rank) { return category * kWeaponRanks + rank; }
