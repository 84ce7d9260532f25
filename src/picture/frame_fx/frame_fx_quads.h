// picture/frame_fx/frame_fx_quads.h
//
// The screen quads of the post effects. Each vertex carries several texture coordinates a small step apart, the taps,
// so that one pass samples its source several times: twice on fixed-function stages, four times with pixel shaders.
// Four vertices are a triangle strip (top left, top right, bottom left, bottom right), six are a fan.
#pragma once

#include <array>

#include "platform/gfx/states.h"

struct FrameFxTap {
    float u, v;
    bool operator==(const FrameFxTap&) const = default;
};

template <int TapCount>
struct FrameFxVertex {
    static constexpr uint32_t kFormat = gfx::kVertexXyzRhw | gfx::kVertexDiffuse | gfx::VertexSets(TapCount);

    float x, y;  // pixels
    float z = 0.5f;
    float rhw = 0.5f;
    gfx::Argb diffuse = 0;
    std::array<FrameFxTap, TapCount> taps;
};

using FrameFxVertexFFP = FrameFxVertex<2>;
using FrameFxVertexPS = FrameFxVertex<4>;
static_assert(sizeof(FrameFxVertexFFP) == 36 && sizeof(FrameFxVertexPS) == 52);

struct FrameFxArea {
    gfx::Rect rect;  // on the screen
    float base = 0;  // added to every texture coordinate: half a texel brings texels onto pixels
};

// From a corner's own coordinate towards its taps: (x, y) times `scale`.
struct FrameFxStep {
    float x = 0, y = 0;
    float scale = 0;
    bool narrow = false;  // takes 3/4 of the horizontal part, for a square source that shows a 4:3 picture
};

// A texture that is repeated over the area, texel for pixel, and moved by (dx, dy) texels.
struct FrameFxTiling {
    int texture_width, texture_height;
    int dx, dy;
};

// Taps a step to either side; with shaders also a step to either side across. Alpha is held at 255.
// With `in_pixels` the corners' coordinates are their places on the screen in place of 0 and 1.
std::array<FrameFxVertexFFP, 4> framefx_TapQuadsFFP(const FrameFxArea& area, const FrameFxStep& step, int alpha,
                                                    gfx::Argb color);
std::array<FrameFxVertexPS, 4> framefx_TapQuadPS11(const FrameFxArea& area, const FrameFxStep& step,
                                                   bool in_pixels = false, float z = 0.5f);

// Taps in a row on one side: at 0.5 and 1.5 steps; with shaders at 0.5, 2.5, 4.5 and 6.5.
std::array<FrameFxVertexFFP, 4> framefx_BlurQuadsFFP(const FrameFxArea& area, const FrameFxStep& step);
std::array<FrameFxVertexPS, 4> framefx_BlurQuadPS11(const FrameFxArea& area, const FrameFxStep& step);

// All taps in one place.
std::array<FrameFxVertexFFP, 4> framefx_OffsetQuadsFFP(const FrameFxArea& area, const FrameFxTiling& tiling,
                                                       gfx::Argb color);
std::array<FrameFxVertexPS, 4> framefx_OffsetQuadPS11(const FrameFxArea& area, const FrameFxTiling& tiling,
                                                      gfx::Argb color);

// Taps in a row towards the centre, at 0.5, 1.5 ... steps. Spread and alpha grow from nothing there to the corners.
std::array<FrameFxVertexFFP, 6> framefx_CrossQuadsFFP(const FrameFxArea& area, const FrameFxStep& step);
std::array<FrameFxVertexPS, 6> framefx_CrossQuadPS11(const FrameFxArea& area, const FrameFxStep& step);
