// terrain/patches/quad_tree.h
//
// Boxes round the height map's squares, halved again and again down to 16 samples. The choice of patches walks it.
#pragma once

#include "terrain/ground/terrain_state.h"

inline constexpr int kPatchSize = 64;  // the finest patches; smaller nodes only serve the plants near the eye
inline constexpr int kLeafSize = 16;
inline constexpr int kQuadTreeDepth = 6;  // of the leaves

struct TerrainNode {
    int depth;  // 0 is the whole map
    MapPoint corner;
    int size;

    // In the sector's frame: x along the map's rows, y up, z along its columns.
    Vec3 low, high, centre;
    float radius;

    // In the order of the quadrants, so that the root's are the images 1 to 4. A leaf has none.
    std::span<const TerrainNode> children;

    bool IsPatchLevel() const { return size <= kPatchSize; }
    bool IsLeaf() const { return children.empty(); }
};

// From the height pyramid, which must be there.
void polytrn_BuildQuadTree();
void polytrn_FreeQuadTree();

// Null while there is no tree.
const TerrainNode* polytrn_QuadTreeRoot();
