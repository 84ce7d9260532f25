// glib/text/glyph_walk.h
//
// Where each glyph of a text stands. Measuring and both ways of drawing go through these walks, so they always agree.
// For the font's own files.
#pragma once

#include <algorithm>
#include <cmath>

#include "core/math/math.h"
#include "glib/text/font.h"

struct PlacedGlyph {
    const GGlyph& glyph;
    GPointF at;  // its top left corner
    int column;  // its place in the line's text
};

// Calls visit(PlacedGlyph) along one line while `style` follows the tags, and answers the furthest x that the pen
// reached. Tab stops count from `tab_origin`.
template <class Visitor>
float WalkLine(const GFontMetrics& font, std::string_view line, GPointF pen, float tab_origin, float scale_x,
               GTextStyle& style, Visitor visit) {
    const float scale = font.scale * scale_x;
    const float gap = scale * (font.spacing - 1.0f);
    float furthest = pen.x;
    int dropped = 0;
    for (size_t i = 0; i < line.size(); ++i) {
        const uint8_t character = line[i] == '\t' && style.tab_width <= 0 ? ' ' : line[i];
        const size_t tag_length = character == '<' && !style.raw ? font_TagLength(line.substr(i)) : 0;
        if (tag_length != 0) {
            font_ApplyTag(line.substr(i, tag_length), style);
            i += tag_length - 1;
        } else if (font_IsGlyph(character)) {
            const GGlyph& glyph = font.Glyph(character);
            visit(PlacedGlyph{glyph, pen, static_cast<int>(i) - dropped});
            pen.x = std::floor(pen.x + glyph.Width() * scale + gap + 0.5f);
        } else if (character == '\t') {
            pen.x = tab_origin + (std::floor((pen.x - tab_origin) / style.tab_width) + 1) * style.tab_width;
        } else if (character == '\r') {
            ++dropped;
        }
        furthest = std::max(furthest, pen.x);
    }
    return furthest;
}

// Takes the first line off the text, with its line feed.
inline std::string_view TakeLine(std::string_view& text) {
    const std::string_view line = text.substr(0, text.find('\n'));
    text.remove_prefix(std::min(line.size() + 1, text.size()));
    return line;
}

// Of the widest line, without the gap behind its last glyph.
inline int TextWidth(const GFontMetrics& font, std::string_view text, float scale_x, GTextStyle style) {
    float furthest = 0;
    bool any_glyph = false;
    while (!text.empty()) {
        const auto note_glyph = [&](const PlacedGlyph&) { any_glyph = true; };
        furthest = std::max(furthest, WalkLine(font, TakeLine(text), {0, 0}, 0, scale_x, style, note_glyph));
    }
    return any_glyph ? math_Trunc(furthest - font.scale * scale_x * (font.spacing - 1.0f)) : 0;
}

// The length of the longest beginning that measures no more than that. No tag is cut, as half of one would be drawn.
inline size_t FittingLength(const GFontMetrics& font, std::string_view text, int width, float scale_x,
                            GTextStyle style) {
    const float gap = font.scale * scale_x * (font.spacing - 1.0f);
    GPointF pen = {0, 0};
    for (size_t length = 0; length < text.size();) {
        const size_t tag_length = style.raw ? 0 : font_TagLength(text.substr(length));
        const std::string_view next = text.substr(length, std::max<size_t>(tag_length, 1));
        pen.x = next == "\n" ? 0 : WalkLine(font, next, pen, 0, scale_x, style, [](const PlacedGlyph&) {});
        if (math_Trunc(pen.x - gap) > width) return length;
        length += next.size();
    }
    return text.size();
}

// The same walk over all lines, each aligned at `at.x` as the flags say.
template <class Visitor>
void WalkText(const GFontMetrics& font, std::string_view text, GPointF at, GTextScale scale, uint32_t flags,
              GTextStyle& style, Visitor visit) {
    const float share_left_of_x = flags & kTextCentred ? 0.5f : flags & kTextRightAligned ? 1.0f : 0.0f;
    for (GPointF pen = at; !text.empty(); pen.y += font.LineHeight() * font.scale * scale.y) {
        const std::string_view line = TakeLine(text);
        if (share_left_of_x != 0) pen.x = at.x - TextWidth(font, line, 1, style) * scale.x * share_left_of_x;
        WalkLine(font, line, pen, at.x, scale.x, style, visit);
    }
}
