// render/drawing/shader_texts.h
//
// The pixel shaders of the world lights and the optics, as texts for gfx::Device::CreateShader.
#pragma once

#include <string_view>

// A light on the ground: normal map (t0) against the light's direction (t1), two fall-offs, and its colour in c0.
inline constexpr std::string_view kTerrainLightPixelShader = R"(
    ps.1.1
    tex     t0
    tex     t1
    tex     t2
    tex     t3
    mov     r0, t0
    dp3_sat r0, r0_bx2, t1_bx2
    mul     r0, r0, t2
    mul     r0, r0, t3
    mul     r0, r0, c0
)";

// Night vision: brightness becomes green.
inline constexpr std::string_view kOpticGreenPixelShader = R"(
    ps.1.1

    def     c0, 0.50, 1.00, 0.50, 0.0
    def     c1, 0.20, 0.90, 0.20, 0.0
    def     c2, 0.00, 0.20, 0.00, 0.0

    tex     t0

    dp3     r0, t0, c0
    mul     r0, r0, c1
    add     r0, r0, c2
)";

// The mean of four taps.
inline constexpr std::string_view kOpticAveragePixelShader = R"(
    ps.1.1

    def     c0, 0.50, 0.50, 0.50, 0.0
    def     c1, 0.333, 0.333, 0.333, 0.0
    def     c2, 0.25, 0.25, 0.25, 0.0

    tex     t0
    tex     t1
    tex     t2
    tex     t3

    mov     r0, t0
    lrp     r0, c0, t1, r0
    lrp     r0, c1, t2, r0
    lrp     r0, c2, t3, r0
)";
