// tools/screens/font_writer.h
//
// "FNT0" font files (glib/text/font_data.h).
#pragma once

#include "glib/text/font_data.h"
#include "platform/typeface.h"
#include "tools/byte_writer.h"

Bytes EncodeFont(const GFontData& font);

// Throws when the machine has no typeface.
std::unique_ptr<PlTypeface> OpenTypeface(const PlFaceStyle& style, int em_pixels);

// White glyphs, a texel to a pixel, on as many pages as they need.
GFontData PackTypeface(PlTypeface& typeface);
