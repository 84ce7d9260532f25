// terrain/patches/patch_cache.h
//
// The vertices and triangles of the ground's patches, decoded from the storage and kept on the device while they are
// in view. Each depth has one vertex and one index buffer, cut into slots of one patch; the slot that was not asked for
// the longest is used again.
#pragma once

#include <optional>
#include <span>

#include "terrain/patches/lod_storage.h"

namespace gfx {
class IndexBuffer;
class VertexBuffer;
}  // namespace gfx

// Makes the buffers of every depth that the storage has, with 12 slots at detail 0 and 44 from detail 1 on.
void patchcache_SetDetail(float detail);
void patchcache_ReleaseAll();

// Forgets what the slots hold: after a device reset.
void patchcache_InvalidateAll();

// Keeps those of the keys that it has, and builds at most `most_new` of the others, in the list's order. Of more keys
// than there are slots the last go without. Answers how many it built.
int patchcache_BuildDepth(int depth, std::span<const uint32_t> keys, int most_new);

struct PatchGeometry {
    gfx::VertexBuffer* vertices;
    gfx::IndexBuffer* indices;
    int base_vertex;
    int first_index;
    LodStrip strip;
};

inline constexpr int kMorphSteps = 16;

// The higher the step, the coarser the strip. Nothing for a patch that is not in the cache.
std::optional<PatchGeometry> patchcache_Find(uint32_t key, int depth, int morph_step);

struct PatchCacheStats {
    int slots = 0;
    int max_vertices = 0;
    uint32_t vertex_bytes = 0, index_bytes = 0;
    int builds = 0;  // since the last call
};
PatchCacheStats patchcache_Stats(int depth);
