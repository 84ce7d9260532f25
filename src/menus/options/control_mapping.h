// menus/options/control_mapping.h
//
// The table of commands with their keys, mouse buttons or joystick buttons. The player double-clicks a command and
// presses what is to set it off. Commands that one press would set off together are shown in yellow.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "session/input/keyboard.h"
#include "settings/key_list.h"

// A working copy of the active profile's commands, for the screen that has come.
void ctlmap_Load();
void ctlmap_Store();

// The screen goes: a command that still waits for its key keeps the one it has.
void ctlmap_GiveUp();

void ctlmap_Listen(std::string_view screen);

// Once for each frame while the options are in that state.
void ctlmap_Catch();

// Puts a caught key to the command: as the only one when it has it already, else beside the one that it has. False for
// what can't be bound.
bool ctlmap_AssignKey(BoundKeys& keys, const KeyEvent& event);

// Whether that command shares a press with another.
bool ctlmap_Conflicts(std::span<const KeyBinding> bindings, size_t command);
