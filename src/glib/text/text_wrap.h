// glib/text/text_wrap.h
//
// Texts broken into lines that fit a width: in place for the message logs, or while they are drawn into a box.
// In a box a line ends at its last space, within a word that is wider than the box, and at a carriage return, a line
// feed or both. An empty line is half as high as the others.
#pragma once

#include <string_view>

#include "glib/text/text_draw.h"

// Ends each line by a zero in place of a space, and answers the number of lines: 0 without a font. `used` pixels of the
// first line are taken already; later lines leave room for two spaces. A word is never cut, and tags count as what
// players typed.
int font_Fit(const FontRef& ref, char* text, int width, int used);

// As mission files and pages number them. Any other number is left too.
enum class WrapAlign : int32_t { kLeft = 3, kCentre = 4, kRight = 5 };

struct TextBox {
    gfx::Rect area;  // in pixels; with the bottom equal to the top it has no lower end
    WrapAlign align = WrapAlign::kLeft;
    Argb color = 0xFFFFFFFF;
    int skip_lines = 0;  // to go on where an earlier draw stopped
};

// Which lines start a tab's width in.
struct WrapIndents {
    bool paragraphs = false;  // the first line, and each after an empty one
    bool other_lines = false;
};

// Both answer 0 when all was drawn; else the number of lines so far, which is the next draw's skip_lines.
// The first blends into the font's target picture, the second draws on the screen.
int font_DrawWrapped(GFont* font, const TextBox& box, std::string_view text, WrapIndents indents = {});
int font_DrawWrappedScaled(const FontRef& ref, const TextBox& box, std::string_view text);

// What that draw will answer.
int font_FitWrappedScaled(const FontRef& ref, const TextBox& box, std::string_view text);
