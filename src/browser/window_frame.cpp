// browser/window_frame.cpp
#include "browser/window_frame.h"

#include <array>

#include "browser/caches.h"
#include "core/text/strings.h"

namespace {

constexpr Argb kAsItIs = 0xFF7F7F7F;  // materials double what they multiply

// Places of the pieces on the stencil, in cells. The fill stands to the right of the corners.
constexpr GPoint kFillCell = {3, 0};

int LoadTexture(const MarkupNode* element, PageOrigin origin) {
    ImageOptions options;
    options.as_texture = true;
    return element ? imgc_Load(wnd_FileName(element->Text(), origin), options) : 0;
}

void ReadInset(const MarkupNode& stencil, std::string_view name, float& inset) {
    if (const MarkupAttr* attribute = stencil.Attribute(name)) {
        inset = static_cast<float>(sys_ParseInt(attribute->Value()));
    }
}

struct Quad {
    GRectF place;    // pixels
    GRectF texture;  // of the first texture
    GSize brush;     // the second one repeats by its size; 0 x 0 for none
};

void Draw(const Quad& quad) {
    const auto vertex = [&](float x, float y, float u, float v) {
        GVertex2D corner = {.x = x, .y = y, .diffuse = kAsItIs, .specular = kSpecularNoFog, .u0 = u, .v0 = v};
        if (quad.brush.width > 0 && quad.brush.height > 0) {
            corner.u1 = (x + 0.5f) / static_cast<float>(quad.brush.width);
            corner.v1 = (y + 0.5f) / static_cast<float>(quad.brush.height);
        }
        return corner;
    };
    const auto& [place, texture, brush] = quad;
    const std::array<GVertex2D, 4> strip = {vertex(place.left, place.top, texture.left, texture.top),
                                            vertex(place.right, place.top, texture.right, texture.top),
                                            vertex(place.left, place.bottom, texture.left, texture.bottom),
                                            vertex(place.right, place.bottom, texture.right, texture.bottom)};
    GLib::DrawPrimitive(gfx::Prim::TriangleStrip, strip);
}

}  // namespace

std::unique_ptr<WndFrame> frame_Read(const MarkupNode& element, PageOrigin origin) {
    const MarkupNode* stencil = element.Child("STENCIL");
    const MarkupNode* brush = element.Child("BRUSH");
    const int stencil_image = LoadTexture(stencil, origin);
    const int brush_image = LoadTexture(brush, origin);
    if (!stencil_image || !brush_image) return nullptr;

    auto frame = std::make_unique<WndFrame>();
    frame->stencil = imgc_Size(stencil_image);
    frame->brush = imgc_Size(brush_image);
    const MarkupAttr* size = stencil->Attribute("SIZE");
    frame->cell = size ? sys_ParseInt(size->Value()) : 0;
    if (frame->cell <= 0 || frame->cell > frame->stencil.width / 4 || frame->cell > frame->stencil.height)
        return nullptr;
    ReadInset(*stencil, "INSETX", frame->inset_x);
    ReadInset(*stencil, "INSETY", frame->inset_y);

    const std::string files = stencil->Text() + "+" + brush->Text();
    frame->border =
        imgc_Compose("border_material " + files, stencil_image, brush_image, kImageTransparent, kSecondNoAlpha);
    const int left = kFillCell.x * frame->cell, top = kFillCell.y * frame->cell;
    ImageOptions options;
    options.as_texture = true;
    frame->fill = imgc_CopyRegion("border_fill_material " + files, stencil_image,
                                  {left, top, left + frame->cell, top + frame->cell}, options);
    return frame;
}

void frame_Draw(const WndFrame& frame, const WndRect& on_screen, GPointF scale) {
    const GRectF inner = {static_cast<float>(on_screen.left) * scale.x, static_cast<float>(on_screen.top) * scale.y,
                          static_cast<float>(on_screen.right) * scale.x,
                          static_cast<float>(on_screen.bottom) * scale.y};
    const float cell_width = static_cast<float>(frame.cell) * scale.x;
    const float cell_height = static_cast<float>(frame.cell) * scale.y;
    if (imgc_Select(frame.fill)) {
        Draw({inner, {0, 0, (inner.right - inner.left) / cell_width, (inner.bottom - inner.top) / cell_height}, {}});
    }
    if (!imgc_Select(frame.border)) return;

    // The border's lines: a corner, the stretched side, the other corner.
    const float left = inner.left - frame.inset_x * scale.x, right = inner.right + frame.inset_x * scale.x;
    const float top = inner.top - frame.inset_y * scale.y, bottom = inner.bottom + frame.inset_y * scale.y;
    const float x[] = {left, left + cell_width, right - cell_width, right};
    const float y[] = {top, top + cell_height, bottom - cell_height, bottom};
    const float cell_u = static_cast<float>(frame.cell) / static_cast<float>(frame.stencil.width);
    const float cell_v = static_cast<float>(frame.cell) / static_cast<float>(frame.stencil.height);
    const float half_u = 0.5f / static_cast<float>(frame.stencil.width);
    const float half_v = 0.5f / static_cast<float>(frame.stencil.height);
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column) {
            if (row == 1 && column == 1) continue;
            const float u = static_cast<float>(column) * cell_u + half_u, v = static_cast<float>(row) * cell_v + half_v;
            Draw({{x[column], y[row], x[column + 1], y[row + 1]}, {u, v, u + cell_u, v + cell_v}, frame.brush});
        }
    }
}
