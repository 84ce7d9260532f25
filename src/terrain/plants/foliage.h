// terrain/plants/foliage.h
//
// Grass and bushes. Near the camera they are drawn in full (polytrn_DrawNearFoliage). Further out they stand only
// around soldiers, and only in the depth buffer: whoever lies in the grass is as hard to see from afar as from close
// by. The same plants grow on a spot whenever it is looked at.
#pragma once

#include "core/types.h"

// The map's foliage types with their shaders, materials and buffers. A type whose model is missing does not grow.
void foliage_LoadTypes();
void foliage_Release();

// After a device reset.
void foliage_ResetCellCache();

// Call before an object is drawn, for each type 0 to 3. Puts that type's plants within `radius` (16.16) of it into the
// depth buffer, where their texture's alpha is above the reference. Nothing for an object less than 38 units ahead.
void foliage_DrawType(int type, FixVec3 position, int32_t radius, int alpha_reference);

struct FoliageStats {
    uint32_t vertex_bytes = 0, index_bytes = 0;  // of all buffers
    int cells_built = 0;                         // near the camera, since the program started
};
FoliageStats foliage_GetBufferStats();
