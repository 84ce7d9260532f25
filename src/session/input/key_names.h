// session/input/key_names.h
//
// Keys and bindings in words, for the help, the tips and the controls page.
#pragma once

#include <string>
#include <string_view>

struct KeyAction;

// Where the key help table has a key's name (group "Keys"), and what to show when it has none.
struct KeyNameItem {
    std::string item, fallback;
};
KeyNameItem key_VirtualKeyName(int key);

// The name, looked up.
std::string key_Name(int key);
std::string key_NameWithModifier(int key, int modifier);  // "Ctrl+T"; 0 is no modifier

// Of a button or the wheel, as KeyAction::mouse has it; again, 0 is no modifier.
std::string key_MouseInputName(int input, int modifier);

// How to raise the action: "Ctrl - T or mouse 2". 127 characters at most. Empty when neither a key nor the
// mouse raises it: a joystick's button is not named, on purpose.
std::string key_BindingText(const KeyAction& action);

// The same for a sentence, in which something must stand.
std::string key_PromptText(const KeyAction& action);

// For tips: "Get out $useitem$" has the key that the action of that name is bound to here, or "???" for an unknown one.
std::string key_FillIn(std::string_view text);

std::string key_JoystickButtonName(int button);
