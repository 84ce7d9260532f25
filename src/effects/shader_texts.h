// effects/shader_texts.h
//
// The particles' shaders, as texts for gfx::Device::CreateShader.
// c0 to c3 take a vertex to the screen; c5 holds the fog's start, 1 / its length, and 1.
#pragma once

#include <string_view>

// Position, colour and picture; and the two rows of a lookup into the copy of the screen: c16 to c19 give the vertex's
// place in it, and c8, times the vertex's alpha, how far the distortion picture may pull it aside.
inline constexpr std::string_view kParticleDistortionVertexShader = R"(
    vs_1_1

    dcl_position v0
    dcl_color0 v5
    dcl_texcoord0 v7

    m4x4    oPos, v0, c0
    mov     oD0, v5
    mov     oT0.xy, v7.xy
    dp4     r1, v0, c2
    sub     r1, r1, c5.x
    mad     oFog, -r1.x, c5.y, c5.z

    m4x4    r0, v0, c16
    rcp     r1.w, r0.z
    mul     r0.xyz, r0, r1.w
    mul     oT1.xy, c8.xy, v5.w
    mov     oT1.z, r0.x
    mul     oT2.xy, c8.yz, v5.w
    mov     oT2.z, r0.y
)";

// The copy of the screen (stage 2), pulled aside by the normal map of stage 0.
inline constexpr std::string_view kParticleDistortionPixelShader = R"(
    ps.1.1

    tex     t0
    texm3x2pad t1, t0_bx2
    texm3x2tex t2, t0_bx2

    mov     r0.rgb, t2
    +mul    r0.a, v0.a, t0.a
)";
