// menus/options/control_mapping.cpp
#include "menus/options/control_mapping.h"

#include <algorithm>
#include <numeric>
#include <optional>

#include "browser/controls/radio.h"
#include "browser/controls/scroll_bar.h"
#include "browser/controls/table.h"
#include "core/text/text.h"
#include "menus/menu.h"
#include "menus/menu_input.h"
#include "menus/options/options.h"
#include "session/game_text.h"
#include "session/input/joystick.h"
#include "session/input/key_actions.h"
#include "session/input/key_names.h"
#include "session/input/mouse.h"
#include "settings/profile.h"

namespace {

enum class View { kKeyboard, kMouse, kJoystick };

constexpr Argb kConflictColor = 0xFFFFFF00;
constexpr int kBindingColumn = 2;
constexpr int kDeadKey = 222;  // on some keyboards it types nothing

// Of a binding's flags. Each of a pair may have the other's keys, since only one of them can act at a time.
constexpr uint32_t kInKeyboardView = 0x800, kNotInKeyboardView = 0x20, kBindable = 0x4000000;
constexpr std::pair<uint32_t, uint32_t> kExclusivePairs[] = {{0x40, 0x01}, {0x20000000, 0x40000000}};

constexpr const char* kSections[] = {"HS_NULL", "HS_MOVE",  "HS_WEAP",    "HS_CAM",      "HS_MAP",
                                     "HS_COMM", "HS_SRVR",  "HS_TH",      "HS_CINE",     "HS_CHEAT",
                                     "HS_SYS",  "HS_DEBUG", "HS_WINGMAN", "HS_SPECTATOR"};

struct ControlMapping {
    std::vector<KeyBinding> bindings;  // in the profile's order
    View view = View::kKeyboard;
    std::optional<int> caught;  // the command that waits for its key
    int mouse_slot = -1;        // while a button is caught
};
ControlMapping g_map;

_TableWnd* Table() { return menu_Find<_TableWnd>({}, "CONTROL_MAPPING"); }

std::string SectionText(const KeyBinding& binding) {
    return binding.category < std::size(kSections) ? menu_PageText(kSections[binding.category]) : "";
}

std::string CommandText(const KeyBinding& binding) {
    return text_GetAlt2("Text", binding.name, KeyActions[binding.index].label.c_str());
}

// In the help and the tips the buttons have longer names.
std::string MouseText(int input) {
    switch (input) {
        case kBindLeftButton: return text_GetAlt2("Keys", "LEFT", "XXLeft");
        case kBindRightButton: return text_GetAlt2("Keys", "RIGHT", "XXRight");
        case kBindMiddleButton: return text_GetAlt2("Keys", "MIDDLE", "XXMiddle");
        default: return key_MouseInputName(input, 0);
    }
}

std::string BindingText(const KeyBinding& binding) {
    const BoundKeys& keys = binding.keys;
    if (g_map.view == View::kMouse) return MouseText(keys.mouse);
    if (g_map.view == View::kJoystick) return keys.joy_button == 0 ? "" : key_JoystickButtonName(keys.joy_button);
    std::string text = keys.key1 == 0 ? "" : key_NameWithModifier(keys.key1, keys.key1_mod);
    if (keys.key2 != 0) text += text_GetAlt2("Keys", "OR", " XXor ") + key_NameWithModifier(keys.key2, keys.key2_mod);
    return text;
}

bool IsListed(const KeyBinding& binding) {
    return g_map.view != View::kKeyboard || (binding.flags & kInKeyboardView && !(binding.flags & kNotInKeyboardView));
}

// By section, and there by the order of the help, in which 0 comes last.
std::vector<int> SortedCommands() {
    std::vector<int> order(g_map.bindings.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [](int command) {
        const KeyBinding& binding = g_map.bindings[command];
        return std::pair(binding.category, static_cast<uint32_t>(binding.help_order) - 1);
    });
    return order;
}

void LetGoOfMouse() {
    if (g_map.mouse_slot < 0) return;
    SetCallbackEx(nullptr, g_map.mouse_slot);
    g_map.mouse_slot = -1;
    menu_TakeMouse();
}

void EndCatching() {
    g_map.caught.reset();
    LetGoOfMouse();
    key_ClearEvents();
    _Window::KillFocus();
    _Window::EndModal();
    if (options_State() == OptionsState::kCatchingKey) options_SetState(OptionsState::kNone);
}

// Ends a catch, too.
void Refresh() {
    EndCatching();
    _TableWnd* table = Table();
    for (int row = 0; table && row < table->GetRowCount(); ++row) {
        const auto command = static_cast<size_t>(table->GetRowValue(row));
        if (command >= g_map.bindings.size()) continue;
        table->SetCellText(row, BindingText(g_map.bindings[command]), kBindingColumn);
        const bool conflicts = ctlmap_Conflicts(g_map.bindings, command);
        table->SetRowColor(row, conflicts ? std::optional(kConflictColor) : std::nullopt);
    }
}

void BuildTable() {
    _TableWnd* table = Table();
    if (!table) return;
    table->DeleteRow(-1);
    for (const int command : SortedCommands()) {
        const KeyBinding& binding = g_map.bindings[command];
        if (!IsListed(binding)) continue;
        const int row = table->AddRow(SectionText(binding), command);
        table->SetCellText(row, CommandText(binding), 1);
    }
    Refresh();
}

KeyBinding* SelectedBinding() {
    const _TableWnd* table = Table();
    const int row = table ? table->GetSelectedRow() : -1;
    const auto command = static_cast<size_t>(row < 0 ? -1 : table->GetRowValue(row));
    return command < g_map.bindings.size() ? &g_map.bindings[command] : nullptr;
}

void ShowView(View view) {
    constexpr const char* kInstructions[] = {"REMAP_Keyboard", "REMAP_Mouse", "REMAP_Joystick"};
    g_map.view = view;
    const auto* line = menu_Find<_Window>({}, "REMAP_INSTRUCTIONS");
    menu_SetText({}, "REMAP_INSTRUCTIONS", menu_PageText(kInstructions[static_cast<int>(view)], line));
    BuildTable();
}

void OnView(WndCode code, const WndMsg&, intptr_t view) {
    if (code == kWndActivate) ShowView(static_cast<View>(view));
}

void OnCaughtMouse(MouseEvent event) {
    constexpr std::pair<MouseEvent, int16_t> kButtons[] = {{MouseEvent::kLeftDown, kBindLeftButton},
                                                           {MouseEvent::kRightDown, kBindRightButton},
                                                           {MouseEvent::kMiddleDown, kBindMiddleButton},
                                                           {MouseEvent::kWheelForward, kBindWheelForward},
                                                           {MouseEvent::kWheelBack, kBindWheelBack}};
    for (const auto& [its_event, button] : kButtons) {
        if (its_event != event || !g_map.caught) continue;
        g_map.bindings[*g_map.caught].keys.mouse = button;  // its modifier stays, on purpose
        return Refresh();
    }
}

void OnCommand(WndCode code, const WndMsg& message, intptr_t) {
    if (code != kWndItemChosen) {
        if (code == kWndItemPressed && g_map.caught) Refresh();
        return;
    }
    const auto& item = static_cast<const ItemMsg&>(message);
    if (static_cast<size_t>(item.value) >= g_map.bindings.size()) return;
    EndCatching();
    g_map.caught = static_cast<int>(item.value);
    options_SetState(OptionsState::kCatchingKey);
    if (_TableWnd* table = Table()) {
        table->SetCellText(item.index, "???", kBindingColumn);
        table->SetFocus();  // so that no hot key acts
    }
    if (g_map.view != View::kMouse) return;
    menu_ReleaseMouse();
    SetCallbackEx(OnCaughtMouse, g_map.mouse_slot);
}

void OnClear(WndCode code, const WndMsg&, intptr_t) {
    KeyBinding* binding = SelectedBinding();
    if (code != kWndActivate || !binding) return;
    BoundKeys& keys = binding->keys;
    if (g_map.view == View::kKeyboard) keys.key1 = keys.key2 = keys.key1_mod = keys.key2_mod = 0;
    if (g_map.view == View::kMouse) keys.mouse = keys.mouse_mod = 0;
    if (g_map.view == View::kJoystick) keys.joy_button = keys.joy_mod = 0;
    Refresh();
}

void OnDefaults(WndCode code, const WndMsg&, intptr_t) {
    if (code != kWndActivate) return;
    for (KeyBinding& binding : g_map.bindings) {
        const auto known = std::ranges::find(keys_List(), binding.code, &KeyBinding::code);
        if (known != keys_List().end()) binding = *known;
    }
    if (auto* speed = menu_Find<_ScrollWnd>({}, "MOUSE_SENSITIVITY")) speed->SetPos(128);
    for (const char* box : {"INVERT_MOUSE", "ENABLE_JOYSTICK", "INVERT_JOYSTICK", "ENABLE_FORCE_FEEDBACK"})
        menu_SetChecked({}, box, false);
    menu_Enable({}, "INVERT_JOYSTICK", false);
    menu_Enable({}, "ENABLE_FORCE_FEEDBACK", false);
    Refresh();
}

void CatchJoystick() {
    joy_Read();
    for (int button = 1; button <= kJoyButtons; ++button) {
        if (!joy_IsDown(button)) continue;
        g_map.bindings[*g_map.caught].keys.joy_button = static_cast<uint8_t>(button);
        return Refresh();
    }
}

}  // namespace

void ctlmap_Load() {
    const PlayerProfile& profile = profile_Active();
    const int count = std::clamp(profile.binding_count, 0, kMaxKeyBindings);
    g_map.bindings.assign(profile.bindings.begin(), profile.bindings.begin() + count);
    if (auto* keyboard = menu_Find<_RadioWnd>({}, "KEYBOARD")) keyboard->SetChecked(true);
    ShowView(View::kKeyboard);
}

void ctlmap_Store() {
    EndCatching();
    std::ranges::copy(g_map.bindings, profile_Active().bindings.begin());
}

void ctlmap_GiveUp() {
    if (g_map.caught) EndCatching();
}

void ctlmap_Listen(std::string_view screen) {
    menu_Listen(screen, {{"KEYBOARD", kWndActivate, OnView, static_cast<intptr_t>(View::kKeyboard)},
                         {"MOUSE", kWndActivate, OnView, static_cast<intptr_t>(View::kMouse)},
                         {"JOYSTICK", kWndActivate, OnView, static_cast<intptr_t>(View::kJoystick)},
                         {"CONTROL_MAPPING", kWndItemPressed, OnCommand},
                         {"CLEAR_KEY", kWndActivate, OnClear},
                         {"DEFAULTS", kWndActivate, OnDefaults}});
}

void ctlmap_Catch() {
    if (!g_map.caught) return options_SetState(OptionsState::kNone);
    while (const std::optional<KeyEvent> event = key_GetEvent()) {
        if (event->key == kKeyEscape) return Refresh();
        if (g_map.view == View::kKeyboard && ctlmap_AssignKey(g_map.bindings[*g_map.caught].keys, *event))
            return Refresh();
    }
    if (g_map.view == View::kJoystick) CatchJoystick();
}

bool ctlmap_AssignKey(BoundKeys& keys, const KeyEvent& event) {
    if ((event.key == kKeyCtrl && event.ctrl) || event.key == kDeadKey) return false;
    const auto key = static_cast<int16_t>(key_IsKeypadEnter(event) ? kKeyPadEnter : event.key);
    // Ctrl counts only by itself, on purpose: not with Shift, and not with arrows and the other extended keys.
    const bool only_ctrl = event.ctrl && !event.shift && !event.extended && !event.repeat;
    const auto modifier = static_cast<int16_t>(only_ctrl ? kKeyCtrl : 0);
    const bool is_first = keys.key1 == key && keys.key1_mod == modifier;
    const bool is_second = keys.key2 == key && keys.key2_mod == modifier;
    if (is_first || is_second) {
        keys.key1 = key;
        keys.key1_mod = modifier;
        keys.key2 = keys.key2_mod = 0;
    } else if ((keys.key1 != 0) == (keys.key2 != 0)) {
        keys.key1 = key;
        keys.key1_mod = modifier;
    } else {
        keys.key2 = key;
        keys.key2_mod = modifier;
    }
    return true;
}

bool ctlmap_Conflicts(std::span<const KeyBinding> bindings, size_t command) {
    const auto takes_part = [](const KeyBinding& b) { return (b.flags & (kBindable | kInKeyboardView)) != 0; };
    const auto are_exclusive = [](const KeyBinding& a, const KeyBinding& b) {
        return std::ranges::any_of(kExclusivePairs, [&](const auto& pair) {
            return (a.flags & pair.first && b.flags & pair.second) || (a.flags & pair.second && b.flags & pair.first);
        });
    };
    const KeyBinding& row = bindings[command];
    const BoundKeys& mine = row.keys;
    const auto is_mine = [&](int16_t key, int16_t modifier) {
        return key != 0 &&
               ((key == mine.key1 && modifier == mine.key1_mod) || (key == mine.key2 && modifier == mine.key2_mod));
    };
    return takes_part(row) && std::ranges::any_of(bindings, [&](const KeyBinding& other) {
               const BoundKeys& theirs = other.keys;
               if (&other == &row || !takes_part(other) || are_exclusive(row, other)) return false;
               if (!(other.modes & row.modes & 3)) return false;
               return is_mine(theirs.key1, theirs.key1_mod) || is_mine(theirs.key2, theirs.key2_mod) ||
                      (mine.mouse != 0 && mine.mouse == theirs.mouse && mine.mouse_mod == theirs.mouse_mod) ||
                      (mine.joy_button != 0 && mine.joy_button == theirs.joy_button && mine.joy_mod == theirs.joy_mod);
           });
}
