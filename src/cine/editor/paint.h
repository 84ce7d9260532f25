// cine/editor/paint.h
//
// What the parts of the edit mode's screen are drawn with. Rectangles are pixels; right and bottom lie just outside.
#pragma once

#include <string_view>

#include "core/types.h"
#include "glib/glib.h"
#include "glib/points.h"
#include "glib/text/font.h"

struct CineScreenFonts {
    GFont* plain = nullptr;
    GFont* small = nullptr;  // bold, for bars and cells
};
inline CineScreenFonts CineFonts;

void cine_Fill(const gfx::Rect& area, Argb color);

// In its colour with darker edges, and with a black label in its middle.
void cine_FillLabelled(const gfx::Rect& area, Argb rgb, std::string_view label);

void cine_DrawFrame(const gfx::Rect& area, Argb color);

// White with a shadow, so that it can be read on any picture.
void cine_Write(GPoint at, std::string_view text);

// The strip and the time line, by themselves (cine/editor/strip.cpp, time_line.cpp).
void cine_DrawStrip(const gfx::Rect& area);
void cine_DrawTimeLine(const gfx::Rect& area);
