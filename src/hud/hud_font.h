// hud/hud_font.h
//
// The font of the head-up display and of the text overlays.
#pragma once

#include <algorithm>

#include "glib/screen.h"
#include "glib/text/text_draw.h"

// It has a font only while a game is running.
inline FontRef HudFont;

// Where a line goes whose place is `y`, with another under it. On small screens the font is taller than their distance.
inline int32_t hud_LineAbove(int32_t y, int32_t below) {
    return y < below ? std::min(y, below - hud_UnscaleXY({0, font_CharHeight(HudFont, '0')}).y) : y;
}
