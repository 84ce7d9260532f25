// render/shadows/shadow.h
//
// The shadows that soldiers and vehicles throw on the ground.
#pragma once

// Takes the setting `shadow_quality` and the direction of the light, and forgets all casters.
void shadow_SetQuality(int level);

// Before the scene: draws the casters into their targets, or with `draw` false only keeps the books.
void shadow_RenderAll(bool draw);

// Right after the terrain: lays the shadows on the ground.
void shadow_DrawReceivers();

// A level's graphics. Freeing what was never made is harmless.
void shadow_CreateTargets();
void shadow_FreeTargets();
void shadow_CreateBuffers();
void shadow_BuildGridIndices();  // again after a device reset
void shadow_ReleaseBuffers();
void shadow_CreateTextures();
