// hud/voice_macros.h
//
// What soldiers say when their players choose from the radio menu or the emote menu.
#pragma once

#include <array>
#include <cstdint>
#include <string>

struct DCB;
struct SoundSet;

enum class MacroKind { kRadio = 3, kEmote = 9 };

// Shows the line of that entry (from 1) as it suits the speaker and his place, and answers its voice; null without one.
const SoundSet* hud_BuildMacroMessage(const DCB& speaker, int entry, MacroKind kind);

// What names that line among the macro texts, such as "RAD_WL_2"; with his voice's name before it, its sound.
std::string hud_MacroKey(const DCB& speaker, int entry, MacroKind kind);

// What the game does about a radio call. Null for one that is only words.
struct MacroRecord {
    static constexpr int32_t kCallForRide = 1;

    int32_t kind;
    std::array<int32_t, 3> parameters;
};
const MacroRecord* hud_FindMacroMessage(const DCB& speaker, int entry);
