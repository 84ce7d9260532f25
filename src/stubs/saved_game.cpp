// stubs/saved_game.cpp
//
// Stands in for saved games and the position history until they are built: nothing is written, and nothing found.
#include "session/saved_game.h"

#include "session/position_history.h"

std::string save_MakeFileName(int32_t, std::string_view, int32_t) { return {}; }
std::optional<SaveHeader> save_CheckFile(std::string_view) { return std::nullopt; }
bool game_Save(int32_t, std::string_view) { return false; }
bool game_LoadSaved() { return false; }
void game_LoadSlotAtStart(int32_t) {}

bool trackrec_Open(std::string_view) { return false; }
void trackrec_Close() {}
void trackrec_AddPlayer(const DCB&) {}
void trackrec_WriteValue(uint32_t) {}
void trackrec_WritePosition(const DCB&) {}
void trackrec_WritePbrk(const DCB&) {}
void trackrec_WritePrem(const DCB&) {}
