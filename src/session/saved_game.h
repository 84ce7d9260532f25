// session/saved_game.h
//
// Saved games of a single-player mission. Each is a file in the working folder with a picture beside it, in one of the
// ten slots that a player has for a mission. One is loaded by restarting its mission and laying the saved state over
// it: game_RequestLoad (code/objects/load_request.h) asks for that. What a file holds is in loop/saves/.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

inline constexpr int32_t kNextSaveSlot = -1;  // save_NextSlot

struct SaveHeader {
    std::string description;
    uint32_t game_tick = 0;
    uint32_t mission_crc = 0;  // as mission_GetCrc had it: another version of the mission cannot take the file
};

// "3m012.bmx" for player 3, "m01.bms", slot 2.
std::string save_MakeFileName(int32_t player_index, std::string_view mission_file, int32_t slot);

// Nothing when the file is missing or no saved game.
std::optional<SaveHeader> save_CheckFile(std::string_view file);

// What the running mission can load from that slot.
std::optional<SaveHeader> save_InSlot(int32_t slot);

// What a new game in that slot takes the place of. "camp.bms" and "camp.npj" share theirs, so it may be the other's.
std::optional<SaveHeader> save_TakenBy(int32_t slot);

// The mission's saves fill the slots from 1 on. Who begins it again begins there again, on purpose, and is asked first
// (save_TakenBy).
int32_t save_NextSlot();

// Of those ten slots.
int save_CountSlots(int32_t player_index, std::string_view mission_file);

// These answer how many they deleted. A saved game's picture goes with it.
int save_DeleteMissionSaves(int32_t player_index, std::string_view mission_file);
int save_DeleteAll();

// Tells the player how it went. False, with the slot as it was and no save spent, when the game could not be saved;
// nothing is said in a network game and to a dead player.
bool game_Save(int32_t slot, std::string_view description);

// Lays the game that LoadRequest names over the mission that has just started, and tells the player how that went.
bool game_LoadSaved();
