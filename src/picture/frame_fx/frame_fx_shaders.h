// picture/frame_fx/frame_fx_shaders.h
//
// The pixel shaders of the full-frame effects, as texts for gfx::Device::CreateShader.
// Stages 0 to 3 are the four taps of the screen quad.
#pragma once

#include <string_view>

// The mean of the taps, with the square of its brightness as alpha.
inline constexpr std::string_view kFrameFxLuminanceShader = R"(
    ps.1.1

    def     c1, 0.20, 0.30, 0.10, 0.0

    tex     t0
    tex     t1
    tex     t2
    tex     t3

    mov     r0.rgb, t0
    mov     r1.rgb, t1
    add_d2  r0.rgb, r0, t2
    add_d2  r1.rgb, r1, t3
    add_d2  r0.rgb, r0, r1
    dp3     r1, r0, c1
    mul     r0.a, r1, r1
)";

// The mean of the taps, with the alpha of c0, which the caller sets.
inline constexpr std::string_view kFrameFxAverageShader = R"(
    ps.1.1

    tex     t0
    tex     t1
    tex     t2
    tex     t3

    mov     r0.rgb, t0
    mov     r1.rgb, t1
    add_d2  r0.rgb, r0, t2
    add_d2  r1.rgb, r1, t3
    add_d2  r0.rgb, r0, r1
    +mov    r0.a, c0.a
)";

// The taps, each weighted by its alpha, less a sixteenth.
inline constexpr std::string_view kFrameFxAlphaSumShader = R"(
    ps.1.1

    def     c0, -0.0625, -0.0625, -0.0625, 0.0
    def     c1, 1.00, 1.00, 1.00, 0.0

    tex     t0
    tex     t1
    tex     t2
    tex     t3

    mul     r0, t0, t0.a
    mad     r0, t1, t1.a, r0
    mad     r0, t2, t2.a, r0
    mad     r0, t3, t3.a, r0
    mad     r0.rgb, r0, c1, c0
    mov     r0.a, v0.a
)";

// A blur that brightens: the weights add up to 1.5.
inline constexpr std::string_view kFrameFxBlurShader = R"(
    ps.1.1

    def     c0, 0.50, 0.50, 0.50, 0.0
    def     c1, 0.46, 0.46, 0.46, 0.0
    def     c2, 0.35, 0.35, 0.35, 0.0
    def     c3, 0.19, 0.19, 0.19, 0.0

    tex     t0
    tex     t1
    tex     t2
    tex     t3

    mul     r0, t0, c0
    mad     r0, t1, c1, r0
    mad     r0, t2, c2, r0
    mad     r0.rgb, t3, c3, r0
    +mov    r0.a, v0.a
)";

// The mean of the taps, with the vertex's alpha.
inline constexpr std::string_view kFrameFxBoxShader = R"(
    ps.1.1

    def     c0, 0.25, 0.25, 0.25, 0.25

    tex     t0
    tex     t1
    tex     t2
    tex     t3

    mul     r0, t0, c0
    mad     r0, t1, c0, r0
    mad     r0, t2, c0, r0
    mad     r0.rgb, t3, c0, r0
    +mov    r0.a, v0.a
)";

// The brightness of the inverted mean, as a green picture.
inline constexpr std::string_view kFrameFxGreenViewShader = R"(
    ps.1.1

    def     c0, 0.30, 0.60, 0.10, 0.0
    def     c1, 0.60, 0.80, 0.60, 0.0
    def     c2, 0.00, 0.05, 0.00, 0.0
    def     c3, 0.50, 0.50, 0.50, 0.0
    def     c4, 0.333, 0.333, 0.333, 0.0
    def     c5, 0.25, 0.25, 0.25, 0.0
    def     c6, 0.00, 1.00, 0.00, 0.0

    tex     t0
    tex     t1
    tex     t2
    tex     t3

    mov     r0, t0
    lrp     r0, c3, t1, r0
    lrp     r0, c4, t2, r0
    lrp     r0, c5, t3, r0
    dp3     r0, 1-r0, c0
    add_sat r1, r0, c6
    mad     r0, r0, r1, c2
)";
