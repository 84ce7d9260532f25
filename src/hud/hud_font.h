// hud/hud_font.h
//
// The font of the head-up display and of the text overlays.
#pragma once

#include "glib/text/text_draw.h"

// It has a font only while a game is running.
inline FontRef HudFont;
