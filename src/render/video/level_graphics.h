// render/video/level_graphics.h
//
// Everything that a level keeps on the graphics device, made and freed in one fixed order: first the render targets,
// then the buffers, then textures and shaders. The making steps move the loading gauge on from `base` percent.
#pragma once

void vid_BeginLevel(int base);      // render targets, up to base + 9
void vid_LoadLevelSteps(int base);  // buffers, up to base + 8

// Textures, shaders and materials, up to base + 15. A dedicated server asks for the terrain's and the models' only.
void vid_LoadLevelResources(int base, bool textures_only);

// Undo the three steps above. With `keep`, only the network status icons go.
void vid_FreeRenderTargets();
void vid_ReleaseDynamicBuffers();
void vid_FreeLevelResources(bool keep);

// The pair for GLib::SetResetCallback while a level is loaded.
void vid_OnDeviceLost();
void vid_OnDeviceReset();
