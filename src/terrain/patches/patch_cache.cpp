// terrain/patches/patch_cache.cpp
#include "terrain/patches/patch_cache.h"

#include <algorithm>
#include <array>
#include <utility>

#include "terrain/mesh_buffers.h"
#include "terrain/slot_table.h"

namespace {

constexpr int kFewestSlots = 12;
constexpr int kMostSlots = 44;
constexpr int kMostFlatCells = 8;

struct StoredStrip {
    int first_index;
    LodStrip strip;
};

struct PatchCacheLevel {
    MeshBuffers<PatchVertex> buffers;
    SlotTable<uint32_t> slots;
    std::array<std::array<StoredStrip, kStripsPerPatch>, kMostSlots> strips;
    int max_vertices = 0, max_indices = 0;  // of the storage for which it was made
    int builds = 0;
};

std::array<PatchCacheLevel, kLodLevels> g_levels;

// Null for a depth without slots, and for one that was made for another map's storage.
PatchCacheLevel* LevelAt(int depth) {
    if (depth < 0 || depth >= kLodLevels) return nullptr;
    PatchCacheLevel& level = g_levels[depth];
    const LodLevel& stored = polytrn_LodLevel(depth);
    const bool fits = stored.max_vertices == level.max_vertices && stored.max_indices == level.max_indices;
    return level.slots.Count() > 0 && fits ? &level : nullptr;
}

void patchcache_Init(int depth, int budget) {
    const LodLevel& stored = polytrn_LodLevel(depth);
    if (stored.max_vertices == 0) return;
    const int slots = std::min({budget, 3 << 2 * depth, kMaxBufferVertices / stored.max_vertices});

    PatchCacheLevel& level = g_levels[depth];
    if (!level.buffers.Init(slots, stored.max_vertices, stored.max_indices, {.dynamic = true})) return;
    level.slots = SlotTable<uint32_t>(slots);
    level.max_vertices = stored.max_vertices;
    level.max_indices = stored.max_indices;
}

// Level ground needs no more vertices than the fog, which is worked out at them.
void WriteFlatPatch(PatchCacheLevel& level, int slot, uint32_t key, const LodLevel& stored,
                    std::span<PatchVertex> vertices, std::span<uint16_t> indices) {
    int cells = kMostFlatCells;  // along each side; a power of two, or they would not fill the patch
    while ((cells + 1) * (cells + 1) > std::ssize(vertices) || 6 * cells * cells > std::ssize(indices)) cells /= 2;
    const int across = cells + 1, step = stored.patch_size / std::max(cells, 1);

    int written = 0;
    for (int row = 0; row <= cells; ++row) {
        for (int column = 0; column <= cells; ++column) {
            const int at = row * across + column;
            vertices[at] = polytrn_FlatVertex(polytrn_PatchCorner(key), row * step, column * step);
            if (row == cells || column == cells) continue;
            for (const int corner : {at, at + across, at + 1, at + across, at + across + 1, at + 1})
                indices[written++] = static_cast<uint16_t>(corner);
        }
    }
    level.strips[slot].fill({level.buffers.FirstIndex(slot), {written, across * across, false}});
}

bool Decode(PatchCacheLevel& level, int slot, uint32_t key, const LodLevel& stored) {
    return level.buffers.Write(slot, [&](std::span<PatchVertex> vertices, std::span<uint16_t> indices) {
        if (key & kFlatPatch) return WriteFlatPatch(level, slot, key, stored, vertices, indices);
        polytrn_LodDecodeVertices(key, stored, vertices);
        LodStripReader reader = polytrn_LodBeginStrips(key, stored);
        int written = 0;
        for (StoredStrip& entry : level.strips[slot]) {
            entry = {level.buffers.FirstIndex(slot) + written, polytrn_LodReadStrip(reader, indices.subspan(written))};
            written += entry.strip.index_count;
        }
    });
}

}  // namespace

void patchcache_SetDetail(float detail) {
    patchcache_ReleaseAll();
    const float more_slots = (kMostSlots - kFewestSlots) * std::clamp(detail, 0.0f, 1.0f);
    for (int depth = 0; depth < kLodLevels; ++depth)
        patchcache_Init(depth, kFewestSlots + static_cast<int>(more_slots));
}

void patchcache_ReleaseAll() {
    for (PatchCacheLevel& level : g_levels) {
        level.buffers.Release();
        level.slots = SlotTable<uint32_t>();
        level.builds = 0;
    }
}

void patchcache_InvalidateAll() {
    for (PatchCacheLevel& level : g_levels) level.slots.ForgetAll();
}

int patchcache_BuildDepth(int depth, std::span<const uint32_t> keys, int most_new) {
    PatchCacheLevel* level = LevelAt(depth);
    if (!level) return 0;
    keys = keys.first(std::min<size_t>(keys.size(), level->slots.Count()));
    level->slots.NextRound();
    for (const uint32_t key : keys) level->slots.Use(key);

    int built = 0;
    for (const uint32_t key : keys) {
        if (built >= most_new) break;
        if (level->slots.Find(key)) continue;
        const std::optional<int> slot = level->slots.Spare(1);
        if (!slot) break;
        level->slots.Forget(*slot);
        if (!Decode(*level, *slot, key, polytrn_LodLevel(depth))) break;
        level->slots.Put(*slot, key);
        ++built;
    }
    level->builds += built;
    return built;
}

std::optional<PatchGeometry> patchcache_Find(uint32_t key, int depth, int morph_step) {
    const PatchCacheLevel* level = LevelAt(depth);
    const std::optional<int> slot = level ? level->slots.Find(key) : std::nullopt;
    if (!slot) return std::nullopt;
    const int strip = std::clamp(morph_step, 0, kMorphSteps - 1) * kStripsPerPatch / kMorphSteps;
    const StoredStrip& stored = level->strips[*slot][strip];
    return PatchGeometry{level->buffers.Vertices().Native(), level->buffers.Indices().Native(),
                         level->buffers.FirstVertex(*slot), stored.first_index, stored.strip};
}

PatchCacheStats patchcache_Stats(int depth) {
    PatchCacheLevel* level = LevelAt(depth);
    if (!level) return {};
    return {level->slots.Count(), level->max_vertices, level->buffers.VertexBytes(), level->buffers.IndexBytes(),
            std::exchange(level->builds, 0)};
}
