// session/input/key_names.h
//
// Keys and bindings in words, for the help, the tips and the controls page.
#pragma once

#include <optional>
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

// How to raise the action: "Ctrl - T or mouse 2". 127 characters at most. A joystick's button is named only when there
// is nothing else, and the text is empty when there is nothing at all.
std::string key_BindingText(const KeyAction& action);

// The same for a sentence, in which something must stand.
std::string key_PromptText(const KeyAction& action);

// "Press $useitem$ to get in": puts in what the action of that name is bound to here. What names no action stays as it
// is written, or becomes `unknown`.
std::string key_FillIn(std::string_view text, std::optional<std::string_view> unknown = std::nullopt);

std::string key_JoystickButtonName(int button);
