// terrain/patches/lod_storage.h
//
// The file that holds the terrain's shape: the packed height map, perhaps a normal map, and for each level of detail
// the triangles of the patches that cover the map. The patches stay packed in memory and are decoded when the patch
// cache wants them. Loading checks all of them, so decoding cannot fail.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "terrain/ground/terrain_state.h"
#include "terrain/patches/bit_reader.h"

inline constexpr int kLodLevels = 5;       // patches of 1,024 samples down to 64
inline constexpr int kStripsPerPatch = 8;  // from the finest to the coarsest

// A patch is named by the map row (low half) and column (high half) of its corner.
inline constexpr uint32_t kFlatPatch = 0x80000000;  // lies where there is no sector, at height 0
constexpr uint32_t polytrn_PatchKey(MapPoint corner) { return static_cast<uint32_t>(corner.column << 16 | corner.row); }
constexpr MapPoint polytrn_PatchCorner(uint32_t key) {
    return {static_cast<int>(key % kMapSize), static_cast<int>((key >> 16) % kMapSize)};
}

struct LodLevel {
    int patch_size = 0;                     // samples
    int patch_count = 0;                    // 0: the storage has no such level
    int max_vertices = 0, max_indices = 0;  // of one patch, with all its strips
    std::vector<uint32_t> patch_offsets;    // into the storage, row by row; only one when all patches are alike
};

// In its sector's frame: x along the map's rows, y up, z along its columns.
struct PatchVertex {
    Vec3 position;
    Argb diffuse;
    float tile_u, tile_v;  // 0 to 1 across the patch
    float detail_u, detail_v;
};
static_assert(sizeof(PatchVertex) == 32);

struct LodStrip {
    int index_count;
    int vertex_count;        // how many of the patch's it uses
    bool is_triangle_strip;  // else a triangle list
};

struct LodStripReader {
    BitReader in;
    uint32_t run_length;
    int patch_vertices;
};

// Fills TerrainState's heights, which must be allocated, and its normals. A missing or damaged file is reported and
// leaves flat ground without patches. A dedicated server, which draws no ground, keeps the heights alone.
void polytrn_LoadLodStorage(std::string_view file);

// The same for the file's bytes, without making a normal map. Answers what is wrong with them, or null.
const char* polytrn_AdoptLodStorage(MemBytes bytes);

void polytrn_FreeLodStorage();

// A depth that does not exist gives a level without patches.
const LodLevel& polytrn_LodLevel(int depth);

// That many samples from the patch's corner, at height 0.
PatchVertex polytrn_FlatVertex(MapPoint corner, int row, int column);

// For a level that has patches, and a key that is not flat. `vertices` has room for its max_vertices; answers how many
// were written.
int polytrn_LodDecodeVertices(uint32_t key, const LodLevel& level, std::span<PatchVertex> vertices);

// Then kStripsPerPatch reads, each to the start of `indices`. Together they need room for the level's max_indices.
LodStripReader polytrn_LodBeginStrips(uint32_t key, const LodLevel& level);
LodStrip polytrn_LodReadStrip(LodStripReader& reader, std::span<uint16_t> indices);
