// terrain/tile_cache.h
//
// The textures that the ground's patches are drawn with, painted when they come into view.
#pragma once

void polytrn_InvalidateAllTiles();
void polytrn_ClearScorches();
