// tests/support/test_font.h
//
// A font whose numbers are easy to follow: every glyph is 8 x 12 and advances by 10, so n characters measure 10 n - 2.
// Its glyphs are patterns of opaque white and clear texels, no two neighbours alike.
#pragma once

#include "glib/text/font.h"
#include "glib/text/text_draw.h"
#include "tests/support/glib_session.h"

namespace test {

inline constexpr int kGlyphWidth = 8, kGlyphHeight = 12, kGlyphAdvance = 10;

constexpr bool GlyphHasInk(char character, int x, int y) {
    return character != ' ' && (x * x + 3 * y + character) % 5 < 3;
}

// With two pages, the characters from "a" on lie on the second.
GFontData TestFontData(int pages = 1);

// Needs a device. The font keeps its pixels.
class TestFont {
public:
    explicit TestFont(const GFontData& data = TestFontData());
    TestFont(const TestFont&) = delete;
    ~TestFont() { font_Release(ref); }

    GFont* operator->() const { return ref.font; }

    FontRef ref = {GLib::CreateFont(), 1, 1};
};

struct DrawnGlyph {
    char character;
    GPointF at;  // the top left corner, as the caller counts
    Argb color;
};

// The glyphs of the test font among the recorded draws, in their order.
std::vector<DrawnGlyph> DrawnGlyphs(const gfx::CallLog& calls);

// The same as lines of text, each after its place: "10,20:abc|10,32:de".
std::string DrawnLines(const gfx::CallLog& calls);

}  // namespace test
