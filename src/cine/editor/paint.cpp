// cine/editor/paint.cpp
#include "cine/editor/paint.h"

#include "glib/images/image.h"
#include "glib/materials/material.h"
#include "glib/screen.h"

namespace {

constexpr Argb Opaque(Argb rgb) { return 0xFF000000 | rgb; }
constexpr Argb Darker(Argb rgb) { return rgb >> 1 & 0x7F7F7F; }

}  // namespace

void cine_Fill(const gfx::Rect& area, Argb color) {
    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Blended), kMatNoDepth | kMatNoCull);
    GLib::SetDrawColor(color);
    GLib::DrawRect(kWholeTexture, {static_cast<float>(area.left), static_cast<float>(area.top),
                                   static_cast<float>(area.right), static_cast<float>(area.bottom)});
}

void cine_FillLabelled(const gfx::Rect& area, Argb rgb, std::string_view label) {
    cine_Fill(area, Opaque(Darker(rgb)));
    cine_Fill({area.left + 1, area.top + 1, area.right - 1, area.bottom - 1}, Opaque(rgb));
    const GSize size = GLib::MeasureText(CineFonts.small, label);
    const GPoint at = {(area.left + area.right) / 2, (area.top + area.bottom - size.height) / 2};
    GLib::DrawText(CineFonts.small, ToFloat(at), 0xFF000000, label, {.flags = kTextCentred, .z = kOverlayDepth});
}

void cine_DrawFrame(const gfx::Rect& area, Argb color) {
    GLib::SetLineMaterial(nullptr);
    GLib::SetDrawColor(color);
    GLib::SetDrawDepth(0.9f);
    GLib::MoveTo(area.left, area.top);
    for (const GPoint corner : {GPoint{area.right - 1, area.top},
                                {area.right - 1, area.bottom - 1},
                                {area.left, area.bottom - 1},
                                {area.left, area.top}})
        GLib::LineTo(corner.x, corner.y);
}

void cine_Write(GPoint at, std::string_view text) {
    GLib::DrawText(CineFonts.plain, ToFloat({at.x + 1, at.y + 1}), 0xFF000000, text, {.z = kOverlayDepth});
    GLib::DrawText(CineFonts.plain, ToFloat(at), kNeutralTint, text, {.z = kOverlayDepth});
}
