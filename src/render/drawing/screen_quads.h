// render/drawing/screen_quads.h
//
// Flat colour over the view: flashes, the tint of the water, the HUD's plain rectangles.
#pragma once

#include "core/types.h"
#include "glib/held.h"

// Multiplies what is there by the colour. Pixels; `right` and `bottom` lie just outside.
void render_DrawColorQuad(Argb color, int left, int top, int right, int bottom);

// The red rim that tells of a hit, from "vignette.tga". The video system makes and frees it with a level's resources.
inline GHeld<GMaterial> DamageFlashMaterial;

enum class FlashMode {
    kMultiply = 0,
    kGlare = 1,  // this and the next are blended by the colour's alpha
    kBlend = 2,
    kDamage = 3,            // through DamageFlashMaterial; nothing without it
    kSelectedMaterial = 4,  // the caller's own
};

// Over the whole viewport.
void render_DrawScreenFlash(Argb color, FlashMode mode);

// Blends the water's colour over the viewport. Outside the main view it spares what lies at the very front of the
// depth buffer: the mask round a scope.
void render_DrawUnderwaterVeil(uint8_t alpha, Argb color, bool main_view);
