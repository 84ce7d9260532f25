// glib/text/font_data.h
//
// What a bitmap font consists of, and the two ways to get one: from an "FNT0" file, or baked from one of the machine's
// typefaces. Nothing here needs the graphics device.
#pragma once

#include <array>
#include <optional>
#include <string_view>
#include <vector>

#include "core/byte_reader.h"
#include "core/types.h"

inline constexpr int kFirstGlyph = 32;
inline constexpr int kGlyphCount = 224;
inline constexpr int kFontPageSide = 256;
inline constexpr int kMaxFontPages = 16;

// A character's cell on a page, in texture coordinates. Characters that a font lacks have an empty one.
struct GGlyph {
    int32_t page = 0;
    float u0 = 0, v0 = 0, u1 = 0, v1 = 0;

    float Width() const { return (u1 - u0) * kFontPageSide; }  // in texels
    float Height() const { return (v1 - v0) * kFontPageSide; }
};
static_assert(sizeof(GGlyph) == 20);

// A file is this header, kGlyphCount GGlyph records, then the pages.
struct GFontFileHeader {
    uint32_t magic;
    int32_t design_size;  // kFontPlainDesignSize shows a texel as a pixel; half of it doubles the font
    int32_t page_count;
    int32_t spacing;
    uint32_t unused[4];
};
static_assert(sizeof(GFontFileHeader) == 32);

inline constexpr uint32_t kFontFileMagic = 0x30544E46;  // "FNT0"
inline constexpr int kFontPlainDesignSize = 800;

constexpr bool font_IsGlyph(uint8_t character) {
    return character >= kFirstGlyph && (character < 127 || character > 129);
}

struct GFontMetrics {
    float scale = 1;
    int32_t spacing = 0;  // a character advances by its cell's width plus this, less 1
    std::array<GGlyph, kGlyphCount> glyphs = {};

    const GGlyph& Glyph(uint8_t character) const { return glyphs[character - kFirstGlyph]; }
    float LineHeight() const { return Glyph(' ').Height(); }  // in texels
};

using GFontPagePixels = std::vector<Argb>;  // kFontPageSide squared, row by row

struct GFontData {
    GFontMetrics metrics;
    std::vector<GFontPagePixels> pages;
};

// Nothing for a file of another kind, one that is cut short, and one with a cell that is not on its pages.
std::optional<GFontData> font_ParseFile(ByteSpan file);

// How a font is baked.
inline constexpr uint32_t kFontBold = 0x1;
inline constexpr uint32_t kFontItalic = 0x2;
inline constexpr uint32_t kFontThickened = 0x4;
inline constexpr uint32_t kFontOutlined = 0x8;
inline constexpr uint32_t kFontKeepPixels = 0x100;  // for GFont::DrawTextToImage

// Nothing when the machine has no typeface, or the size needs more than kMaxFontPages.
std::optional<GFontData> font_Bake(std::string_view face, int point_size, uint32_t build_flags);
