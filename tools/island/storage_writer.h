// tools/island/storage_writer.h
//
// Writes a terrain's level-of-detail storage: the heights, and the triangles of its patches.
#pragma once

#include "terrain/patches/lod_storage.h"
#include "tools/byte_writer.h"

// Three indices for each.
using StoredTriangles = std::vector<uint16_t>;

// Its vertices are offsets from the patch's corner; the game gives them their heights.
struct StoredPatch {
    std::vector<MapPoint> vertices;
    std::vector<StoredTriangles> strips;  // from the finest to the coarsest
};

inline std::vector<StoredTriangles> AlikeStrips(const StoredTriangles& triangles, int count = kStripsPerPatch) {
    return std::vector(count, triangles);
}

// Positive when the three run round in the sense in which a patch's triangles face up.
constexpr int TwiceArea(MapPoint a, MapPoint b, MapPoint c) {
    return (b.row - a.row) * (c.column - a.column) - (b.column - a.column) * (c.row - a.row);
}

// Patches of every size have a vertex every so many units of their border, so that they meet without cracks.
inline constexpr int kBorderStep = 2;

// A grid of 32 x 32 cells, stitched to the border.
StoredPatch StitchedPatch(int size);

// Each level is one patch that stands for all of them, or every patch row by row when there are several.
using StoredLevel = std::vector<StoredPatch>;

// The five levels as such grids, which suit any ground that is nearly level.
std::vector<StoredLevel> StitchedLevels();

// The samples run row by row and come in multiples of 32. Without levels the file serves queries only.
Bytes PackLodStorage(std::span<const uint16_t> samples, const std::vector<StoredLevel>& levels);
