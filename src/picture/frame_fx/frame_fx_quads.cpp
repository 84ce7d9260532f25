// picture/frame_fx/frame_fx_quads.cpp
#include "picture/frame_fx/frame_fx_quads.h"

#include <algorithm>

namespace {

// Works out the vertices of the quads, without touching the device. Each corner gets its screen
// position from the area and, for every tap, a texture coordinate made of the base, the window's
// edge and the tap's offset. In a strip the offsets are the same at all corners, so the whole
// picture is shifted evenly; in the fan they shrink to nothing at the centre. The same templates
// serve two taps for fixed function and four for pixel shaders.
template <size_t N>
using Offsets = std::array<FrameFxTap, N>;

struct Corner {
    bool right, bottom;
};

// In the zigzag order of a triangle strip: top left, top right, bottom left, bottom right.
constexpr Corner kStripCorners[] = {{false, false}, {true, false}, {false, true}, {true, true}};
// Round the rim in order, with the first corner repeated to close the fan's last triangle.
constexpr Corner kFanCorners[] = {{false, false}, {true, false}, {true, true}, {false, true}, {false, false}};

// The part of the texture that is spread over the area.
struct Window {
    float left = 0, top = 0, right = 1, bottom = 1;
};

FrameFxTap Steps(const FrameFxStep& step, float count) {
    // A square texture spread over a 4:3 screen stretches sideways steps by 4/3; three quarters of
    // the step makes them as long as the upright ones.
    const float across = step.narrow ? 0.75f : 1.0f;
    return {count * (across * step.scale * step.x), count * (step.scale * step.y)};
}

// At 0.5 steps, then every `spacing` steps.
template <size_t N>
Offsets<N> RowOfTaps(const FrameFxStep& step, float spacing) {
    Offsets<N> offsets;
    // Spacing 2 with four taps gives 0.5, 2.5, 4.5 and 6.5 steps; spacing 1 with two gives 0.5 and
    // 1.5.
    for (size_t i = 0; i < N; ++i) offsets[i] = Steps(step, 0.5f + spacing * i);
    return offsets;
}

template <size_t N>
FrameFxVertex<N> CornerVertex(const FrameFxArea& area, Corner corner, const Offsets<N>& offsets, gfx::Argb diffuse,
                              const Window& window = {}) {
    FrameFxVertex<N> vertex{.x = static_cast<float>(corner.right ? area.rect.right : area.rect.left),
                            .y = static_cast<float>(corner.bottom ? area.rect.bottom : area.rect.top),
                            .diffuse = diffuse};
    const float u = area.base + (corner.right ? window.right : window.left);
    const float v = area.base + (corner.bottom ? window.bottom : window.top);
    for (size_t i = 0; i < N; ++i) vertex.taps[i] = {u + offsets[i].u, v + offsets[i].v};
    return vertex;
}

template <size_t N>
std::array<FrameFxVertex<N>, 4> Strip(const FrameFxArea& area, const Offsets<N>& offsets, gfx::Argb diffuse = 0,
                                      const Window& window = {}) {
    std::array<FrameFxVertex<N>, 4> strip;
    for (size_t i = 0; i < strip.size(); ++i) strip[i] = CornerVertex(area, kStripCorners[i], offsets, diffuse, window);
    return strip;
}

template <size_t N>
std::array<FrameFxVertex<N>, 4> TiledStrip(const FrameFxArea& area, const FrameFxTiling& tiling, gfx::Argb color) {
    const float width = static_cast<float>(tiling.texture_width);
    const float height = static_cast<float>(tiling.texture_height);
    Offsets<N> offsets;
    // Every tap gets the same offset, so the pattern moves without being blurred.
    offsets.fill({tiling.dx / width, tiling.dy / height});
    const gfx::Rect& rect = area.rect;
    // One repeat per tile: an area of 1024 by 768 with tiles of 256 by 64 runs to 4 across and 12
    // down, which needs a texture that wraps.
    return Strip(area, offsets, color, {0, 0, (rect.right - rect.left) / width, (rect.bottom - rect.top) / height});
}

template <size_t N>
std::array<FrameFxVertex<N>, 6> CrossFan(const FrameFxArea& area, const FrameFxStep& step) {
    std::array<FrameFxVertex<N>, 6> fan;
    fan[0] = {.x = (area.rect.left + area.rect.right) * 0.5f, .y = (area.rect.top + area.rect.bottom) * 0.5f};
    // All taps meet in the middle of the picture, so it stays sharp there and the blur widens
    // towards the corners.
    fan[0].taps.fill({0.5f, 0.5f});
    for (size_t i = 1; i < fan.size(); ++i) {
        const Corner corner = kFanCorners[i - 1];
        // At the right and bottom corners the sign is turned, so that with a positive step the
        // taps lead into the picture from every corner.
        const FrameFxStep inwards{corner.right ? -step.x : step.x, corner.bottom ? -step.y : step.y, step.scale,
                                  step.narrow};
        // Opaque black as the diffuse: the alpha gives the blur its full share at the corners.
        fan[i] = CornerVertex(area, corner, RowOfTaps<N>(inwards, 1), 0xFF000000);
    }
    return fan;
}

}  // namespace

std::array<FrameFxVertexFFP, 4> framefx_TapQuadsFFP(const FrameFxArea& area, const FrameFxStep& step, int alpha,
                                                    gfx::Argb color) {
    // Clamped before the shift, so 300 becomes 255 and does not spill over. The colour's own top
    // byte is dropped, and opacity comes from `alpha` alone.
    const gfx::Argb diffuse = static_cast<gfx::Argb>(std::clamp(alpha, 0, 255)) << 24 | (color & 0xFFFFFF);
    return Strip<2>(area, {Steps(step, 1), Steps(step, -1)}, diffuse);
}

std::array<FrameFxVertexPS, 4> framefx_TapQuadPS11(const FrameFxArea& area, const FrameFxStep& step, bool in_pixels,
                                                   float z) {
    // The step given a quarter turn: (0, 1) becomes (1, 0). With both directions and their
    // opposites the four taps form a cross round the pixel.
    const FrameFxStep across{step.y, -step.x, step.scale, step.narrow};
    const auto [left, top, right, bottom] = area.rect;
    // For textures addressed in pixels the window is the rectangle itself instead of 0 to 1; the
    // area's base and the step's scale must then be in pixels too.
    const Window window = in_pixels ? Window(left, top, right, bottom) : Window();
    auto strip = Strip<4>(area, {Steps(step, 1), Steps(across, 1), Steps(step, -1), Steps(across, -1)}, 0, window);
    for (FrameFxVertexPS& vertex : strip) vertex.z = z;
    return strip;
}

std::array<FrameFxVertexFFP, 4> framefx_BlurQuadsFFP(const FrameFxArea& area, const FrameFxStep& step) {
    // The taps lie to one side of the pixel only; a centred blur needs a second quad at 180
    // degrees.
    return Strip(area, RowOfTaps<2>(step, 1));
}

std::array<FrameFxVertexPS, 4> framefx_BlurQuadPS11(const FrameFxArea& area, const FrameFxStep& step) {
    // The wider spacing lets four taps reach 6.5 steps out, against 1.5 in the fixed form.
    return Strip(area, RowOfTaps<4>(step, 2));
}

std::array<FrameFxVertexFFP, 4> framefx_OffsetQuadsFFP(const FrameFxArea& area, const FrameFxTiling& tiling,
                                                       gfx::Argb color) {
    return TiledStrip<2>(area, tiling, color);
}

std::array<FrameFxVertexPS, 4> framefx_OffsetQuadPS11(const FrameFxArea& area, const FrameFxTiling& tiling,
                                                      gfx::Argb color) {
    return TiledStrip<4>(area, tiling, color);
}

std::array<FrameFxVertexFFP, 6> framefx_CrossQuadsFFP(const FrameFxArea& area, const FrameFxStep& step) {
    return CrossFan<2>(area, step);
}

std::array<FrameFxVertexPS, 6> framefx_CrossQuadPS11(const FrameFxArea& area, const FrameFxStep& step) {
    // Four taps at 0.5 to 3.5 steps from each corner, where the fixed form stops at 1.5.
    return CrossFan<4>(area, step);
}
