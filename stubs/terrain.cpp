// stubs/terrain.cpp
//
// Stands in for the terrain's drawing.
#include "terrain/draw.h"
#include "terrain/foliage.h"
#include "terrain/patch_cache.h"
#include "terrain/scorches.h"
#include "terrain/sky.h"
#include "terrain/terrain_textures.h"
#include "terrain/tile_cache.h"
#include "terrain/time_of_day.h"
#include "terrain/water.h"

void polytrn_RestartEnvCube() {}
void polytrn_InvalidateAllTiles() {}
TileLookup polytrn_GetTileTexMatrix(int, int) { return {nullptr, kMat4Identity}; }
void polytrn_ClearScorches() {}
Vec3 env_LightDirection() { return {0, 1, 0}; }
void sky_DrawSunMoon(bool) {}
void sky_DrawSunHalo(bool, bool) {}
void water_Draw(WaterPass) {}

void foliage_LoadTypes() {}
void foliage_Release() {}
void foliage_ResetCellCache() {}

void patchcache_SetDetail(float) {}
void patchcache_InvalidateAll() {}
void patchcache_ReleaseAll() {}

void sky_CreateDomeBuffers() {}
void sky_BuildDome() {}
void sky_ReleaseDomeBuffers() {}
void sky_CreateShaders() {}
void sky_Release() {}
void sky_CreateObjectBuffers() {}
void sky_FillObjectGeometry() {}
void sky_ReleaseObjectBuffers() {}
void sky_CreateObjectMaterial() {}

void polytrn_BuildBlendMaps() {}
void polytrn_FreeTextures() {}

void polytrn_CreateTileTextures() {}
void polytrn_FreeTileTargets() {}

void water_CreateTargets() {}
void water_FreeTarget() {}
void water_CreateBuffer() {}
void water_ReleaseBuffer() {}
void water_CreateShaders() {}
void water_FreeTextures() {}
