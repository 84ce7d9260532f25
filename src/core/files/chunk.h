// core/files/chunk.h
//
// Chunk files, the container of models: a tree of tagged chunks, each holding either bytes or further chunks.
// chunk_ReadFile reads the whole tree into memory; callers then walk it by tag.
//
//     for (const ChunkNode* node = tree.root->first_child; node; node = node->next_sibling) ...
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "core/memory/mem.h"

inline constexpr size_t kMaxChunkNodes = 2000;  // the root is one of them; a file with more is refused

// A chunk starts with its tag and a size word.
inline constexpr uint32_t kChunkHeaderSize = 8;
inline constexpr uint32_t kChunkLengthMask = 0x00FFFFFF;
inline constexpr uint32_t kChunkIsList = 0x80000000;

// Four characters as the file holds them.
constexpr uint32_t chunk_Tag(const char (&letters)[5]) {
    uint32_t tag = 0;
    for (int i = 3; i >= 0; --i) tag = tag << 8 | static_cast<uint8_t>(letters[i]);
    return tag;
}

struct ChunkNode {
    uint32_t tag = 0;
    uint32_t size = 0;  // with its header
    MemBytes payload;   // empty when it holds chunks
    ChunkNode* first_child = nullptr;
    ChunkNode* last_child = nullptr;
    ChunkNode* next_sibling = nullptr;  // in file order
};

// Frees itself. Nodes stay where they are until the tree is reset.
struct ChunkFile {
    std::vector<ChunkNode> nodes;
    ChunkNode* root = nullptr;  // tagged "ROOT"
    uint32_t file_tag = 0;
    uint32_t file_word = 0;  // follows the tag; its meaning is the caller's
};

enum class ChunkResult {
    kOk = 0,
    kMissing = -1,
    kWrongTag = -2,
    kDamaged = -3,  // lengths that do not add up, too many chunks, or no memory; the tree holds what came before
};

void chunk_Init(ChunkFile& tree);   // empty, with room for every node; adding the first node does this too
void chunk_Reset(ChunkFile& tree);  // empty, and the room stays
void chunk_Free(ChunkFile& tree);   // empty, and the room is given back

// A new last child of the parent, or of the root when that is null. Null when the tree is full.
ChunkNode* chunk_AddNode(ChunkFile& tree, ChunkNode* parent, uint32_t tag);

// Reads a file of the file layer; an expected tag of 0 accepts any. After kOk the tree has a root.
ChunkResult chunk_ReadFile(std::string_view name, ChunkFile& tree, uint32_t expected_tag);

// Reads `length` bytes of chunks from the file layer's current file into the parent, or into the root.
ChunkResult chunk_ReadChildren(ChunkFile& tree, ChunkNode* parent, uint32_t length);

// The first child with this tag. Null when there is none, or no parent.
const ChunkNode* chunk_FindChild(const ChunkNode* parent, uint32_t tag);
