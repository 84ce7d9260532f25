// hud/mission_messages.h
//
// What a mission tells the player about its goals and its end. A host passes it on to the other players.
#pragma once

#include <cstdint>
#include <string_view>

// A win or a lose directive (1 to 8) has been shown, or withdrawn, which he does not read of.
void hud_AnnounceObjective(bool shown, int32_t slot, bool win, uint8_t extra);

// `kind` is 1 for good news and 0 for bad. `key` is the text's item, by which other machines look it up.
void hud_ShowSystemMessage(std::string_view text, int32_t kind, std::string_view key);

// For the screen that ends the mission.
void hud_SetLoseMessage(std::string_view text);
void hud_SetMissionResult(std::string_view text, bool won);
