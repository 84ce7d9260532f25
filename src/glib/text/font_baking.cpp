// glib/text/font_baking.cpp
//
// Characters are drawn on a canvas four times a page's size, thickened or outlined there, and averaged down.
#include <algorithm>
#include <string>

#include "glib/text/font_data.h"
#include "platform/typeface.h"

namespace {

constexpr int kOversampling = 4;
constexpr int kCanvasSide = kFontPageSide * kOversampling;
constexpr int kDotsPerInch = 96;
constexpr int kPointsPerInch = 72;
constexpr int kLastBakedCharacter = 254;
constexpr uint8_t kFull = 255;

// One channel of a square picture.
struct Channel {
    explicit Channel(int side_length, uint8_t fill = 0) : side(side_length), values(side * side, fill) {}

    uint8_t& At(int x, int y) { return values[y * side + x]; }
    int BlockSum(int x, int y) const {
        const uint8_t* corner = &values[y * side + x];
        return corner[0] + corner[1] + corner[side] + corner[side + 1];
    }

    int side;
    std::vector<uint8_t> values;
};

// A character's room on the canvas.
struct Cell {
    int width, height;   // what is shown of it
    int step_x, step_y;  // to the next cell and to the next row
    int ink_offset;
};

int RoundDownToTexels(int length) { return length / kOversampling * kOversampling; }

Cell CellFor(int text_width, int text_height, int rendering_size, uint32_t flags) {
    const int width = RoundDownToTexels(text_width + 7), height = RoundDownToTexels(text_height - 1);
    Cell cell = {width, height, width + 12, height + 8, 4};
    const auto grow = [&cell](Cell by) {
        cell = {cell.width + by.width, cell.height + by.height, cell.step_x + by.step_x, cell.step_y + by.step_y,
                cell.ink_offset + by.ink_offset};
    };
    if (flags & kFontItalic) grow({.width = rendering_size / 32 * 4, .step_x = rendering_size / 16 * 4});
    if (flags & kFontThickened) grow({.width = 4, .height = 4, .step_x = 8, .step_y = 8});
    if (flags & kFontOutlined) grow({.width = 12, .height = 8, .step_x = 16, .step_y = 8, .ink_offset = 8});
    return cell;
}

void Stamp(Channel& canvas, const PlGlyph& glyph, int pen_x, int pen_y) {
    const int left = pen_x + glyph.left, top = pen_y + glyph.top;
    for (int y = std::max(top, 0); y < std::min(top + glyph.height, canvas.side); ++y) {
        for (int x = std::max(left, 0); x < std::min(left + glyph.width, canvas.side); ++x) {
            canvas.At(x, y) = std::max(canvas.At(x, y), glyph.coverage[(y - top) * glyph.width + x - left]);
        }
    }
}

// Each step fills every 2 x 2 block that holds a whole pixel's ink.
Channel Thicken(Channel ink, int steps) {
    for (; steps > 0; --steps) {
        const Channel before = ink;
        for (int y = 0; y + 1 < ink.side; ++y) {
            for (int x = 0; x + 1 < ink.side; ++x) {
                if (before.BlockSum(x, y) < kFull) continue;
                ink.At(x, y) = ink.At(x + 1, y) = ink.At(x, y + 1) = ink.At(x + 1, y + 1) = kFull;
            }
        }
    }
    return ink;
}

// Opaque on the ink, and half so on a rim around it.
Channel OutlineAlpha(const Channel& ink) {
    Channel alpha = Thicken(ink, 4);
    for (size_t i = 0; i < alpha.values.size(); ++i) {
        alpha.values[i] = alpha.values[i] < kFull ? 0 : ink.values[i] != 0 ? kFull : kFull / 2;
    }
    return alpha;
}

Channel Halve(const Channel& whole) {
    Channel half(whole.side / 2);
    for (int y = 0; y < half.side; ++y) {
        for (int x = 0; x < half.side; ++x) half.At(x, y) = whole.BlockSum(2 * x, 2 * y) / 4;
    }
    return half;
}

GFontPagePixels FinishPage(const Channel& canvas, uint32_t flags) {
    const Channel ink = Thicken(canvas, flags & kFontThickened ? 2 : 0);
    const bool outlined = flags & kFontOutlined;
    const Channel alpha = Halve(Halve(outlined ? OutlineAlpha(ink) : ink));
    const Channel grey = outlined ? Halve(Halve(ink)) : Channel(kFontPageSide, kFull);

    GFontPagePixels page(alpha.values.size());
    for (size_t i = 0; i < page.size(); ++i) {
        // Averaging has darkened the edges with their transparent neighbours; this undoes it.
        const Argb a = alpha.values[i];
        const Argb level = a == 0 ? grey.values[i] : std::min<Argb>(kFull, grey.values[i] * kFull / a);
        page[i] = a << 24 | level * 0x010101;
    }
    return page;
}

float OnCanvas(int place) { return static_cast<float>(place) / kCanvasSide; }

}  // namespace

std::optional<GFontData> font_Bake(std::string_view face, int point_size, uint32_t build_flags) {
    if (point_size < 1 || point_size > kCanvasSide) return std::nullopt;
    const int rendering_size = 2 * point_size;
    const PlFaceStyle style = {std::string(face), (build_flags & kFontBold) != 0, (build_flags & kFontItalic) != 0};
    const auto typeface =
        PlTypeface::Open(style, (rendering_size * kDotsPerInch + kPointsPerInch / 2) / kPointsPerInch);
    if (!typeface) return std::nullopt;

    GFontData font;
    font.metrics.spacing = (build_flags & kFontOutlined ? -3 : 0) - (style.italic ? point_size / 16 : 0);
    Channel canvas(kCanvasSide);
    int x = 0, y = 0;
    for (int character = kFirstGlyph; character <= kLastBakedCharacter; ++character) {
        if (!font_IsGlyph(character)) continue;
        const PlGlyph glyph = typeface->Render(character);
        const Cell cell = CellFor(glyph.advance, typeface->LineHeight(), rendering_size, build_flags);
        if (cell.step_x > kCanvasSide || cell.step_y > kCanvasSide) return std::nullopt;

        if (x + cell.step_x > kCanvasSide) {
            x = 0;
            y += cell.step_y;
        }
        if (y + cell.step_y > kCanvasSide) {
            font.pages.push_back(FinishPage(canvas, build_flags));
            if (font.pages.size() == kMaxFontPages) return std::nullopt;
            canvas = Channel(kCanvasSide);
            y = 0;
        }
        Stamp(canvas, glyph, x + cell.ink_offset, y);
        font.metrics.glyphs[character - kFirstGlyph] = {static_cast<int32_t>(font.pages.size()), OnCanvas(x),
                                                        OnCanvas(y), OnCanvas(x + cell.width),
                                                        OnCanvas(y + cell.height)};
        x += cell.step_x;
    }
    font.pages.push_back(FinishPage(canvas, build_flags));
    return font;
}
