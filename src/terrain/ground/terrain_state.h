// terrain/ground/terrain_state.h
//
// The loaded terrain, as the files of this folder share it, and the way from the world into its maps.
// Other rooms ask terrain/query.h. Everything that may be missing is an empty array.
#pragma once

#include <span>

#include "core/memory/mem.h"
#include "core/types.h"
#include "terrain/ground/terrain_def.h"

// Owner tags in the memory report.
inline constexpr uint32_t kTerrainOwner = 0xA100;
inline constexpr uint32_t kLodStorageOwner = 0xA101;

inline constexpr int kSectorShift = 25;  // from a 16.16 coordinate to its sector
inline constexpr int kSampleShift = 8;   // from a height sample, 256 to the unit, to 16.16

// The ground of a square of the map lies between these, in half units.
struct HeightBounds {
    uint16_t low, high;
};

// Bytes spread evenly over the whole height map.
struct SurfaceMap {
    MemBytes bytes;
    int stride = 0;
    int shift = 0;  // from a map row or column to its own

    uint8_t At(int row, int column) const { return bytes[(row >> shift) * stride + (column >> shift)]; }
};

enum class ShaderLevel { kFixedFunction, kPixelShader11, kPixelShader14 };

// What the player's settings and the device allow.
struct TerrainDetail {
    float detail = 1;      // 0 to 1
    float lod_factor = 1;  // stretches the distances at which patches get coarser
    int shadow_quality = 0;
    int texture_detail = 0;
    uint32_t texture_flags = 0;  // how much smaller the textures are loaded
};

struct Terrain {
    TerrainDef def;
    SectorTable sectors{};  // the definition's, but all zero until heights and pyramid are there

    MemArray<uint16_t> heights;      // kMapSize squared, row by row
    MemArray<HeightBounds> pyramid;  // see polytrn_PyramidLevel
    MemArray<Argb> normals;          // 0x80, east, south, up; each (n + 1) x 127.5
    MemArray<Argb> lit_colors;       // the colour map times its alpha; made with the textures
    SurfaceMap char_map;             // SurfaceKind
    SurfaceMap foliage_map;          // bit n: foliage type n grows here

    TerrainDetail detail;
    ShaderLevel shader_level = ShaderLevel::kFixedFunction;
    bool split_color_map = false;  // tiles keep colour and light apart, for the pixel shaders to combine
    int tile_texture_size = 128;   // pixels; the shadow target has twice that
    Argb light_color = 0xFFFFFFFF, half_light_color = 0xFF7F7F7F;
};

extern Terrain TerrainState;

// A sample of the height map.
struct MapPoint {
    int row, column;
};

constexpr int polytrn_Quadrant(MapPoint point) {
    return (point.column >= kSectorSize) * 2 + (point.row >= kSectorSize);
}

// The first sample of image 1 to 4.
constexpr MapPoint polytrn_ImageCorner(int image) {
    return {((image - 1) & 1) * kSectorSize, ((image - 1) >> 1) * kSectorSize};
}

// The image that a world sector shows; 0 for none. Sector rows count along -y.
inline int polytrn_SectorImage(int sector_row, int sector_column) {
    const auto into_table = [](int index, bool wrap) {
        if (!wrap && (index < 0 || index >= kSectorTableSize)) return index < 0 ? 0 : kSectorTableSize - 1;
        return index & (kSectorTableSize - 1);
    };
    const TerrainDef& def = TerrainState.def;
    return TerrainState.sectors[into_table(sector_row - def.origin_y, def.wrap_y)]
                               [into_table(sector_column - def.origin_x, def.wrap_x)];
}

inline int polytrn_Sample(MapPoint point) { return TerrainState.heights[point.row * kMapSize + point.column]; }

// The sample so many rows and columns from another, under the edge locks of that one's quadrant.
inline MapPoint polytrn_Neighbor(MapPoint from, int rows, int columns) {
    const auto moved = [](int start, int by, bool locked) {
        return locked ? (start & kSectorSize) | ((start + by) & (kSectorSize - 1)) : (start + by) & (kMapSize - 1);
    };
    const EdgeLock lock = TerrainState.def.locks[polytrn_Quadrant(from)];
    return {moved(from.row, rows, lock.y), moved(from.column, columns, lock.x)};
}
