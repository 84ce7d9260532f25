// mission/loadout.h
//
// The weapons that a mission hands to the player. A list is a run of texts, each ended by a zero, with an empty text
// after the last. A loadout list has four texts for each weapon: its name and three numbers.
#pragma once

#include <string>
#include <string_view>

inline constexpr size_t kMaxLoadoutBytes = 2048;

// A file may leave out a weapon's last number: this puts "-1" there. Weapons that no longer fit are dropped.
std::string loadout_Normalise(std::string_view list);

// That class, or else the next one that the host allows.
int loadout_AllowedClass(int char_class);

// Makes the available weapons of a normalised list those that he starts with (GameRecord.loadout). When none is
// available, he gets a knife.
void loadout_Filter(std::string_view list);
