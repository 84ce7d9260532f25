// stubs/render.cpp
//
// Stands in for the parts of the scene renderer that are not built yet.
#include "render/optics/optics.h"
#include "render/scene/thumbnail.h"
#include "render/scene/visibility.h"
#include "render/shadows/shadow.h"

void shadow_SetQuality(int) {}

bool render_IsPortalLinked(const DCB&, size_t) { return false; }

bool render_IsOpticView() { return false; }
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
