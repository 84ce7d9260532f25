// terrain/patches/lod_storage.cpp
#include "terrain/patches/lod_storage.h"

#include <array>
#include <string>
#include <utility>

#include "core/error_log.h"
#include "core/files/file.h"
#include "netgame/net_game.h"
#include "terrain/ground/height_map.h"

namespace {

constexpr size_t kLevelCountOffset = 6;
constexpr size_t kHeaderSize = 160;

MemBytes g_storage;
std::array<LodLevel, kLodLevels> g_levels;

// What is wrong with the file; null when nothing is.
using Problem = const char*;
constexpr Problem kCutShort = "the file is cut short";

struct PatchHeader {
    int vertex_count;
    uint32_t field_width;
    int strip_count;
    bool stands_for_all;  // every patch of the level is this one
    uint32_t run_length;
};

PatchHeader ReadPatchHeader(BitReader& in) {
    in.SkipBits(20);
    return {static_cast<int>(in.Field(16)), in.Field(4), static_cast<int>(in.Field(7)), in.Field(1) != 0, in.Field(8)};
}

LodStripReader SkipToStrips(BitReader in, const PatchHeader& header) {
    in.SkipBits(size_t{2} * header.field_width * header.vertex_count);
    in.AlignToWord();
    return {in, header.run_length, header.vertex_count};
}

BitReader AtPatch(uint32_t key, const LodLevel& level) {
    const MapPoint corner = polytrn_PatchCorner(key);
    const int index = corner.row / level.patch_size * (kMapSize / level.patch_size) + corner.column / level.patch_size;
    return {g_storage, level.patch_offsets[level.patch_offsets.size() == 1 ? 0 : index]};
}

// Leaves the reader behind the patch, and raises the level's largest counts.
Problem CheckPatch(BitReader& in, const PatchHeader& header, LodLevel& level, std::span<uint16_t> scratch) {
    if (header.strip_count < kStripsPerPatch) return "a patch has fewer than 8 strips";
    if (header.run_length == 0) return "a patch has runs of no length";

    LodStripReader strips = SkipToStrips(in, header);
    int index_total = 0;
    for (int number = 0; number < header.strip_count; ++number) {
        const std::span<uint16_t> indices = scratch.first(polytrn_LodReadStrip(strips, scratch).index_count);
        if (!strips.in.Ok()) return kCutShort;
        for (const uint16_t index : indices) {
            if (index >= header.vertex_count) return "a patch names a vertex that it does not have";
        }
        if (number < kStripsPerPatch) index_total += static_cast<int>(indices.size());
    }
    in = strips.in;
    level.max_vertices = std::max(level.max_vertices, header.vertex_count);
    level.max_indices = std::max(level.max_indices, index_total);
    return nullptr;
}

Problem ReadLevel(BitReader& in, int depth, std::span<uint16_t> scratch) {
    LodLevel& level = g_levels[depth];
    level.patch_size = kMapSize >> depth;
    level.patch_count = 1 << 2 * depth;
    for (int patch = 0; patch < level.patch_count; ++patch) {
        in.AlignToWord();
        level.patch_offsets.push_back(static_cast<uint32_t>(in.Offset()));
        const PatchHeader header = ReadPatchHeader(in);
        if (!in.Ok()) return kCutShort;
        if (const Problem problem = CheckPatch(in, header, level, scratch)) return problem;
        if (!header.stands_for_all) continue;
        level.patch_offsets.resize(1);
        break;
    }
    return nullptr;
}

Problem ReadPatches(BitReader& in) {
    const int stored_levels = static_cast<int>(BitReader(g_storage, kLevelCountOffset).Field(16));
    std::vector<uint16_t> scratch(UINT16_MAX);
    for (int depth = 0; depth < std::min(stored_levels, kLodLevels); ++depth) {
        if (const Problem problem = ReadLevel(in, depth, scratch)) return problem;
    }
    return nullptr;
}

Problem ReadHeights(BitReader& in) {
    const size_t blocks = in.Field(16), block_size = in.Field(16);
    if (blocks * block_size > TerrainState.heights.size()) return "more heights than the map has";
    uint16_t* sample = TerrainState.heights.data();
    for (size_t block = 0; block < blocks && in.Ok(); ++block) {
        const uint32_t width = in.Field(4), base = in.Field(16);
        for (size_t i = 0; i < block_size; ++i) *sample++ = static_cast<uint16_t>(base + in.Field(width));
    }
    return nullptr;
}

void ReadNormals(BitReader& in) {
    const ByteSpan stored = in.Take(kMapSize * kMapSize * sizeof(Argb));
    if (stored.empty() || NetGame.IsDedicated()) return;
    TerrainState.normals = mem_AllocArray<Argb>(kMapSize * kMapSize, "LodStorageNMap", kLodStorageOwner);
    if (TerrainState.normals) std::memcpy(TerrainState.normals.data(), stored.data(), stored.size());
}

Problem ReadChunks() {
    BitReader in(g_storage, kHeaderSize);
    bool has_heights = false;
    while (true) {
        in.AlignToWord();
        const std::string_view tag = AsText(in.Take(4));
        if (!in.Ok()) return kCutShort;
        if (tag == "POLY") return NetGame.IsDedicated() ? nullptr : ReadPatches(in);
        if (tag == "DPTH") return nullptr;  // the end of a file for queries alone
        if (tag == "NMAP") ReadNormals(in);
        if (tag != "CDEP") continue;
        if (std::exchange(has_heights, true)) return "its heights come twice";
        if (const Problem problem = ReadHeights(in)) return problem;
    }
}

}  // namespace

void polytrn_LoadLodStorage(std::string_view file) {
    if (const Problem problem = polytrn_AdoptLodStorage(file_Load(file))) {
        sys_ReportError("terrain storage \"%s\": %s", std::string(file).c_str(), problem);
    }
    if (g_storage && !TerrainState.normals) polytrn_BuildNormalMap();
}

const char* polytrn_AdoptLodStorage(MemBytes bytes) {
    polytrn_FreeLodStorage();
    if (!bytes) return "the file cannot be read";
    g_storage = std::move(bytes);
    mem_SetName(g_storage.data(), "LodStorageStream");
    mem_SetOwner(g_storage.data(), kLodStorageOwner);

    const Problem problem = ReadChunks();
    if (problem) {
        polytrn_FreeLodStorage();
        std::memset(TerrainState.heights.data(), 0, std::span(TerrainState.heights).size_bytes());
    }
    if (g_levels[0].patch_count == 0) g_storage = {};  // only patches are read later
    return problem;
}

void polytrn_FreeLodStorage() {
    g_levels = {};
    g_storage = {};
    TerrainState.normals = {};
}

const LodLevel& polytrn_LodLevel(int depth) {
    static const LodLevel kNone;
    return depth >= 0 && depth < kLodLevels ? g_levels[depth] : kNone;
}

PatchVertex polytrn_FlatVertex(MapPoint corner, int row, int column) {
    const float detail_scale = static_cast<float>(TerrainState.def.detail_density) / kSectorSize;
    const auto x = static_cast<float>(corner.row % kSectorSize + row);
    const auto z = static_cast<float>(corner.column % kSectorSize + column);
    return {{x, 0, z}, 0xFFFFFFFF, 0, 0, z * detail_scale, x * detail_scale};
}

int polytrn_LodDecodeVertices(uint32_t key, const LodLevel& level, std::span<PatchVertex> vertices) {
    BitReader in = AtPatch(key, level);
    const PatchHeader header = ReadPatchHeader(in);
    const MapPoint corner = polytrn_PatchCorner(key);
    const auto size = static_cast<float>(level.patch_size);

    for (PatchVertex& vertex : vertices.first(header.vertex_count)) {
        const auto column = static_cast<int>(in.Field(header.field_width));
        const auto row = static_cast<int>(in.Field(header.field_width));
        vertex = polytrn_FlatVertex(corner, row, column);
        vertex.position.y = static_cast<float>(polytrn_Sample(polytrn_Neighbor(corner, row, column))) / 256;
        vertex.tile_u = static_cast<float>(column) / size;
        vertex.tile_v = static_cast<float>(row) / size;
    }
    return header.vertex_count;
}

LodStripReader polytrn_LodBeginStrips(uint32_t key, const LodLevel& level) {
    BitReader in = AtPatch(key, level);
    const PatchHeader header = ReadPatchHeader(in);
    return SkipToStrips(in, header);
}

LodStrip polytrn_LodReadStrip(LodStripReader& reader, std::span<uint16_t> indices) {
    BitReader& in = reader.in;
    in.AlignToByte();
    const LodStrip strip = {static_cast<int>(in.Field(16)),
                            std::min(static_cast<int>(in.Field(15)), reader.patch_vertices), in.Field(1) != 0};
    for (std::span<uint16_t> left = indices.first(strip.index_count); !left.empty();) {
        const uint32_t width = in.Field(4), base = in.Field(12);
        const size_t run = std::min<size_t>(left.size(), reader.run_length);
        for (uint16_t& index : left.first(run)) index = static_cast<uint16_t>(base + in.Field(width));
        left = left.subspan(run);
    }
    return strip;
}
