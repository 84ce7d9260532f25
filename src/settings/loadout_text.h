// settings/loadout_text.h
//
// A choice of weapons as profiles, missions and messages hold it: for each weapon four texts, each ended by a zero,
// and an empty text after the last.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

struct LoadoutText {
    std::array<char, 2048> chars;

    bool empty() const { return chars[0] == '\0'; }
    bool operator==(const LoadoutText&) const = default;
};

inline constexpr int32_t kLoadoutDefault = -1;

struct LoadoutItem {
    std::string weapon;
    int32_t clips = kLoadoutDefault;
    int32_t second_clips = kLoadoutDefault;  // for an attachment with other ammunition
    int32_t ammo_type = kLoadoutDefault;

    bool operator==(const LoadoutItem&) const = default;
};

// Any bytes may be given: they are read as far as they go.
std::vector<LoadoutItem> loadout_Read(std::span<const char> text);
inline std::vector<LoadoutItem> loadout_Read(const LoadoutText& text) { return loadout_Read(text.chars); }

// Items that do not fit are left out.
LoadoutText loadout_Write(std::span<const LoadoutItem> items);
