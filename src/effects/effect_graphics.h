// effects/effect_graphics.h
//
// What the smaller effects keep on the graphics device while a level is loaded (picture/video/level_graphics.h).
#pragma once

// Scorch marks.
void scar_CreateBuffers();
void scar_ReleaseBuffers();
void scar_LoadTexture();

// Ripples and wakes on the water. Making the buffers fills them; after a device reset they are filled again.
void ripple_CreateBuffers();
void ripple_BuildGrid();
void ripple_ReleaseBuffers();
void ripple_DrawAll();  // right after the water
void wake_LoadTextures();
void wake_FreeTextures();

void trail_LoadSmoke();
void weather_LoadTextures();
