// tools/island/storage_writer.h
//
// Writes a terrain's level-of-detail storage: the heights, and the triangles of its patches.
#pragma once

#include "terrain/lod_storage.h"
#include "tools/byte_writer.h"

// Its vertices are offsets from the patch's corner; the game gives them their heights.
struct StoredPatch {
    std::vector<MapPoint> vertices;
    std::vector<uint16_t> triangles;  // every strip is these
    int strips = kStripsPerPatch;
};

// A grid of 32 x 32 cells, stitched to a border with a vertex every 2 units. All sizes share that border, so patches
// of different levels meet without cracks.
StoredPatch StitchedPatch(int size);

// Each level is one patch that stands for all of them, or every patch row by row when there are several.
using StoredLevel = std::vector<StoredPatch>;

// The five levels that the game draws.
std::vector<StoredLevel> StitchedLevels();

// The samples run row by row and come in multiples of 32. Without levels the file serves queries only.
Bytes PackLodStorage(std::span<const uint16_t> samples, const std::vector<StoredLevel>& levels);
