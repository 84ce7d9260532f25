// effects/particle_system.h
//
// The particle system as a whole: whether it runs, and its end.
#pragma once

#include <cstdint>
#include <string_view>

struct Mat4;

inline bool ParticlesOff = false;

// The number of the effect of that name, from 1; 0 when there is none.
int32_t ptl_FindEffect(std::string_view name);

// Harmless when there is no manager.
void ptl_DestroyManager();

// Draws the systems that distort the picture behind them, which they find in the slot kSlotDistortion; the matrix
// leads from camera space to its coordinates. Nothing while particles are off, or without an active manager.
void ptl_DrawDistortion(const Mat4& screen_projection);

// A level's graphics. These do nothing while particles are off or there is no manager.
void ptl_InitGfx();  // the buffers
void ptl_ReleaseGfx();
void ptl_LoadResources();  // links the definitions, then makes the shaders and loads the textures
void ptl_FreeResources();  // the textures, then the shaders
