// session/input/key_names.h
//
// Keys and bindings in words, for the help, the tips and the controls page.
#pragma once

#include <string>

struct KeyAction;

// Where the key help table has a key's name (group "Keys"), and what to show when it has none.
struct KeyNameItem {
    std::string item, fallback;
};
KeyNameItem key_VirtualKeyName(int key);

// The name, looked up.
std::string key_Name(int key);
std::string key_NameWithModifier(int key, int modifier);  // "Ctrl+T"; 0 is no modifier

// Of a button or the wheel, as KeyAction::mouse has it.
std::string key_MouseInputName(int input);

// How to raise the action: "Ctrl - T or mouse 2". 127 characters at most.
std::string key_BindingText(const KeyAction& action);
