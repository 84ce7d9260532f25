// session/saved_game.h
//
// Saved games of a single-player mission. One is loaded by restarting its mission and laying the saved state over it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// To load when the next mission has started; -1: none.
inline int32_t SaveSlotAtStart = -1;

struct SaveHeader {
    std::string description;
    std::string mission_file;
    uint32_t game_tick = 0;
};

// "3m012.bmx" for player 3, "m01.bms", slot 2.
std::string save_MakeFileName(int32_t player_index, std::string_view mission_file, int32_t slot);

// Nothing when the file is missing or no saved game.
std::optional<SaveHeader> save_CheckFile(std::string_view file);

// False, with the slot as it was, when the game could not be saved.
bool game_Save(int32_t slot, std::string_view description);

// Lays the game that LoadRequest names over the mission that has just started.
bool game_LoadSaved();

// Asks for that slot of the running mission to be loaded.
void game_LoadSlotAtStart(int32_t slot);
