// terrain/ground/height_map.h
//
// What is worked out from the heights once they are loaded: the normal map that lights the ground, and the pyramid
// of bounds for segment tests and the quad-tree.
#pragma once

#include <span>

#include "terrain/ground/terrain_state.h"

// In height samples, across two world units.
struct GroundSlope {
    int32_t east;   // the eastern neighbour less the western
    int32_t south;  // the southern (smaller y) less the northern

    bool operator==(const GroundSlope&) const = default;
};

inline GroundSlope polytrn_SlopeAt(MapPoint point) {
    const auto sample = [point](int rows, int columns) {
        return polytrn_Sample(polytrn_Neighbor(point, rows, columns));
    };
    return {sample(0, 1) - sample(0, -1), sample(1, 0) - sample(-1, 0)};
}

// Room for a normal map, not cleared.
MemArray<Argb> polytrn_AllocNormals();

// Without memory there is no normal map.
void polytrn_BuildNormalMap();

// False, with an entry in the start-up error list, without memory.
bool polytrn_BuildDepthMips();

// The bounds of side x side squares, row by row; the side is a power of two from 1 to 512.
inline std::span<HeightBounds> polytrn_PyramidLevel(int side) {
    constexpr int kFinest = kMapSize / 2;
    const int finer_entries = (kFinest * kFinest - side * side) * 4 / 3;
    return {TerrainState.pyramid.data() + finer_entries, static_cast<size_t>(side * side)};
}
