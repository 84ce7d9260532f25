// tests/support/test_font.cpp
#include "tests/support/test_font.h"

#include "core/text/text.h"
#include "tools/screens/font_writer.h"

namespace test {
namespace {

// Builds a font whose glyphs sit in the cells of a fixed grid, and reads recorded draws back into
// characters. TestFontData inks the cells and TestFont loads them in encoded form; DrawnGlyphs
// finds the cell again from texture coordinates, and DrawnLines joins the characters into text.
// Writing and reading must therefore agree on the grid.
constexpr int kGridStep = 16;
constexpr int kGridColumns = kFontPageSide / kGridStep;

}  // namespace

GFontData TestFontData(int pages) {
    GFontData font = {{.spacing = kGlyphAdvance - kGlyphWidth + 1}};
    font.pages.assign(pages, GFontPagePixels(kFontPageSide * kFontPageSide, 0x00FFFFFF));
    for (int i = 0; i < kGlyphCount; ++i) {
        // From 'a' on, glyphs go to the second page if there is one. The cell depends on i alone,
        // so DrawnGlyphs needs no page to tell the character.
        const int page = pages > 1 && kFirstGlyph + i >= 'a';
        const int left = i % kGridColumns * kGridStep, top = i / kGridColumns * kGridStep;
        const float side = kFontPageSide;
        font.metrics.glyphs[i] = {page, left / side, top / side, (left + kGlyphWidth) / side,
                                  (top + kGlyphHeight) / side};
        for (int texel = 0; texel < kGlyphWidth * kGlyphHeight; ++texel) {
            const int x = texel % kGlyphWidth, y = texel / kGlyphWidth;
            if (GlyphHasInk(kFirstGlyph + i, x, y)) font.pages[page][(top + y) * kFontPageSide + left + x] = 0xFFFFFFFF;
        }
    }
    return font;
}

TestFont::TestFont(const GFontData& data) {
    ref.font->keep_pixels = true;
    GLib::InitFontFromFile(*ref.font, EncodeFont(data));
}

std::vector<DrawnGlyph> DrawnGlyphs(const gfx::CallLog& calls) {
    std::vector<DrawnGlyph> glyphs;
    for (const gfx::RecordedDraw& draw : calls.draws) {
        if (draw.prim != gfx::Prim::TriangleList) continue;
        const std::vector<GVertex2D> vertices = draw.Vertices<GVertex2D>();
        // Each glyph takes six vertices, of which the second is its top left corner.
        for (size_t top_left = 1; top_left < vertices.size(); top_left += 6) {
            const GVertex2D& v = vertices[top_left];
            // On a page of side 256, glyph 20 lies at texel 64, 16: u0 gives column 4, v0 gives
            // row 1, and 1 * 16 + 4 is 20 again.
            const int index = int(v.v0 * kGridColumns) * kGridColumns + int(v.u0 * kGridColumns);
            glyphs.push_back({char(kFirstGlyph + index), {v.x + 0.5f, v.y + 0.5f}, v.diffuse});
        }
    }
    return glyphs;
}

std::string DrawnLines(const gfx::CallLog& calls) {
    std::string lines;
    float y = 0;
    for (const DrawnGlyph& glyph : DrawnGlyphs(calls)) {
        // A change of y starts a new line, labelled with its first glyph's place, as in
        // "10,20:Hi|10,36:Yo". The leading bar is cut off at the end.
        if (lines.empty() || glyph.at.y != y) lines += text_Format("|%g,%g:", {glyph.at.x, y = glyph.at.y});
        lines += glyph.character;
    }
    return lines.empty() ? lines : lines.substr(1);
}

}  // namespace test
