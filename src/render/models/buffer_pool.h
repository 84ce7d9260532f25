// render/models/buffer_pool.h
//
// Room for the vertices and indices of model meshes, in a few large static buffers: the pools' blocks.
// A mesh asks for room (vbpool_Alloc), marks it whenever it draws from it (vbpool_MarkUsed) and must expect to lose it
// between two frames: room that has lain idle is taken back when a pool fills up, and meshes are moved out of the
// later blocks to close holes in the earlier ones. A mesh that lost its room simply asks again.
#pragma once

#include <cstdint>
#include <list>
#include <string>

#include "glib/buffers.h"

struct GpmModel;
struct VbPoolAlloc;
struct VbPoolBlock;

enum class VbPoolKind {
    kSwVertices = 1,  // "sw": in system memory
    kHwVertices = 2,  // "hw": in video memory
    kHwIndices = 3,
    kSwIndices = 4,
};

inline constexpr int kVbPoolRecords = 8192;  // allocations of all kinds together; beyond it only idle room is reused
inline constexpr int kVbPoolMaxBlocks = 32;  // of one kind; a configuration that asks for more gets these

// What the pools know of a mesh. When they take room back from the mesh of a model they call
// modelgpm_ForgetResource; without a model they clear the slot that holds it.
struct MeshRecord {
    GpmModel* model = nullptr;
    VbPoolAlloc* sw_vertices = nullptr;
    VbPoolAlloc* sw_indices = nullptr;
    VbPoolAlloc* hw_vertices = nullptr;
    VbPoolAlloc* hw_indices = nullptr;
};

struct VbPoolAlloc {
    int32_t start = 0;  // bytes into the block's buffer
    int32_t end = 0;
    int32_t last_used = 0;     // pool frame in which the owner last drew from it
    int32_t pending_free = 0;  // frames until room that was evicted is given back; 0 while it has an owner
    MeshRecord* owner = nullptr;
    VbPoolBlock* block = nullptr;
};

struct VbPoolBlock {
    VbPoolKind kind = VbPoolKind::kSwVertices;
    int32_t size = 0;    // bytes
    GStaticVB vertices;  // only the buffer that suits the kind exists
    GStaticIB indices;
    std::list<VbPoolAlloc> allocs;  // by ascending start
};

struct VbPoolConfig {
    struct Pool {
        int blocks = 0;
        int32_t block_bytes = 0;
    };
    Pool sw_vertices, hw_vertices, sw_indices, hw_indices;
};

// The pools that suit a card with so much video memory.
VbPoolConfig vbpool_ConfigFor(uint32_t video_memory_bytes);

// Lays the blocks out, all empty. They have no buffers until vbpool_RecreateAll.
void vbpool_Init(const VbPoolConfig& config);

// Make anew, and release, the buffer of every block. The allocations stay, their contents do not: see vbpool_FlushAll.
void vbpool_RecreateAll();
void vbpool_ReleaseAll();

// Room for `bytes`, starting at a multiple of `alignment`, marked as used in this frame. The caller keeps the result in
// the owner's slot. Null when no block has room, not even in the place of an idle mesh.
VbPoolAlloc* vbpool_Alloc(VbPoolKind kind, int32_t bytes, int32_t alignment, MeshRecord& owner);

void vbpool_MarkUsed(VbPoolAlloc& alloc);

// Gives back all room of one mesh and clears its slots. Its model is not called.
void vbpool_FreeOwner(MeshRecord& owner);

// Takes all room back from all meshes, so that they upload again.
void vbpool_FlushAll();

// Call once a frame. Takes back at most one allocation of each kind.
void vbpool_FrameUpdate();

// One line on how full the blocks of a kind are.
std::string vbpool_Report(VbPoolKind kind);

// "hw_vertex_pool[2]"
std::string vbpool_BlockName(const VbPoolBlock& block);
