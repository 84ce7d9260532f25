// mission/debug/script_pages.h
//
// The debug pages about the mission script and what it steers: its status and variables, its IFs and groups, the three
// lists of commands, the environment, the nearest computer soldier, the mixer, and the physics of the player's vehicle.
#pragma once

#include <string>
#include <vector>

#include "core/types.h"

inline constexpr int kFirstScriptPage = 13, kLastScriptPage = 22;

inline constexpr int kDebugLineHeight = 20;
inline constexpr int kDebugPageLines = 26;  // below the first
inline constexpr int kDebugMargin = 10;
inline constexpr Argb kDebugWhite = 0xFFFFFFFF;

struct DebugLine {
    std::string text;
    int x, y;
    Argb color = kDebugWhite;
};

// What is to be seen of DebugPage's page, which is one of these, at its scroll value.
std::vector<DebugLine> wac_DebugPage();

// The last of them. It applies the pending adjustment to the value under the cursor, in the vehicle's item.
std::vector<DebugLine> debug_VehiclePage();
