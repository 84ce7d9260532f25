// stubs/terrain.cpp
//
// Stands in for the terrain's drawing.
#include "terrain/draw.h"
#include "terrain/scorches.h"
#include "terrain/sky.h"
#include "terrain/tile_cache.h"
#include "terrain/water.h"

void polytrn_RestartEnvCube() {}
void polytrn_InvalidateAllTiles() {}
void polytrn_ClearScorches() {}
void sky_DrawSunMoon(bool) {}
void sky_DrawSunHalo(bool, bool) {}
void water_Draw(WaterPass) {}
