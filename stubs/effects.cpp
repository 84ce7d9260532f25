// stubs/effects.cpp
//
// Stands in for effects/ until it is built.
#include "effects/debris.h"
#include "effects/effect_graphics.h"
#include "effects/particle_system.h"
#include "effects/trails.h"

// Answers name look-ups with 0 and otherwise does nothing. No state is kept, so the create, load
// and release calls may come in any order.
uint8_t debris_KindByName(std::string_view) { return 0; }

// Unknown names give 0 too, so the result cannot tell whether an effect exists.
int32_t ptl_FindEffect(std::string_view) { return 0; }
void ptl_DestroyManager() {}
void ptl_DrawDistortion(const Mat4&) {}
void trail_DrawAll() {}

void scar_CreateBuffers() {}
void scar_ReleaseBuffers() {}
void scar_LoadTexture() {}
void ripple_CreateBuffers() {}
void ripple_BuildGrid() {}
void ripple_ReleaseBuffers() {}
void wake_LoadTextures() {}
void wake_FreeTextures() {}
void trail_LoadSmoke() {}
void weather_LoadTextures() {}

void ptl_InitGfx() {}
void ptl_ReleaseGfx() {}
void ptl_LoadResources() {}
void ptl_FreeResources() {}
void ripple_DrawAll() {}
