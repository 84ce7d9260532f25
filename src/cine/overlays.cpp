// cine/overlays.cpp
//
// What a cinematic lays over the picture: its events' pictures and texts, the bars, and a fade of the whole.
#include "cine/player.h"
#include "core/math/math.h"
#include "glib/materials/material.h"

namespace {

constexpr uint32_t kUnculled = kMatNoDepth | kMatNoCull;

Argb WithAlpha(float opacity, Argb color) { return static_cast<Argb>(math_Trunc(opacity * 255)) << 24 | color; }

void DrawEvents(bool last) {
    for (const auto& event : CinePlayer.events) {
        if (event->flags.Has(CineEventFlag::kRenderLast) == last && event->span.Holds(CinePlayer.tick)) event->Draw();
    }
}

void DrawFlat(Argb color, uint32_t states, std::initializer_list<GRectF> areas) {
    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Blended), states);
    GLib::SetDrawColor(color);
    for (const GRectF& area : areas) GLib::DrawRect(kWholeTexture, area);
}

}  // namespace

void cine_DrawOverlays() {
    for (const bool last : {false, true}) DrawEvents(last);

    const auto& [view, picture, top_bar, bottom_bar] = CinePlayer.screen;
    const CineBars& bars = CinePlayer.bars;
    if (bars.fading || bars.shown)
        DrawFlat(WithAlpha(bars.shown ? 1 : bars.opacity, 0), kMatNoDepth, {top_bar, bottom_bar});
    const CineScreenFade& fade = CinePlayer.screen_fade;
    if (fade.on) DrawFlat(WithAlpha(fade.amount, fade.color), kUnculled, {picture});
    CinePlayer.overlays_drawn = true;
}
