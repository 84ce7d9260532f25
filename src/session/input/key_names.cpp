// session/input/key_names.cpp
#include "session/input/key_names.h"

#include <algorithm>
#include <span>

#include "core/text/strings.h"
#include "session/game_text.h"
#include "session/input/key_actions.h"
#include "session/input/keyboard.h"

namespace {

constexpr size_t kLongestBindingText = 127;

struct Named {
    int code;
    const char* item;
    const char* name;
};

// clang-format off
constexpr Named kKeys[] = {
    {1, "LBUTTON", "Mouse 1"},   {2, "RBUTTON", "Mouse 2"},     {3, "CANCEL", "Cancel"},      {4, "MBUTTON", "Mouse 3"},
    {8, "BACK", "Backspace"},    {9, "TAB", "Tab"},             {12, "CLEAR", "Clear"},       {13, "RETURN", "Enter"},
    {16, "SHIFT", "Shift"},      {17, "CONTROL", "Ctrl"},       {18, "MENU", "Alt"},          {19, "PAUSE", "Pause"},
    {20, "CAPITAL", "Caps Lock"}, {21, "HANGUL", "Hangul"},     {23, "JUNJA", "Junja"},       {24, "FINAL", "Final"},
    {25, "HANJA", "Hanja"},      {27, "ESCAPE", "Esc"},         {28, "CONVERT", "Convert"},   {29, "NONCONVERT", "Non Convert"},
    {30, "ACCEPT", "Accept"},    {31, "MODECHANGE", "Modechange"}, {32, "SPACE", "Space"},    {33, "PRIOR", "Page Up"},
    {34, "NEXT", "Page Down"},   {35, "END", "End"},            {36, "HOME", "Home"},         {37, "LEFT", "Left"},
    {38, "UP", "Up"},            {39, "RIGHT", "Right"},        {40, "DOWN", "Down"},         {41, "SELECT", "Select"},
    {42, "PRINT", "Print Screen"}, {43, "EXECUTE", "Execute"},  {44, "SNAPSHOT", "Snapshot"}, {45, "INSERT", "Insert"},
    {46, "DELETE", "Delete"},    {47, "HELP", "Help"},          {91, "LWIN", "Lwin"},         {92, "RWIN", "Rwin"},
    {93, "APPS", "Apps"},        {106, "MULTIPLY", "Numpad *"}, {107, "ADD", "Numpad +"},     {108, "SEPARATOR", "Separator"},
    {109, "SUBTRACT", "Numpad -"}, {110, "DECIMAL", "Numpad ."}, {111, "DIVIDE", "Numpad /"}, {144, "NUMLOCK", "Numlock"},
    {145, "SCROLL", "Scroll Lock"}, {160, "LSHIFT", "Left Shift"}, {161, "RSHIFT", "Right Shift"}, {162, "LCONTROL", "Left Ctrl"},
    {163, "RCONTROL", "Right Ctrl"}, {164, "LMENU", "Left Alt"}, {165, "RMENU", "Right Alt"},
    {186, ";", ";"}, {187, "=", "="}, {188, ",", ","}, {189, "-", "-"}, {190, ".", "."}, {191, "/", "/"}, {192, "`", "`"},
    {220, "\\", "\\"}, {222, "'", "'"},
    {246, "ATTN", "Attn"},       {247, "CRSEL", "CRSEL"},       {248, "EXSEL", "EXSEL"},      {249, "EREOF", "EREOF"},
    {250, "PLAY", "PLAY"},       {251, "ZOOM", "ZOOM"},         {252, "NONAME", "NONAME"},    {253, "PA1", "PA1"},
    {254, "OEM_CLEAR", "OEM_CLEAR"}, {kKeyPadEnter, "PADENTER", "Numpad Enter"},
};
// clang-format on

constexpr Named kModifiers[] = {
    {kKeyCtrl, "Ctrl-", "XXCtrl - "}, {kKeyAlt, "Alt-", "XXAlt - "}, {kKeyShift, "Shift-", "XXShift - "}};

constexpr Named kMouseInputs[] = {
    {kBindLeftButton, "LBUTTON", "XXmouse 1"},    {kBindRightButton, "RBUTTON", "XXmouse 2"},
    {kBindMiddleButton, "MBUTTON", "XXmouse 3"},  {kBindWheelForward, "MWHLUP", "XXMouse Whl Up"},
    {kBindWheelBack, "MWHLDN", "XXMouse Whl Dn"},
};

// Empty for a code that the table lacks.
std::string TextOf(std::span<const Named> table, int code) {
    const auto row = std::ranges::find(table, code, &Named::code);
    return row == table.end() ? "" : text_GetAlt2("Keys", row->item, row->name);
}

// Null for what names none; a cheat has no such name.
const KeyAction* ActionNamed(std::string_view name) {
    const auto is_named = [name](const KeyAction& action) { return str_EqualNoCase(action.config_name.view(), name); };
    const auto action = name.empty() ? KeyActions.end() : std::ranges::find_if(KeyActions, is_named);
    return action == KeyActions.end() ? nullptr : &*action;
}

void AddChoice(std::string& text, const std::string& choice) {
    if (!text.empty()) text += text_GetAlt2("Keys", "OR", " XXor ");
    text += choice;
}

}  // namespace

KeyNameItem key_VirtualKeyName(int key) {
    if (const auto row = std::ranges::find(kKeys, key, &Named::code); row != std::end(kKeys))
        return {row->item, std::string("XX") + row->name};
    if (const int digit = key - kKeyPad0; digit >= 0 && digit <= 9)
        return {text_Format("NUMPAD%d", {digit}), text_Format("XXNumpad %d", {digit})};
    if (const int number = key - kKeyF1 + 1; number >= 1 && number <= 24)
        return {text_Format("F%d", {number}), text_Format("XXF%d", {number})};

    std::string name = text_Format("%s %d", {text_GetAlt2("Keys", "KEY", "KEY"), key});
    if ((key >= '0' && key <= '9') || (key >= 'A' && key <= 'Z')) name.assign(1, static_cast<char>(key));
    if (key == kKeyLeftBracket || key == kKeyRightBracket) name.assign(1, key == kKeyLeftBracket ? '[' : ']');
    return {name, name};
}

std::string key_Name(int key) {
    const KeyNameItem name = key_VirtualKeyName(key);
    return text_GetAlt2("Keys", name.item, name.fallback.c_str());
}

std::string key_NameWithModifier(int key, int modifier) { return TextOf(kModifiers, modifier) + key_Name(key); }

std::string key_MouseInputName(int input, int modifier) {
    return (modifier != 0 ? key_Name(modifier) + '-' : "") + TextOf(kMouseInputs, input);
}

std::string key_BindingText(const KeyAction& action) {
    const bool modified = (action.key1 != 0 && action.key1_mod != 0) || (action.key2 != 0 && action.key2_mod != 0);
    std::string text;
    if (action.key1 != 0) text = key_NameWithModifier(action.key1, action.key1_mod);
    // Of two keys without modifiers only the first is named, on purpose.
    if (action.key2 != 0 && (modified || action.key1 == 0))
        AddChoice(text, key_NameWithModifier(action.key2, action.key2_mod));
    if (action.mouse != 0) AddChoice(text, key_MouseInputName(action.mouse, action.mouse_mod));
    if (action.flags.Has(ActFlag::kAlwaysAlt)) text += " *";
    return text.substr(0, kLongestBindingText);
}

std::string key_PromptText(const KeyAction& action) {
    const std::string text = key_BindingText(action);
    return text.empty() ? text_GetAlt2("Keys", "NOKEY", "XX(no key)") : text;
}

std::string key_FillIn(std::string_view text) {
    std::string filled;
    for (size_t at = 0; at < text.size(); ++at) {
        const std::string_view name =
            text[at] == '$' ? text.substr(at + 1, text.find('$', at + 1) - at - 1) : std::string_view{};
        if (name.empty()) {
            filled += text[at];
            continue;
        }
        const KeyAction* action = ActionNamed(name);
        filled += action ? key_BindingText(*action) : "???";
        at += name.size() + 1;
    }
    return filled;
}

// Those that have no name of their own have one in common, and their number.
std::string key_JoystickButtonName(int button) {
    const std::string numbered = text_GetAlt2("Keys", "JOYBUTTON", "JOYBUTTON") + std::to_string(button);
    return text_GetAlt2("Keys", text_Format("JOYBUTTON%d", {button}), numbered.c_str());
}
