// session/game_text.h
//
// The string tables that start-up loads, and that last until the program ends.
#pragma once

#include <memory>
#include <string_view>

#include "core/text/text.h"

struct GameTextTables {
    std::unique_ptr<TextTable> errors;  // "gameerr.bin"; the game runs without it
    std::unique_ptr<TextTable> main;    // "gametext.bin"
    std::unique_ptr<TextTable> voice_macros;
    std::unique_ptr<TextTable> key_help;
};

inline GameTextTables GameTexts;

// The item of that name in any group: the mission's text, else the game's, else the empty text.
const char* text_GetMission(std::string_view item);

// A text of the main table; empty when it has none of that name.
inline const char* text_Get(std::string_view group, std::string_view item) {
    const char* text = text_Find(GameTexts.main.get(), group, item);
    return text ? text : "";
}
