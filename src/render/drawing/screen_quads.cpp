// render/drawing/screen_quads.cpp
#include "render/drawing/screen_quads.h"

#include "glib/glib.h"
#include "glib/materials/material.h"

namespace {

constexpr float kFlashDepth = 0.5f;
constexpr float kVeilDepth = 0.000002f;  // behind the mask round a scope

void DrawQuad(const gfx::Rect& area, float depth, Argb color) {
    const auto corner = [&](int x, int y, float u, float v) {
        return GVertex2D{static_cast<float>(x), static_cast<float>(y), depth, 1, color, 0, u, v};
    };
    // The order is that of a triangle strip: the first three corners make one triangle, the last
    // three the other. Both share the edge from top right to bottom left.
    const GVertex2D corners[] = {corner(area.left, area.top, 0, 0), corner(area.right, area.top, 1, 0),
                                 corner(area.left, area.bottom, 0, 1), corner(area.right, area.bottom, 1, 1)};
    GLib::DrawPrimitive(gfx::Prim::TriangleStrip, corners);
}

const GMaterial* FlashMaterial(FlashMode mode) {
    if (mode == FlashMode::kDamage) return DamageFlashMaterial.Get();
    return GLib::GetDefaultMaterial(mode == FlashMode::kMultiply ? GBuiltIn::Multiplied : GBuiltIn::Blended);
}

}  // namespace

void render_DrawColorQuad(Argb color, int left, int top, int right, int bottom) {
    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Multiplied), kMatNoDepth);
    DrawQuad({left, top, right, bottom}, kFlashDepth, color);
}

void render_DrawScreenFlash(Argb color, FlashMode mode) {
    // kSelectedMaterial lies outside this range, so the material that the caller selected stays in
    // force.
    const bool selects = mode >= FlashMode::kMultiply && mode <= FlashMode::kDamage;
    // Without this return the quad would be drawn with whatever material was selected before.
    if (selects && GLib::SelectMaterial(FlashMaterial(mode), kMatNoDepth) != GERR_OK) return;
    DrawQuad(GLib::GetViewportRect(), kFlashDepth, color);
}

void render_DrawUnderwaterVeil(uint8_t alpha, Argb color, bool main_view) {
    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Blended), main_view ? kMatNoDepth : kMatNoDepthWrite);
    // The alpha is merged in by OR, so the colour's top byte must be zero: 0x00204060 with alpha
    // 0x80 becomes 0x80204060.
    DrawQuad(GLib::GetViewportRect(), kVeilDepth, color | Argb{alpha} << 24);
}
