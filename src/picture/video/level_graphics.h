// picture/video/level_graphics.h
//
// Everything that a level keeps on the graphics device, made and freed in one fixed order: first the render targets,
// then the buffers, then textures and shaders. The making steps move the loading gauge on from `base` percent.
// A dedicated server shows nothing of the world, and makes none of it.
#pragma once

void vid_BeginLevel(int base);          // render targets, up to base + 9
void vid_LoadLevelSteps(int base);      // buffers, up to base + 8
void vid_LoadLevelResources(int base);  // textures, shaders and materials, up to base + 15

// Undo the three steps above.
void vid_FreeRenderTargets();
void vid_ReleaseDynamicBuffers();
void vid_FreeLevelResources();

// The pair for GLib::SetResetCallback while a level is loaded.
void vid_OnDeviceLost();
void vid_OnDeviceReset();
