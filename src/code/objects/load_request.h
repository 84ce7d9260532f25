// code/objects/load_request.h
//
// Asking for a saved game, which the game loop then loads, and telling the player when that went wrong.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "core/types.h"

enum class LoadStatus : int32_t { kFine = 0, kFailed = 1, kNotFound = 2 };

struct LoadRequestState {
    bool pending = false;  // from the request until the game has been read
    std::string name;
    LoadStatus status = LoadStatus::kFine;
    Argb message_color = 0xFFFFFFFF;  // of all that is said about saving and loading
};

inline LoadRequestState LoadRequest;

// Nothing in a network game, and when there is no such file.
void game_RequestLoad(std::string_view name);

// Shows what the status says, if anything, and resets it.
void overlay_SaveLoadError();
