// cine/fonts.h
//
// The fonts of the text events: 16 of the cinematics' own, numbered from 0, and three of the game's as -1, -2 and -3.
// An own one is made when an event that names it is prepared, and lasts until cine_FreeFonts.
#pragma once

#include <cstdint>

#include "glib/text/text_draw.h"

inline constexpr int32_t kCineFonts = 16;

constexpr int32_t cine_ValidFont(int32_t font) { return font < kCineFonts ? font : 0; }

void cine_PrepareFont(int32_t font);

// With the scale that suits the player's viewport. Without a font for a number that names none.
FontRef cine_Font(int32_t font);

void cine_FreeFont(int32_t font);
