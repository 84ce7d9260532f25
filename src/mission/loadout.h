// mission/loadout.h
//
// The weapons that a mission hands to the player. A list is a run of texts, each ended by a zero, with an empty text
// after the last. A loadout list has four texts for each weapon: its name and three numbers.
#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

inline constexpr size_t kMaxLoadoutBytes = 2048;

// Of the running single-player mission: those weapons of its list that are available. Empty in a mission without one.
inline std::array<char, kMaxLoadoutBytes> MissionWeaponList;

// The texts of a list, up to the empty one or the end.
std::vector<std::string_view> loadout_Texts(std::string_view list);

// A file may leave out a weapon's last number: this puts "-1" there. Weapons that no longer fit are dropped.
std::string loadout_Normalise(std::string_view list);

// Fills MissionWeaponList from a normalised list. When nothing of it is available, he gets a knife.
void loadout_Filter(std::string_view list);
