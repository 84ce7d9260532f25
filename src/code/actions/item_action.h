// code/actions/item_action.h
//
// Item actions: what happens when a weapon fires, reloads or is raised, or a power-up is taken or comes back.
// "weapon.def" and "powerup.def" declare them in "action" ... "end" blocks, whose lines their readers hand to
// action_ParseKeyword. All actions lie in one table for the whole run and never move; declaring a name again
// resets its entry.
#pragma once

#include <cstdint>
#include <string_view>

#include "core/fixed_text.h"
#include "core/types.h"

struct DCB;
struct InvSlot;
struct ItemAction;
struct ParseTokens;
struct SoundSet;

// What an action is run on: a weapon, a power-up, or neither.
struct ActionSubject {
    InvSlot* slot = nullptr;
    DCB* powerup = nullptr;
};

// The actor holds the weapon, or takes the power-up; there may be none.
using ActionFn = void (*)(const ItemAction& action, ActionSubject subject, DCB* actor);

// The default routine: plays the sounds, starts the register's ramp and spawns the particle effect. With a
// weapon's slot it also does what a shot or a recoil does to the weapon, which is how another machine's shot is shown.
void action_Run(const ItemAction& action, ActionSubject subject, DCB* actor);

// A delay of "auto": the weapon's animation decides it.
inline constexpr int32_t kAutoDelay = -1;

struct ItemAction {
    FixedText<63> name{};  // "<owner>_<block name>"

    ActionFn routine = action_Run;  // "function"
    uint32_t parameter = 0;         // the numbers after the routine's name, packed
    int32_t value = 0;              // "action_value"; to action_Run, the strength of a tank gun's recoil

    int32_t start_delay = 0;  // "delaystart": ticks, or kAutoDelay
    int32_t delay = 0;        // "delay" or "delayend": likewise

    FixedText<63> anim_name{};  // "anim"
    int32_t anim_index = -1;    // in the weapon's animation map, once the weapon is finished

    const SoundSet* sound = nullptr;          // "soundset"
    const SoundSet* closing_sound = nullptr;  // "soundsetend"
    int32_t echo_count = 0;                   // "dupsound": how often the closing sound plays in all; 0 = once
    int32_t echo_interval = 0;                // ticks

    uint16_t particle = 0;                // effect number; 0 = none
    FixedText<17> particle_point_name{};  // "particleuserpoint"
    uint8_t first_person_point = 0;       // that user point in the weapon's two models, from 1; 0 = none
    uint8_t third_person_point = 0;

    int32_t control_register = 0;  // "ctrlreg": the register that it ramps; 0 = none
    int32_t ramp_step = 8192;      // "ctrlreginc"

    const char* text = nullptr;  // "texttoken": shown to the local player
};

inline constexpr int kMaxActions = 9360;

// The action of that name, without regard to case; null when there is none.
ItemAction* action_Find(std::string_view name);

// The entry of that name, reset to the defaults; a new one when the name is new. Null when the table is full.
ItemAction* action_Declare(std::string_view name);

// All are as if just declared: what they name is about to be unloaded. Pointers to them stay good.
void action_ClearAll();

// Takes one line of a block, from "action" to "end". `owner` is the weapon's or power-up's name and may be empty.
// A wrong line is reported, and reading can go on.
void action_ParseKeyword(std::string_view owner, const ParseTokens& line);

// The action whose block is being read. Null between blocks, and in a block that was refused.
ItemAction* action_OpenAction();

// Forgets a block that was left open. Call before reading a file.
void action_ResetParser();

// Running an action. The local player hears his own sounds where he is, whatever the position.

void action_PlaySound(const ItemAction& action, const DCB& actor, FixVec3 position);
void action_PlayClosingSound(const ItemAction& action, const DCB& actor, FixVec3 position);  // with its echoes

// Only the local player is shown the text.
void action_ShowText(const ItemAction& action, const DCB& actor);

// A ramp takes the action's register up to this and down again, by the action's step in each tick. It ends where the
// next step would go below 0, on purpose: models may be posed by what is left.
inline constexpr int32_t kRampTop = 65535;

// Starts a ramp and answers its number; -1 when 30 are running already. It ends with its last way down.
int action_AddRunning(const ItemAction& action, int32_t repeats, int32_t start_value);

// Once a tick, on a machine with a local player.
void action_UpdateRunning();
