// glib/text/font_file.cpp
#include <cstring>

#include "glib/text/font_data.h"

namespace {

constexpr size_t kPageTexels = kFontPageSide * kFontPageSide;

// Written so that a number which is none fails.
bool IsSpan(float from, float to) { return from >= 0 && from <= to && to <= 1; }

bool IsOnPages(const GGlyph& glyph, int page_count) {
    return glyph.page >= 0 && glyph.page < page_count && IsSpan(glyph.u0, glyph.u1) && IsSpan(glyph.v0, glyph.v1);
}

}  // namespace

std::optional<GFontData> font_ParseFile(ByteSpan file) {
    ByteReader in(file);
    const auto header = in.Read<GFontFileHeader>();
    if (header.magic != kFontFileMagic || header.design_size < 1) return std::nullopt;
    if (header.page_count < 1 || header.page_count > kMaxFontPages) return std::nullopt;

    GFontData font;
    font.metrics.scale = static_cast<float>(kFontPlainDesignSize) / header.design_size;
    font.metrics.spacing = header.spacing;
    for (GGlyph& glyph : font.metrics.glyphs) {
        glyph = in.Read<GGlyph>();
        if (!IsOnPages(glyph, header.page_count)) glyph = {};  // a character that the font lacks
    }
    for (int page = 0; page < header.page_count; ++page) {
        const ByteSpan texels = in.Take(kPageTexels * sizeof(Argb));
        if (!in.Ok()) return std::nullopt;
        std::memcpy(font.pages.emplace_back(kPageTexels).data(), texels.data(), texels.size());
    }
    return font;
}
