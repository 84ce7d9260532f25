// stubs/render.cpp
//
// Stands in for the parts of the scene renderer that are not built yet.
#include "render/drawlist.h"
#include "render/lights.h"
#include "render/optics.h"
#include "render/shadow.h"
#include "render/thumbnail.h"

void light_ClearAll() {}
void shadow_SetQuality(int) {}
void drawlist_FlushSceneGlow() {}

void drawlist_Reserve() {}
void drawlist_Free() {}

void light_InitTextures() {}
void light_ReleaseAll() {}

void optics_CreateTargets() {}
void optics_FreeTargets() {}
void optics_CreateShaders() {}
void optics_FreeShaders() {}

void shadow_CreateTargets() {}
void shadow_FreeTargets() {}
void shadow_CreateBuffers() {}
void shadow_BuildGridIndices() {}
void shadow_ReleaseBuffers() {}
void shadow_CreateTextures() {}

void thumb_Init() {}
void thumb_Free() {}
