// stubs/terrain.cpp
//
// Stands in for the terrain's drawing.
#include "terrain/draw.h"
#include "terrain/tile_cache.h"

void polytrn_RestartEnvCube() {}
void polytrn_InvalidateAllTiles() {}
void polytrn_ClearScorches() {}
