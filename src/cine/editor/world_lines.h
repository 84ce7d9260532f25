// cine/editor/world_lines.h
//
// Lines in the editor's view of the world.
#pragma once

#include "core/types.h"

// As SceneCamera sees it, over everything, within the screen's clip rectangle.
void cine_DrawWorldLine(FixVec3 from, FixVec3 to, Argb color);
