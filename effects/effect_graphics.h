// effects/effect_graphics.h
//
// What the smaller effects keep on the graphics device while a level is loaded (glib/level_graphics.h).
#pragma once

// The dynamic buffers that weather, trails and the HUD's fans share: 2,048 vertices and 8,192 indices.
void c4fx_CreateBuffers();
void c4fx_ReleaseBuffers();

// Scorch marks.
void scar_CreateBuffers();
void scar_ReleaseBuffers();
void scar_LoadTexture();

// Ripples and wakes on the water. Making the buffers fills them; after a device reset they are filled again.
void ripple_CreateBuffers();
void ripple_BuildGrid();
void ripple_ReleaseBuffers();
void wake_LoadTextures();
void wake_FreeTextures();

void trail_LoadSmoke();
void weather_LoadTextures();
