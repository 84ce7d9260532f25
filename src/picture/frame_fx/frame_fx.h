// picture/frame_fx/frame_fx.h
//
// FrameFX: effects on the finished picture of the world, before the HUD is drawn over it.
// The frame is copied into a texture (framefx_CopyBackBuffer), reduced into two small targets and drawn back over the
// screen through quads that sample it several times. Most effects have a form for pixel shaders (PS) and one for
// fixed-function stages (FFP); the frame routine picks by framefx_HasPixelShaders.
//
// Device failures are counted over the whole run. The seventeenth of one kind switches FrameFX off for good, or the
// bloom alone when it is the bloom's buffer that fails.
#pragma once

#include <cstdint>

// Once, at start-up

// Forgets all failures.
void framefx_ResetState();

// For each level, in this order; released in the opposite one

// The setting `fbeffects_level`, 0 to 3, which holds until the next game starts, as does whether pixel shaders may be
// used. The blurs need 1, the distortion 2, the bloom 3; the two sight views run at every level.
void framefx_SetLevel(int level);

void framefx_PrepareLevel();  // the targets, and at level 3 the alt buffer
void framefx_CreateQuadVB();
void framefx_CreateMaterials();  // with their pixel shaders and the scan-line texture

void framefx_ReleaseShaders();
void framefx_ReleaseQuadVB();
void framefx_FreeTargets();

// The alt buffer, into which the bloom's glow sources are drawn, does not survive a device reset.
void framefx_ReleaseAltSurface();
void framefx_CreateAltBuffer();

// What the frame routine asks

int framefx_Level();
inline bool framefx_LevelAbove1() { return framefx_Level() > 1; }
inline bool framefx_LevelAbove2() { return framefx_Level() > 2; }
bool framefx_HasPixelShaders();
bool framefx_IsDisabled();
bool framefx_HasBloom();

// Taking the picture

enum class FrameCopy { kDone = 0, kNoBackBuffer = -1, kNoSurface = -2, kBlitFailed = -3 };

// Copies the back buffer into the alt texture; with `reduce`, also from there into the first small target.
FrameCopy framefx_CopyBackBuffer(bool reduce);

// The same from the alt buffer, reduced when there are pixel shaders.
FrameCopy framefx_ResolveAltBuffer();

// The effects

// Adds a blurred picture of everything that glows. Pixel shaders, level 3.
void framefx_Bloom();

// After a copy with reduction:
void framefx_DistortParticles();           // heat haze under particles and trails; pixel shaders
void framefx_TimedBlurPS(float strength);  // tunnel blur, growing towards the edges; 0 to about 13
void framefx_Type1FFP(float strength);     // fade blur: fades in up to 0.5, then widens up to 2.5
void framefx_Type1PS(float strength);

// After a copy without reduction: the green sight view, with scan lines.
void framefx_GreenTintFFP();
void framefx_GreenTintPS();

// Scan-line noise alone. Needs no copy.
void framefx_OpticTintFFP();
void framefx_OpticTintPS();

// The highest power of two below n; 0 when there is none.
uint32_t math_FloorPow2(uint32_t n);
