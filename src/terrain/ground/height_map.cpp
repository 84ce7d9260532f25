// terrain/ground/height_map.cpp
#include "terrain/ground/height_map.h"

#include <algorithm>
#include <cmath>

#include "core/sys.h"

namespace {

constexpr int kFinestSide = kMapSize / 2;
constexpr int kPyramidEntries = (4 * kFinestSide * kFinestSide - 1) / 3;
constexpr int kSamplesPerHalfUnit = 128;

Argb NormalTexel(GroundSlope slope) {
    const double east = -slope.east / 256.0, south = -slope.south / 256.0, up = 2;
    const double length = std::sqrt(east * east + south * south + up * up);
    const auto encoded = [length](double component) { return static_cast<Argb>((component / length + 1) * 127.5); };
    return 0x80000000 | encoded(east) << 16 | encoded(south) << 8 | encoded(up);
}

// Two cells each way, and so three samples.
HeightBounds BoundsOfCells(int row, int column) {
    int low = UINT16_MAX, high = 0;
    for (int r = row; r <= row + 2; ++r) {
        for (int c = column; c <= column + 2; ++c) {
            const int sample = polytrn_Sample({r & (kMapSize - 1), c & (kMapSize - 1)});
            low = std::min(low, sample);
            high = std::max(high, sample);
        }
    }
    const auto half_units = [](int sample) { return static_cast<uint16_t>(sample / kSamplesPerHalfUnit); };
    return {half_units(low), half_units(high + kSamplesPerHalfUnit - 1)};
}

HeightBounds Joined(HeightBounds a, HeightBounds b) { return {std::min(a.low, b.low), std::max(a.high, b.high)}; }

void BuildLevelFromFiner(int side) {
    const std::span<HeightBounds> level = polytrn_PyramidLevel(side), finer = polytrn_PyramidLevel(2 * side);
    for (int row = 0; row < side; ++row) {
        for (int column = 0; column < side; ++column) {
            const int upper = 4 * row * side + 2 * column, lower = upper + 2 * side;
            level[row * side + column] =
                Joined(Joined(finer[upper], finer[upper + 1]), Joined(finer[lower], finer[lower + 1]));
        }
    }
}

}  // namespace

MemArray<Argb> polytrn_AllocNormals() {
    constexpr size_t kTexels = kMapSize * kMapSize;
    return {mem_AllocOwned(kTexels * sizeof(Argb), 0, 0, "LodStorageNMap", kLodStorageOwner), kTexels};
}

void polytrn_BuildNormalMap() {
    MemArray<Argb>& normals = TerrainState.normals;
    if (!normals) normals = polytrn_AllocNormals();
    if (!normals) return;
    for (int row = 0; row < kMapSize; ++row) {
        for (int column = 0; column < kMapSize; ++column)
            normals[row * kMapSize + column] = NormalTexel(polytrn_SlopeAt({row, column}));
    }
}

bool polytrn_BuildDepthMips() {
    TerrainState.pyramid = mem_AllocArray<HeightBounds>(kPyramidEntries, "PolyTrn mips", kTerrainOwner);
    if (!TerrainState.pyramid) {
        sys_AddError(LoadError::kOutOfMemory, "depthmapm", "Polytrn");
        return false;
    }
    const std::span<HeightBounds> finest = polytrn_PyramidLevel(kFinestSide);
    for (int row = 0; row < kFinestSide; ++row) {
        for (int column = 0; column < kFinestSide; ++column)
            finest[row * kFinestSide + column] = BoundsOfCells(2 * row, 2 * column);
    }
    for (int side = kFinestSide / 2; side >= 1; side /= 2) BuildLevelFromFiner(side);
    return true;
}
