// stubs/terrain.cpp
//
// Stands in for the terrain's drawing.
#include "terrain/draw.h"
#include "terrain/foliage.h"
#include "terrain/patch_cache.h"
#include "terrain/scorches.h"
#include "terrain/terrain_textures.h"
#include "terrain/tile_cache.h"

// Keeps no tiles, textures or foliage, so these calls may be repeated or reordered freely.
void polytrn_RestartEnvCube() {}
void polytrn_InvalidateAllTiles() {}
// The arguments are ignored: each tile gets null and the identity matrix, so a caller must handle
// null before using the result.
TileLookup polytrn_GetTileTexMatrix(int, int) { return {nullptr, kMat4Identity}; }
void polytrn_ClearScorches() {}

void foliage_LoadTypes() {}
void foliage_Release() {}
void foliage_ResetCellCache() {}

void patchcache_SetDetail(float) {}
void patchcache_InvalidateAll() {}
void patchcache_ReleaseAll() {}

void polytrn_BuildBlendMaps() {}
void polytrn_FreeTextures() {}

void polytrn_CreateTileTextures() {}
void polytrn_FreeTileTargets() {}
