// tools/screens/font_writer.cpp
#include "tools/screens/font_writer.h"

#include <cmath>
#include <stdexcept>

namespace {

constexpr Argb kClearWhite = 0x00FFFFFF;  // so that scaled glyphs get no dark fringe
constexpr int kCellGap = 2;               // draws read a little past a cell

float OnPage(int place) { return static_cast<float>(place) / kFontPageSide; }

struct CellPlace {
    int x, y, width, height;
};

void Stamp(GFontPagePixels& page, const CellPlace& cell, const PlGlyph& glyph, int margin) {
    for (int row = 0; row < glyph.height; ++row) {
        for (int column = 0; column < glyph.width; ++column) {
            const int x = margin + glyph.left + column, y = glyph.top + row;
            if (x < 0 || x >= cell.width || y < 0 || y >= cell.height) continue;
            page[(cell.y + y) * kFontPageSide + cell.x + x] |= Argb{glyph.coverage[row * glyph.width + column]} << 24;
        }
    }
}

}  // namespace

Bytes EncodeFont(const GFontData& font) {
    ByteWriter out;
    out.Write(
        GFontFileHeader{.magic = kFontFileMagic,
                        .design_size = static_cast<int32_t>(std::lround(kFontPlainDesignSize / font.metrics.scale)),
                        .page_count = static_cast<int32_t>(font.pages.size()),
                        .spacing = font.metrics.spacing});
    out.Write(font.metrics.glyphs);
    for (const GFontPagePixels& page : font.pages) {
        const auto* texels = reinterpret_cast<const uint8_t*>(page.data());
        out.bytes.insert(out.bytes.end(), texels, texels + page.size() * sizeof(Argb));
    }
    return out.bytes;
}

std::unique_ptr<PlTypeface> OpenTypeface(PlFaceStyle style, int em_pixels) {
    style.exact = true;
    auto typeface = PlTypeface::Open(style, em_pixels);
    if (!typeface)
        throw std::runtime_error("\"" + style.family + "\" is not installed: see the typefaces in packages.txt");
    return typeface;
}

GFontData PackTypeface(PlTypeface& typeface) {
    // Cells have a margin for ink that leans out, as that of "f" and "j" does; the spacing takes it back.
    const int margin = 1 + typeface.LineHeight() / 24;
    GFontData font;
    font.metrics.spacing = 1 - 2 * margin;

    CellPlace cell = {.height = typeface.LineHeight()};
    for (int character = kFirstGlyph; character < kFirstGlyph + kGlyphCount; ++character) {
        const PlGlyph glyph = typeface.Render(character);
        cell.width = glyph.advance + 2 * margin;
        if (cell.x + cell.width > kFontPageSide) {
            cell.x = 0;
            cell.y += cell.height + kCellGap;
        }
        if (font.pages.empty() || cell.y + cell.height + kCellGap > kFontPageSide) {
            font.pages.emplace_back(kFontPageSide * kFontPageSide, kClearWhite);
            cell.y = 0;
        }
        Stamp(font.pages.back(), cell, glyph, margin);
        font.metrics.glyphs[character - kFirstGlyph] = {static_cast<int32_t>(font.pages.size() - 1), OnPage(cell.x),
                                                        OnPage(cell.y), OnPage(cell.x + cell.width),
                                                        OnPage(cell.y + cell.height)};
        cell.x += cell.width + kCellGap;
    }
    return font;
}
