// settings/key_list.h
//
// The commands that a player can put on other keys, with their default keys. Each profile has a copy with his own.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

#include "core/fixed_text.h"

struct PlayerProfile;

inline constexpr int kMaxKeyBindings = 190;

// Of the layout of the list and the profiles: another one sets every player's profile aside. A new key needs none.
inline constexpr std::array<char, 4> kProfileVersion = {'0', '1', '9', '8'};

// What sets a command off; see KeyAction.
struct BoundKeys {
    int16_t key1, key2;
    int16_t key1_mod, key2_mod;  // must be held with them
    int16_t mouse, mouse_mod;
    uint8_t joy_button, joy_mod;

    bool operator==(const BoundKeys&) const = default;
};

// For keys from a file: a number that is no key and no button gives way to the default.
BoundKeys keys_Sound(BoundKeys keys, const BoundKeys& defaults);

struct KeyBinding {
    int16_t code;  // the action's id
    int16_t spare;
    int32_t index;  // its slot
    uint32_t flags;
    uint32_t modes;
    uint32_t category;
    int32_t help_order;
    BoundKeys keys;
    FixedText<33> name;
};
static_assert(sizeof(KeyBinding) == 72);

// Builds the list from the key actions and applies "default.key".
void keys_BuildList();
std::span<const KeyBinding> keys_List();

// Changes the list's keys as a file in the form of "keylist.key" says.
void keys_ReadFile(std::string_view file);

// Writes the list as "keylist.key". False when that fails.
bool keys_DumpList();

// Writes the profile's keys into the key actions.
void keys_ApplyProfile(const PlayerProfile& profile);
