// core/text/settings_list.h
//
// Named integers in one line of text, as the online service keeps a character's values: "[A:B]X=12,Y=3" is X and Y
// of section A, subsection B. The caller brings the room for the entries; nothing here allocates any.
#pragma once

#include <cstdint>
#include <span>

struct SettingsEntry {
    char section[32], subsection[32], name[32];  // read in upper case
    int32_t value;
};

struct SettingsList {
    std::span<SettingsEntry> room;
    size_t count = 0;
};

inline void settings_Init(SettingsList& list) { list = {}; }

// False at a wrong character or when the room is used up; the entries before that are kept. A null text is empty.
bool settings_Read(SettingsList& list, const char* text);

// False when the text does not fit; the field then holds the entries that did.
bool settings_Write(const SettingsList& list, std::span<char> field);
