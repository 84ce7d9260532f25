// menus/game_data.h
//
// The game's data changes while the program runs when the player chooses another expansion, or joins a game that is
// played on one.
#pragma once

#include <string_view>

// The texts that the player reads and the keys that he begins with. Who keeps a text needs a copy of it. Ends the
// program, with a box, when the game can't do without a file that is missing.
void data_LoadTexts();

// The items, with their sounds and texts. Ends the program, with a box, when they can't be read. The classes must be
// registered by now.
void data_LoadItems();

// Makes that expansion the active one (none for an empty name) and reads from it what the menus and every game need.
// The player's profiles are those of the expansion, so save them first. Ends the program, with a box, when the game's
// archives or items can't be read any more.
void data_SwitchExpansion(std::string_view folder);

// The one that is active, for the way back from a game that needs another.
void data_NoteExpansion();
void data_RestoreExpansion();

// Switches to it, and makes the main menu anew. Call it from the main menu's tick.
void data_ReloadFromMenu(std::string_view folder);
