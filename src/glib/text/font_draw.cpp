// glib/text/font_draw.cpp
//
// A font's two ways of drawing: as quads on the device, and texel by texel into memory.
#include "glib/glib.h"
#include "glib/materials/material.h"
#include "glib/text/font.h"
#include "glib/text/glyph_walk.h"

namespace {

constexpr int kGlyphsPerBatch = 64;

// Cells reach half a texel further down than their records say.
constexpr float kCellOverhang = 0.5f / kFontPageSide;

// Vertices that wait to be drawn together, in units of `kCorners`.
template <gfx::Prim kPrim, int kCorners>
class Batch {
public:
    void Begin(const GMaterial* material, uint32_t flags) {
        material_ = material;
        flags_ = flags;
    }

    void Add(const std::array<GVertex2D, kCorners>& corners) {
        std::ranges::copy(corners, &vertices_[count_]);
        count_ += kCorners;
        if (count_ == vertices_.size()) Flush();
    }

    void Flush() {
        if (count_ != 0 && GLib::SelectMaterial(material_, flags_) == GERR_OK) {
            GLib::DrawPrimitive(kPrim, std::span(vertices_).first(count_));
        }
        count_ = 0;
    }

private:
    std::array<GVertex2D, kGlyphsPerBatch * kCorners> vertices_;
    size_t count_ = 0;
    const GMaterial* material_ = nullptr;
    uint32_t flags_ = 0;
};

Batch<gfx::Prim::TriangleList, 6> g_quads;
Batch<gfx::Prim::LineList, 2> g_underlines;

// Lines have no texture to double their colour.
Argb Brighten(Argb color) {
    Argb bright = color & 0xFF000000;
    for (const int shift : {0, 8, 16}) bright |= std::min<Argb>((color >> shift & 0xFF) * 2, 0xFF) << shift;
    return bright;
}

void AddGlyph(const PlacedGlyph& placed, const GTextStyle& style, GTextScale scale, const GTextOptions& options) {
    const GGlyph& cell = placed.glyph;
    const float v1 = cell.v1 + kCellOverhang;
    const float width = cell.Width() * scale.x, height = (v1 - cell.v0) * kFontPageSide * scale.y;
    const float slant = style.italic ? std::trunc(height / 8) : 0;
    const float top = placed.at.y - 0.5f, bottom = top + height;
    const auto vertex = [&](float x, float y, Argb color, float u = 0, float v = 0) {
        return GVertex2D{x, y, options.z, 1, color, kSpecularNoFog, u, v};
    };

    for (int copy = 0; copy < (style.bold ? 2 : 1); ++copy) {
        const float left = placed.at.x + copy - 0.5f, right = left + width;
        const GVertex2D bottom_left = vertex(left - slant, bottom, style.color, cell.u0, v1);
        const GVertex2D top_left = vertex(left + slant, top, style.color, cell.u0, cell.v0);
        const GVertex2D bottom_right = vertex(right - slant, bottom, style.color, cell.u1, v1);
        const GVertex2D top_right = vertex(right + slant, top, style.color, cell.u1, cell.v0);
        g_quads.Add({bottom_left, top_left, bottom_right, top_right, bottom_right, top_left});

        if (!style.underline && placed.column != options.cursor) continue;
        const float y = std::trunc(placed.at.y + height - 1.5f) - copy;
        g_underlines.Add({vertex(left, y, Brighten(style.color)), vertex(right, y, Brighten(style.color))});
    }
}

Argb Blend(Argb under, Argb texel, Argb color) {
    const Argb alpha = texel >> 24;
    Argb blended = 0;
    for (const int shift : {0, 8, 16}) {
        const Argb ink = (texel >> shift & 0xFF) * (color >> shift & 0xFF) / 256;
        blended |= (ink * alpha + (under >> shift & 0xFF) * (256 - alpha)) / 256 << shift;
    }
    return blended;
}

// Null outside the canvas.
Argb* PixelAt(const GTextCanvas& canvas, int64_t x, int64_t y) {
    const bool inside = x >= 0 && x < canvas.width && y >= 0 && y * canvas.width + x < std::ssize(canvas.pixels);
    return inside ? &canvas.pixels[y * canvas.width + x] : nullptr;
}

void BlendGlyph(const GTextCanvas& canvas, const GFontPagePixels& page, const PlacedGlyph& placed,
                const GTextStyle& style) {
    const GGlyph& cell = placed.glyph;
    const int u = math_Trunc(cell.u0 * kFontPageSide), v = math_Trunc(cell.v0 * kFontPageSide);
    const int width = std::min(math_Trunc(cell.Width()), kFontPageSide - u), height = math_Trunc(cell.Height());
    const int rows = std::min(height + 1, kFontPageSide - v);  // one more than the cell has, on purpose
    const int64_t left = math_Trunc(placed.at.x), top = math_Trunc(placed.at.y);

    for (int copy = 0; copy < (style.bold ? 2 : 1); ++copy) {
        for (int y = 0; y < rows; ++y) {
            for (int x = 0; x < width; ++x) {
                Argb* pixel = PixelAt(canvas, left + copy + x, top + y);
                if (pixel) *pixel = Blend(*pixel, page[(v + y) * kFontPageSide + u + x], style.color);
            }
        }
    }
    for (int x = 0; style.underline && x < width; ++x) {
        if (Argb* pixel = PixelAt(canvas, left + x, top + height - 1)) *pixel = style.color;
    }
}

}  // namespace

GResult GFont::DrawText(GPointF at, Argb color, std::string_view text, const GTextOptions& options) {
    if (!GLib::GetDevice()) return GERR_FAIL;
    const GTextStyle start = StartStyle(color, options.flags, options.style);
    const GTextScale texel_size = {metrics_.scale * options.scale.x, metrics_.scale * options.scale.y};
    g_underlines.Begin(GLib::GetDefaultMaterial(GBuiltIn::Solid), kMatNoDepth);

    // The whole text once for each page, so that the texture changes as seldom as can be.
    GTextStyle style = start;
    for (int page = 0; page < std::ssize(pages_); ++page) {
        style = start;
        g_quads.Begin(pages_[page].material.Get(), options.flags & kTextDepthTest ? kMatNoDepthWrite : kMatNoDepth);
        WalkText(metrics_, text, at, options.scale, options.flags, style, [&](const PlacedGlyph& placed) {
            if (placed.glyph.page == page) AddGlyph(placed, style, texel_size, options);
        });
        g_quads.Flush();
        g_underlines.Flush();
    }

    last_style_ = style;
    if (options.style) *options.style = style;
    return GERR_OK;
}

GResult GFont::DrawTextToImage(GPoint at, Argb color, std::string_view text, uint32_t flags, GTextStyle* style) {
    if (kept_pixels_.empty()) return GERR_FAIL;
    last_style_ = StartStyle(color, flags, style);
    WalkText(metrics_, text, ToFloat(at), {}, flags, last_style_, [&](const PlacedGlyph& placed) {
        BlendGlyph(target, kept_pixels_[placed.glyph.page], placed, last_style_);
    });
    if (style) *style = last_style_;
    return GERR_OK;
}
