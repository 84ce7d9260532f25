// settings/key_list.cpp
#include "settings/key_list.h"

#include <algorithm>
#include <bit>
#include <utility>
#include <vector>

#include "core/files/parse.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "platform/files.h"
#include "session/game_text.h"
#include "session/input/joystick.h"
#include "session/input/key_actions.h"
#include "session/input/key_names.h"
#include "session/input/keyboard.h"
#include "settings/profile.h"

namespace {

constexpr int kTokensOfABinding = 10;
constexpr uint32_t kInKeyboardView = 0x800;  // of an action's flags
constexpr int16_t kMouseInputs[] = {
    0, kBindLeftButton, kBindRightButton, kBindMiddleButton, kBindWheelForward, kBindWheelBack};

std::vector<KeyBinding> g_list;

BoundKeys KeysOf(const KeyAction& a) {
    return {a.key1, a.key2, a.key1_mod, a.key2_mod, a.mouse, a.mouse_mod, a.joy_button, a.joy_mod};
}

void PutKeys(const BoundKeys& keys, KeyAction& a) {
    std::tie(a.key1, a.key2, a.key1_mod, a.key2_mod) = std::tie(keys.key1, keys.key2, keys.key1_mod, keys.key2_mod);
    std::tie(a.mouse, a.mouse_mod, a.joy_button, a.joy_mod) =
        std::tie(keys.mouse, keys.mouse_mod, keys.joy_button, keys.joy_mod);
}

// The version line has too few numbers, or none at its head, to be taken for a binding.
void ReadLine(const ParseTokens& line) {
    if (line.count < kTokensOfABinding || !str_IsDigit(line.Word(0)[0])) return;
    const auto word = [&](int token) { return static_cast<int16_t>(sys_ParseInt(line.Word(token))); };
    const auto byte = [&](int token) { return static_cast<uint8_t>(word(token)); };
    const auto index = static_cast<size_t>(line.Int(0));
    if (index >= g_list.size() || g_list[index].code != word(1)) return;
    const BoundKeys keys = {word(2), word(3), word(4), word(5), word(6), word(7), byte(8), byte(9)};
    g_list[index].keys = keys_Sound(keys, g_list[index].keys);
    if (g_list[index].keys != keys) line.Report(0, "a number that is no key and no button was passed over");
}

std::string DumpLine(size_t position, const KeyBinding& binding) {
    KeyAction action = KeyActions[binding.index];
    PutKeys(binding.keys, action);
    const BoundKeys& k = binding.keys;
    const auto bits = [](int16_t value) { return static_cast<uint16_t>(value); };
    return text_Format(
        "%4d,            0x%04x,     0x%04x, 0x%04x,     0x%04x, 0x%04x,  0x%04x, 0x%04x, 0x%02x, 0x%02x, %4d, %s%s, "
        "%27s    ,%s    %s\n",
        {position, bits(binding.code), bits(k.key1), bits(k.key2), bits(k.key1_mod), bits(k.key2_mod), bits(k.mouse),
         bits(k.mouse_mod), k.joy_button, k.joy_mod, binding.index, binding.flags & kInKeyboardView ? "*" : " ",
         action.flags.Has(ActFlag::kBindable) ? "*" : " ",
         text_GetAlt2("Text", action.config_name, action.label.c_str()), key_BindingText(action),
         action.flags.Has(ActFlag::kKeyReleaseOnly) ? " Action on Key Up only" : " "});
}

}  // namespace

BoundKeys keys_Sound(BoundKeys keys, const BoundKeys& defaults) {
    for (const auto key :
         {&BoundKeys::key1, &BoundKeys::key2, &BoundKeys::key1_mod, &BoundKeys::key2_mod, &BoundKeys::mouse_mod}) {
        if (!std::in_range<uint8_t>(keys.*key) && keys.*key != kKeyPadEnter) keys.*key = defaults.*key;
    }
    if (std::ranges::find(kMouseInputs, keys.mouse) == std::end(kMouseInputs)) keys.mouse = defaults.mouse;
    for (const auto button : {&BoundKeys::joy_button, &BoundKeys::joy_mod}) {
        if (keys.*button > kJoyButtons) keys.*button = defaults.*button;
    }
    return keys;
}

void keys_BuildList() {
    g_list.clear();
    for (int32_t index = 0; index < kKeyActionSlots && g_list.size() < kMaxKeyBindings; ++index) {
        const KeyAction& action = KeyActions[index];
        if (!action.flags.Has(ActFlag::kBindable)) continue;
        KeyBinding& binding = g_list.emplace_back();
        binding.code = action.id;
        binding.index = index;
        binding.flags = action.flags.Bits();
        binding.modes = action.modes.Bits();
        binding.category = static_cast<uint32_t>(action.category);
        binding.help_order = action.help_order;
        binding.keys = KeysOf(action);
        binding.name = action.config_name;
    }
    keys_ReadFile("default.key");
}

std::span<const KeyBinding> keys_List() { return g_list; }

void keys_ReadFile(std::string_view file) {
    const auto read = [](const ParseTokens* line, int) {
        if (line) ReadLine(*line);
        return 0;
    };
    ParseASCIIFile(file, read, kTextSeed);
}

bool keys_DumpList() {
    std::string text = text_Format("v-0x%08x  %d If the Version is out of sync, the CommandCodes may not work sync\n",
                                   {std::bit_cast<uint32_t>(kProfileVersion), g_list.size()});
    text +=
        "//Index    SEQ           Base: Key1    Key2   Mod: Key1    Key2,  Mouse , MMouse,  Joy, MJoy,"
        "                       Description\n";
    for (size_t position = 0; position < g_list.size(); ++position) text += DumpLine(position, g_list[position]);
    return pl_WriteTextFile("keylist.key", text);
}

void keys_ApplyProfile(const PlayerProfile& profile) {
    const int count = std::clamp(profile.binding_count, 0, kMaxKeyBindings);
    for (const KeyBinding& binding : std::span(profile.bindings).first(count)) {
        if (binding.index < 0 || binding.index >= kKeyActionSlots) continue;
        KeyActions[binding.index].flags = FlagSet<ActFlag>::FromBits(binding.flags);
        PutKeys(binding.keys, KeyActions[binding.index]);
    }
}
