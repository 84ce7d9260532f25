// render/view.h
//
// The camera of the view that is being drawn.
#pragma once

#include "core/types.h"

struct TerrainCamera {
    FixVec3 position;
    FixMatrix view;  // from the world to x ahead, y to the left, z up
};

inline TerrainCamera SceneCamera;
