// session/game_text.h
//
// The texts that the player reads, from the string tables: those that start-up loads, and the running mission's own.
// No getter fails or answers null. A text lasts as long as its table, and is never a print format (see text_Format).
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "core/text/text.h"

enum class GameType : uint32_t;

struct GameTextTables {
    std::unique_ptr<TextTable> errors;  // "gameerr.bin"; the game runs without it
    std::unique_ptr<TextTable> main;    // "gametext.bin"
    std::unique_ptr<TextTable> menu;    // "game.bin"; it runs without this too
    std::unique_ptr<TextTable> voice_macros;
    std::unique_ptr<TextTable> key_help;
    std::unique_ptr<TextTable> mission;  // null when the mission has none
};

inline GameTextTables GameTexts;

// From the main table. The group comes FIRST, here and below. Empty, or the fallback, when there is no such text.
const char* text_Get(std::string_view group, std::string_view item);
const char* text_GetAlt(std::string_view group, std::string_view item, const char* fallback);

// From the key help table.
const char* text_GetAlt2(std::string_view group, std::string_view item, const char* fallback);

// From the menus' table; "??ITEM??" when it lacks the text.
std::string text_GetMenu(std::string_view group, std::string_view item);

// From the mission's table; else empty.
const char* text_GetExtra(std::string_view group, std::string_view item);
inline const char* text_GetMissionAlt(std::string_view group, std::string_view item) {
    return text_GetExtra(group, item);
}

// The item of that name in any group: the mission's text, else the game's, else the empty text.
const char* text_GetMission(std::string_view item);

// Replaces the mission's table by the one named like the mission file, or else by the common one.
void game_LoadMissionStrings(std::string_view mission_file);

enum class GameTypeForm { kLong, kAbbreviated, kForLoadingScreen };

// Empty for a game type that has no name of that form.
const char* game_GameTypeName(GameType type, GameTypeForm form);

// Shows one of the mission's numbered texts as a console line, on a host to everybody. False when it has none of that
// number; guests know it by its item.
bool game_ShowTriggeredText(int32_t id);
bool game_ShowTriggeredText(std::string_view item);
