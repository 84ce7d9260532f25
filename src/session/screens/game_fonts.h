// session/screens/game_fonts.h
//
// The four fonts that the HUD, the menus and the cinematics write with, and the framed box that they write into.
#pragma once

#include <string_view>

#include "glib/text/text_draw.h"

struct GameFontSet {
    FontRef plain, bold, title, large;
};
inline GameFontSet GameFonts;

// Chooses and scales them for the screen. While a game runs, the HUD's font comes and goes with them.
void game_LoadFonts();
void game_ReleaseFonts();

// Makes the box, which lasts until box_FreeAll.
void ui_CreateStdBox();

// `area` is in virtual units. The frame takes the colour's alpha; the title may be empty.
void ui_DrawStdBox(const ScreenRecord& screen, const gfx::Rect& area, std::string_view title, Argb color);
