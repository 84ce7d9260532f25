// terrain/ground/terrain_def.h
//
// A map's terrain as its definition file (".trn") describes it: the names of its data files, which part of the height
// map lies where in the world, and its plants. The file also holds environment keys, so both are read in one pass.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

// The height map is 1,024 samples square, one a world unit: four images of 512. The world is laid out in sectors of
// that size, each showing one of the images or nothing. Map rows run against the world's y.
inline constexpr int kMapSize = 1024;
inline constexpr int kSectorSize = 512;
inline constexpr int kSectorTableSize = 16;
inline constexpr int kQuadrants = 4;  // top left, bottom left, top right, bottom right: images 1 to 4

inline constexpr int kFoliageTypes = 4;

// Its colours, the stampdown and "shadow" are read, and change nothing.
struct FoliageDef {
    std::string graphic;  // the model; empty when the block is absent
    int32_t color_lower = 0, color_upper = 0;
    std::array<uint8_t, 4> match{};  // the foliage map's values on which it grows
    std::string stampdown_file;
    int32_t stampdown_color = 0;
    int32_t stampdown_radius = 0;  // 16.16
    bool force_on = false;         // grows on roads too
    bool shadow = false;
};

// A locked quadrant tiles with itself along that axis; otherwise it continues into its neighbour in the map.
struct EdgeLock {
    bool x = false, y = false;
};

// [row][column]: 0 where there is no terrain, else the image 1 to 4.
using SectorTable = std::array<std::array<uint8_t, kSectorTableSize>, kSectorTableSize>;

struct TerrainDef {
    // File names; empty when not given.
    std::string depth_map;  // never read: the heights are in the storage
    std::string color_map;  // its alpha darkens the map view, and the ground where there are no pixel shaders
    std::string detail_map, detail_map_c1, detail_map_c2, detail_map_c3, detail_map2;
    std::string detail_map_dist, detail_map_dist2;  // what the detail textures fade to in the distance
    std::string blend_map;
    std::string char_map;
    std::string lod_storage;
    std::string tile_strip, tile_strip_def;
    std::string tile_info, mission_tile_info;
    std::string foliage_map;

    bool wrap_x = false, wrap_y = false;  // the table repeats; otherwise its outer sectors do
    SectorTable sectors{};
    int32_t sector_count = 0, sector_rows = 0;  // columns and rows given in the file
    int32_t origin_x = 0, origin_y = 0;         // the world sector of the table's first column and row
    std::array<EdgeLock, kQuadrants> locks{};

    int32_t scale = 128;           // "polytrn_scale"; the ground is as its map has it
    int32_t detail_density = 128;  // never 0
    int32_t detail_density2 = 8;
    bool large_tile_textures = false;
    std::array<FoliageDef, kFoliageTypes> foliage;

    bool HasBlendMap() const { return !blend_map.empty(); }
};

// The two names of a mission's header.
struct MapNames {
    std::string_view terrain;
    std::string_view environment;  // may be empty
};

// Resets the environment and reads "<terrain>.trn", "overcast.def" and "<environment>.env". False, after a line that
// says why, when a file is missing or the terrain cannot be built from them. polytrn_Load (terrain/load.h) follows.
bool polytrn_LoadDef(MapNames names);

// What it read.
const TerrainDef& polytrn_Def();
