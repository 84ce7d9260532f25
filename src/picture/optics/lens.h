// picture/optics/lens.h
//
// The shapes that optics lay over the viewport: the ring and the reticle of a scope, its lens under night vision, and
// the frames of binoculars and goggles.
#pragma once

#include <array>

#include "glib/glib.h"
#include "glib/held.h"
#include "glib/points.h"

// Darkens all but a circle in the middle.
void optics_DrawRing(bool with_reticle);

// Four bars, and four dots on the way to each.
void optics_DrawReticle(int radius, GPoint centre);

// The goggles' picture, bulged by the glass and blurred towards its rim; with the weapon's marks or the reticle.
void optics_DrawLens();

void optics_DrawBinocularFrame();

// For the files of this folder

inline constexpr int kCircleSteps = 64;

GPointF optics_OnCircle(GPointF centre, float radius, float step);

// A strip once round, with the selected material. `vertex(step, outer)` gives its corners.
void optics_DrawBand(auto vertex) {
    std::array<GVertex2D, 2 * (kCircleSteps + 1)> strip;
    for (size_t i = 0; i < strip.size(); ++i) strip[i] = vertex(static_cast<int>(i / 2), i % 2 == 1);
    GLib::DrawPrimitive(gfx::Prim::TriangleStrip, strip);
}

// A circle on the screen, which is round also where the pixels are not square.
struct ScreenCircle {
    GPointF centre;
    float radius;
    gfx::Argb color;

    GVertex2D At(int step, float depth) const;
};
void optics_DrawBetween(const ScreenCircle& inner, const ScreenCircle& outer, float depth);

void optics_DrawRect(const gfx::Rect& area, gfx::Argb color);  // with the selected material
void optics_DrawFrame(const GHeld<GMaterial>& picture, const gfx::Rect& area);
