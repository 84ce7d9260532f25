// stubs/render.cpp
//
// Stands in for the parts of the scene renderer that are not built yet.
#include "render/drawlist.h"
#include "render/lights.h"
#include "render/shadow.h"

void light_ClearAll() {}
void shadow_SetQuality(int) {}
void drawlist_FlushSceneGlow() {}
