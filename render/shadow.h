// render/shadow.h
//
// The shadows that soldiers and vehicles throw on the ground.
#pragma once

// Takes the setting `shadow_quality` and the direction of the light, and forgets all casters.
void shadow_SetQuality(int level);

// Before the scene: draws the casters into their targets, or with `draw` false only keeps the books.
void shadow_RenderAll(bool draw);

// Right after the terrain: lays the shadows on the ground.
void shadow_DrawReceivers();
