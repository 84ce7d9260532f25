// tools/screens/font_writer.h
//
// "FNT0" font files (glib/text/font_data.h).
#pragma once

#include "glib/text/font_data.h"
#include "platform/typeface.h"
#include "tools/byte_writer.h"

Bytes EncodeFont(const GFontData& font);

// Throws when the family isn't installed: texts and pictures are laid out for it, and another would spoil them unseen.
std::unique_ptr<PlTypeface> OpenTypeface(PlFaceStyle style, int em_pixels);

// White glyphs, a texel to a pixel, on as many pages as they need.
GFontData PackTypeface(PlTypeface& typeface);
