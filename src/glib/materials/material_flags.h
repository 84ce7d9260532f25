// glib/materials/material_flags.h
//
// The flag word of a material: one blend mode, one alpha mode, one colour mode and any of the states, joined by |.
// Menu pages and weapon definitions store these numbers. "Diffuse" is the vertices' colour, "factor" the colour
// of GLib::SetMaterialParam. Where colours are multiplied the product is doubled, so 0x7F7F7F is neutral.
#pragma once

#include <cstdint>

// How the result (s) meets the target (d); a is the result's alpha.
inline constexpr uint32_t kMatBlendMask = 0xF;
inline constexpr uint32_t kMatBlendNone = 0x0;           // s
inline constexpr uint32_t kMatBlendAlpha = 0x1;          // s a + d (1 - a)
inline constexpr uint32_t kMatBlendAdd = 0x2;            // s + d
inline constexpr uint32_t kMatBlendShade = 0x3;          // d (1 - a)
inline constexpr uint32_t kMatBlendGlow = 0x4;           // s d + d
inline constexpr uint32_t kMatBlendAlphaLight = 0x5;     // s a
inline constexpr uint32_t kMatBlendMultiply = 0x6;       // s d
inline constexpr uint32_t kMatBlendKeep = 0x7;           // d
inline constexpr uint32_t kMatBlendMultiply2x = 0x8;     // 2 s d
inline constexpr uint32_t kMatBlendSquare = 0x9;         // s s
inline constexpr uint32_t kMatBlendSquareAdd = 0xA;      // s s + d
inline constexpr uint32_t kMatBlendAddScaled = 0xB;      // s + d a
inline constexpr uint32_t kMatBlendPremultiplied = 0xC;  // s + d (1 - a)
inline constexpr uint32_t kMatBlendAlphaMultiply = 0xD;  // s a + d s

inline constexpr uint32_t kMatAlphaMask = 0xF0;
inline constexpr uint32_t kMatAlphaNone = 0x00;  // not needed; the factor's is taken
inline constexpr uint32_t kMatAlphaFactor = 0x10;
inline constexpr uint32_t kMatAlphaDiffuse = 0x20;
inline constexpr uint32_t kMatAlphaTexture = 0x30;
inline constexpr uint32_t kMatAlphaTextureFactor = 0x40;
inline constexpr uint32_t kMatAlphaTextureDiffuse = 0x50;
inline constexpr uint32_t kMatAlphaLastTexture = 0x60;  // with two textures the second's alone
inline constexpr uint32_t kMatAlphaAddTexture = 0xD0;
inline constexpr uint32_t kMatAlphaSubtractTexture = 0xE0;
inline constexpr uint32_t kMatAlphaCurrentTexture = 0xF0;

inline constexpr uint32_t kMatColorMask = 0x3F00;
inline constexpr uint32_t kMatColorFactor = 0x100;
inline constexpr uint32_t kMatColorDiffuse = 0x200;
inline constexpr uint32_t kMatColorDiffuseFactor = 0x300;
inline constexpr uint32_t kMatColorTexture = 0x400;
inline constexpr uint32_t kMatColorTextureFactor = 0x500;
inline constexpr uint32_t kMatColorTextureDiffuse = 0x600;
inline constexpr uint32_t kMatColorTextureRamp = 0x700;  // diffuse times the texture's alpha, not doubled
inline constexpr uint32_t kMatColorTextureDotFactor = 0x800;
inline constexpr uint32_t kMatColorTextureDotDiffuse = 0x900;
inline constexpr uint32_t kMatColorDoubleDiffuse = 0xA00;
inline constexpr uint32_t kMatColorAddTexture = 0xD00;
inline constexpr uint32_t kMatColorSubtractTexture = 0xE00;
inline constexpr uint32_t kMatColorCurrentTexture = 0xF00;
inline constexpr uint32_t kMatColorSquared = 0x1000;
inline constexpr uint32_t kMatColorTimesOwnAlpha = 0x2000;

// The three modes together choose the stage setup.
inline constexpr uint32_t kMatSetupMask = kMatBlendMask | kMatAlphaMask | kMatColorMask;

// States. These may also be added when a material is selected.
inline constexpr uint32_t kMatSpecular = 0x10000;
inline constexpr uint32_t kMatFog = 0x20000;
inline constexpr uint32_t kMatAlphaTest = 0x40000;
inline constexpr uint32_t kMatNative2x = 0x80000;  // no effect: every device doubles by itself
inline constexpr uint32_t kMatNoDepthWrite = 0x100000;
inline constexpr uint32_t kMatNoDepthTest = 0x200000;
inline constexpr uint32_t kMatNoDepth = kMatNoDepthWrite | kMatNoDepthTest;
inline constexpr uint32_t kMatNoCull = 0x400000;
inline constexpr uint32_t kMatClampStage0 = 0x1000000;
inline constexpr uint32_t kMatClampStage1 = 0x2000000;
inline constexpr uint32_t kMatUnlit = 0x10000000;  // only when selecting: lighting off, whatever the material says

// Pictures and text: the texture tinted by the vertices' colour, opaque (0x600) or see-through (0x651).
inline constexpr uint32_t kMatTinted = kMatColorTextureDiffuse;
inline constexpr uint32_t kMatTintedBlended = kMatColorTextureDiffuse | kMatAlphaTextureDiffuse | kMatBlendAlpha;

// The second key of a material with two textures: how the second one joins in. Keys without a name multiply too.
inline constexpr int kSecondMultiply = 2;
inline constexpr int kSecondSubtract = 6;
inline constexpr int kSecondOwnAlpha = 7;  // multiplies; the alpha mode is applied again, to the second texture
inline constexpr int kSecondNoAlpha = 8;   // multiplies the colour only
