// terrain/patches/quad_tree.cpp
#include "terrain/patches/quad_tree.h"

#include "core/math/math_float.h"
#include "terrain/ground/height_map.h"

namespace {

// Level after level: the children of node n are the four from 4 n + 1 on.
MemArray<TerrainNode> g_nodes;

constexpr int kNodeCount = ((4 << 2 * kQuadTreeDepth) - 1) / 3;

void polytrn_BuildNode(int index, int depth, MapPoint corner) {
    const int size = kMapSize >> depth, side = 1 << depth;
    const HeightBounds bounds = polytrn_PyramidLevel(side)[corner.row / size * side + corner.column / size];
    const auto row = static_cast<float>(corner.row % kSectorSize),
               column = static_cast<float>(corner.column % kSectorSize);
    const Vec3 low = {row, bounds.low * 0.5f, column};
    const Vec3 high = {row + static_cast<float>(size), bounds.high * 0.5f, column + static_cast<float>(size)};
    g_nodes[index] = {depth, corner, size, low, high, (low + high) * 0.5f, vec_Length(high - low) / 2};
    if (size == kLeafSize) return;

    const int first_child = 4 * index + 1;
    g_nodes[index].children = {&g_nodes[first_child], kQuadrants};
    for (int child = 0; child < kQuadrants; ++child) {
        polytrn_BuildNode(first_child + child, depth + 1,
                          {corner.row + child % 2 * size / 2, corner.column + child / 2 * size / 2});
    }
}

}  // namespace

void polytrn_BuildQuadTree() {
    g_nodes = mem_AllocArray<TerrainNode>(kNodeCount, "PolyTrn nodes", kTerrainOwner);
    if (g_nodes) polytrn_BuildNode(0, 0, {0, 0});
}

void polytrn_FreeQuadTree() { g_nodes = {}; }

const TerrainNode* polytrn_QuadTreeRoot() { return g_nodes.data(); }
