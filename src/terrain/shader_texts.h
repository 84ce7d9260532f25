// terrain/shader_texts.h
//
// The shaders of the ground, the sky, the water and the plants, as texts for gfx::Device::CreateShader.
// In those of the ground t0 is the patch's tile, whose alpha carries light and shadow; c1 is the sun's colour and
// c0 the ambient one; t1 is the detail texture, t2 the blend map and t3 the second detail, or the waves under water.
#pragma once

#include <string_view>

// The tile, lit, times the detail.
inline constexpr std::string_view kTerrainPixelShaderA = R"(
    ps.1.1

    tex     t0
    tex     t1
    tex     t2

    mad_d2  r0.rgb, t0.a, c1, c0
    mul_x2  r0.rgb, r0, t0
    mul_x4  r0.rgb, r0, t1
    +mov    r0.a, t0.a
)";

// Three details in the red, green and blue of one texture, weighted by the blend map.
inline constexpr std::string_view kTerrainPixelShaderB = R"(
    ps.1.1

    tex     t0
    tex     t1
    tex     t2

    mad_d2  r0.rgb, t0.a, c1, c0
    mul_x2  r0.rgb, r0, t0
    dp3     r1.rgb, t1, t2
    mul_x4  r0.rgb, r0, r1
    +mov    r0.a, t0.a
)";

// B with the second detail, weighted in the same way.
inline constexpr std::string_view kTerrainPixelShaderC = R"(
    ps.1.1

    tex     t0
    tex     t1
    tex     t2
    tex     t3

    mad_d2  r0.rgb, t0.a, c1, c0
    mul_x2  r0.rgb, r0, t0
    dp3     r1.rgb, t1, t2
    mul_x2  r0.rgb, r0, r1
    dp3     r1.rgb, t3, t2
    mul_x4  r0.rgb, r0, r1
    +mov    r0.a, t0.a
)";

// Three detail textures (stages 1, 4 and 5), weighted by the blend map.
inline constexpr std::string_view kTerrainPixelShaderD = R"(
    ps.1.4

    texld   r0, t0
    texld   r1, t1
    texld   r2, t2
    texld   r4, t1
    texld   r5, t1

    mul     r1.rgb, r1, r2.r
    mad     r1.rgb, r4, r2.g, r1
    mad     r1.rgb, r5, r2.b, r1
    mad_d2  r2.rgb, r0.a, c1, c0
    mul_x2  r2.rgb, r2, r0
    mul_x4  r0.rgb, r2, r1
)";

// D with the second detail.
inline constexpr std::string_view kTerrainPixelShaderE = R"(
    ps.1.4

    texld   r0, t0
    texld   r1, t1
    texld   r2, t2
    texld   r3, t3
    texld   r4, t1
    texld   r5, t1

    mul     r1.rgb, r1, r2.r
    mad     r1.rgb, r4, r2.g, r1
    mad     r1.rgb, r5, r2.b, r1
    dp3     r3.rgb, r3, r2
    mad_d2  r2.rgb, r0.a, c1, c0
    mul_x2  r2.rgb, r2, r0
    mul_x2  r2.rgb, r2, r3
    mul_x4  r0.rgb, r2, r1
)";

// A, seen under water: the waves move over the sunlight.
inline constexpr std::string_view kTerrainPixelShaderF = R"(
    ps.1.1

    tex     t0
    tex     t1
    tex     t2
    tex     t3

    mul_x4  r1.rgb, t3, t3
    mul     r1.rgb, r1, t0.a
    mad_d2  r0.rgb, r1, c1, c0
    mul_x2  r0.rgb, r0, t1
    mul_x4  r0.rgb, r0, t0
    +mov    r0.a, t0.a
)";

// B, seen under water.
inline constexpr std::string_view kTerrainPixelShaderG = R"(
    ps.1.1

    tex     t0
    tex     t1
    tex     t2
    tex     t3

    mul_x4  r1.rgb, t3, t3
    mul     r1.rgb, r1, t0.a
    mad_d2  r0.rgb, r1, c1, c0
    dp3     r1.rgb, t1, t2
    mul_x2  r0.rgb, r0, r1
    mul_x4  r0.rgb, r0, t0
    +mov    r0.a, t0.a
)";

// Black, with the z of a normal map's texel as alpha: the shading pass of the tile painter.
inline constexpr std::string_view kTerrainPixelShaderH = R"(
    ps.1.1

    def     c5, 0.0, 0.0, 1.0, 0.0
    def     c6, 0.0, 0.0, 0.0, 0.0

    tex     t0

    dp3     r0, t0, c5
    mov     r0.rgb, c6
)";

// The dome: its gradient, and the glow round the sun.
inline constexpr std::string_view kSkyVertexShader1 = R"(
    vs_1_1

    dcl_position v0
    dcl_normal v3
    dcl_texcoord0 v7
    dcl_texcoord1 v8

    m4x4    r4, v0, c0
    mov     oPos, r4
    m3x3    r0, v3, c4
    dp3     r1, r0, c13
    mad     r1, r1, c10.y, c10.y
    mul     r1, r1, c12
    add     r3, r1, c11
    dp3     r4.w, r4.xyz, r4.xyz
    rsq     r4.w, r4.w
    mul     r4.xyz, r4.xyz, r4.w
    dp3     r5, r4, c14
    max     r5, r5, c10.x
    mul     r5, r5, r5
    mul     r5, r5, r5
    mul     r5, r5, r5
    sub     r6, c15, r3
    mad     oD0, r6, r5, r3
    mov     oT0.xy, v7.xy
    mov     oT1.xy, v8.xy
    m4x3    r0, v0, c4
    sub     r0.xyz, r0, c8
    dp3     r0.w, r0, r0
    rsq     r1.w, r0.w
    mul     r1.w, r1.w, c9.x
    rcp     r1.w, r1.w
    add     oFog, -r1.w, c9.z
)";

// The clouds: the dome's colour in oD1, their own in oD0, and two scrolling layers.
inline constexpr std::string_view kSkyVertexShader2 = R"(
    vs_1_1

    dcl_position v0
    dcl_normal v3
    dcl_texcoord0 v7
    dcl_texcoord1 v8

    m4x4    r4, v0, c0
    mov     oPos, r4
    m3x3    r0, v3, c4
    dp3     r1, r0, c13
    mad     r1, r1, c10.y, c10.y
    mul     r1, r1, c12
    add     r8, r1, c11
    dp3     r4.w, r4.xyz, r4.xyz
    rsq     r4.w, r4.w
    mul     r4.xyz, r4.xyz, r4.w
    dp3     r5, r4, c14
    max     r5, r5, c10.x
    mul     r5, r5, r5
    mul     r5, r5, r5
    mul     r6, r5, r5
    sub     r7, c26, r8
    mad     r3, r7, r5, r8
    mov     oD1, r3
    mov     r7, c26
    sub     r7, r7, c24
    mad     r3, r7, r5, c24
    sub     r7, c27, r3
    mad     oD0, r7, r6, r3
    mul     r2, v7, c[16]
    mad     r2, v7, c[17], r2
    add     oT0.xy, r2, c[18]
    mul     r2, v8, c[20]
    mad     r2, v8, c[21], r2
    add     oT1.xy, r2, c[22]
    m4x3    r0, v0, c4
    sub     r0.xyz, r0, c8
    dp3     r0.w, r0, r0
    rsq     r1.w, r0.w
    mul     r1.w, r1.w, c9.x
    rcp     r1.w, r1.w
    add     oFog, -r1.w, c9.z
)";

// The reflection (stage 2), looked up through the bump map (stage 0), times the water's texture (stage 3).
inline constexpr std::string_view kWaterPixelShader1 = R"(
    ps.1.1

    tex     t0
    texm3x2pad t1, t0_bx2
    texm3x2tex t2, t0_bx2
    tex     t3

    mov     r0, t2
    mul_x2  r0.rgb, r0, v0
    mul_x4  r0.rgb, r0, t3
    +mul_x2 r0.a, t3.a, v0.a
    add     r0.rgb, r0, v1
)";

// Shader 1, darkened by the square of its own brightness.
inline constexpr std::string_view kWaterPixelShader2 = R"(
    ps.1.1

    def     c0, 0.25, 0.60, 0.15, 0.0
    def     c1, -0.15, -0.15, -0.15, 0.0

    tex     t0
    texm3x2pad t1, t0_bx2
    texm3x2tex t2, t0_bx2
    tex     t3

    mov     r0, t2
    mul_x2  r0.rgb, r0, v0
    mul_x4  r0.rgb, r0, t3
    +mul_x2 r0.a, t3.a, v0.a
    add     r0.rgb, r0, v1

    dp3     r1.rgb, r0, c0
    mad_sat r1.rgb, r1, r1, c1
    mul     r0.rgb, r0, r1
)";

// Plants near the eye: they sway on a sine wave, by as much as the vertex's red says.
inline constexpr std::string_view kFoliageNearVertexShader = R"(
    vs_1_1

    dcl_position v0
    dcl_color0 v5
    dcl_texcoord0 v7

    mad     r0.w, v0.x, c24.y, c24.x
    mad     r2.w, r0.w, c27.x, c27.w
    expp    r3.y, r2.w
    mov     r9.w, r3.y
    mad     r11.w, r9.w, c27.y, c27.z
    mul     r6.w, r11.w, r11.w
    mad     r8.w, r6.w, c28.x, c28.w
    mad     r10.w, r6.w, r8.w, c28.y
    mad     r0.w, r6.w, r10.w, c28.z
    mad     r2.w, r6.w, r0.w, c26.x
    mad     r4.w, r6.w, r2.w, c26.w
    add     r4.w, r4.w, c24.z
    mul     r11.w, r4.w, v5.x
    mad     r1.z, r11.w, c25.x, v0.z
    mov     r1.xyw, v0
    m4x4    oPos, r1, c0
    m4x3    r10, v0, c12
    mov     r10.w, c4.z
    mov     oD0, c6
    mov     oT0.xy, v7.xy
    dp4     oT1.x, r10, c7
    dp4     oT1.y, r10, c8
    dp4     r1, r1, c2
    add     r1, r1, -c5.x
    mad     oFog, -r1.x, c5.y, c5.z
)";

// The plant's texture (stage 0), coloured and lit by the terrain's tile (stage 1).
inline constexpr std::string_view kFoliagePixelShader = R"(
    ps.1.1

    def     c4, 0.5, 0.5, 0.5, 0.5

    tex     t0
    tex     t1

    mad     r0.rgb, t1.a, c1, c0
    mul     r0.rgb, t1, r0
    mul_x2  r0.rgb, r0, v0
    mul_x4  r0.rgb, t0, r0
    +mul    r0.a, t0.a, v0.a
)";

// Ground cover: the vertex's red picks its instance's four constants, which bend it over the terrain.
inline constexpr std::string_view kFoliageCoverVertexShader = R"(
    vs_1_1

    dcl_position v0
    dcl_color0 v5
    dcl_texcoord0 v7

    mul     r9, v5, c4.xxxx
    mov     r0.xz, v0.xxzz
    sub     r0.yw, c4.z, v0.xxzz
    mul     r0, r0.yxyx, r0.wwzz
    mov     a0.x, r9.x
    dp4     r10.x, r0, c[a0.x + 12]
    dp4     r10.y, r0, c[a0.x + 13]
    dp4     r10.z, r0, c[a0.x + 14]
    mov     r10.w, c4.z
    mad     r1, v0, c4.y, -c4.z
    mul     r0, r1.zzxx, r1.zzxx
    sub     r0, c4.z, r0
    mul     r0.yw, r0, r1.xxzz
    dp4     r0.x, r0, c[a0.x + 15]
    add     r10.y, r10.y, r0.x
    mad     r10, v0.y, c9, r10
    m4x4    oPos, r10, c0
    mov     oD0, c6
    mov     oT0.xy, v7.xy
    dp4     oT1.x, r10, c7
    dp4     oT1.y, r10, c8
    dp4     r1, r10, c2
    add     r1, r1, -c5.x
    mad     oFog, -r1.x, c5.y, c5.z
)";
