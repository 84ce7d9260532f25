// session/overlays.h
//
// What lies over the game's picture at the player's wish. Key actions open and close these, and the HUD draws them.
#pragma once

#include <array>
#include <cstdint>

inline constexpr int kBriefingPages = 10;
inline constexpr int kFriendlyTagLevels = 4;

// Which page of the in-game menu was opened. The menus clear these when it closes.
struct InGamePages {
    bool weapon = false;
    bool menu = false;
    bool command_map = false;
    bool vehicle = false;
    bool death = false;
};

struct OverlayFlags {
    // input_ClearState closes these.
    bool mission_prompt = false;  // leave, restart, save or load
    bool help = false;
    bool help_map = false;  // the map's legend; it hides the help
    bool emote_menu = false;
    bool radio_menu = false;
    bool score = false;
    bool briefing = false;
    bool messages = false;
    bool goals = false;
    bool cursor_mode = false;  // the mouse does not turn the view

    InGamePages pages;

    int32_t briefing_page = 0;
    std::array<int32_t, kBriefingPages> briefing_marks = {};  // the lines before each page that was opened

    bool full_map = false;
    int32_t full_map_kind = 0;         // 0 or 1
    int32_t friendly_tags = 0;         // off, in full when near, in full, marks only
    bool advanced_statistics = false;  // on the screen that ends a networked game

    // While the "use" key is held, the seats are listed and a digit picks one. Letting go without one takes any.
    bool seat_request = false;  // in this tick
    bool seat_prompt = false;   // in the tick before
    bool seat_chosen = false;
};
inline OverlayFlags OverlayState;

// Closes every overlay, the map and the kill list.
void input_ClearState();

// The same, but for one flag of OverlayState.
void input_ClearStateKeep(bool& kept);

// How far the mouse has moved meanwhile is dropped.
void game_ToggleCursorMode();

// Ends a pause, and the prompt that came with it.
void game_Resume();
