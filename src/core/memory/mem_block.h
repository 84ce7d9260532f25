// core/memory/mem_block.h
//
// The inside of the heaps, for the memory manager and its report alone.
//
// Blocks tile a heap's region without gaps, each a header and then its data. The free ones are also in an index,
// and no two of them touch. Under the address sanitizer all is poisoned but the bytes that callers asked for,
// so whatever looks into a header is marked PL_READS_POISON.
#pragma once

#include <optional>
#include <string_view>

#include "core/memory/mem.h"
#include "platform/memory.h"

inline constexpr uint32_t kNoBlock = 0xFFFFFFFF;  // in place of an offset
inline constexpr uint32_t kFreeBlockName = 0;
inline constexpr uint32_t kFreeBlockOwner = 0xFEEEEEEE;

struct alignas(kMemAlignment) MemBlock {
    MemHeap* heap;
    uint32_t size;       // of the data
    uint32_t previous;   // the block before it, as an offset into the region
    uint32_t next_free;  // of a free block: the next one above it in its zone, likewise
    uint32_t name;       // a number for mem_NameText
    uint32_t owner;
};
static_assert(sizeof(MemBlock) == kMemAlignment);

inline constexpr uint32_t kMemHeaderSize = sizeof(MemBlock);

inline MemBlock* mem_BlockAt(const MemHeap& heap, uint32_t offset) {
    return offset == kNoBlock ? nullptr : reinterpret_cast<MemBlock*>(heap.base + offset);
}

PL_READS_POISON inline uint32_t mem_OffsetOf(const MemBlock* block) {
    return static_cast<uint32_t>(reinterpret_cast<const uint8_t*>(block) - block->heap->base);
}

// The index of free blocks. A block's size must not change while it is in there.
std::optional<MemFreeIndex> mem_MakeFreeIndex(uint32_t heap_size);  // nothing when the system has no room for it
void mem_ReleaseFreeIndex(const MemFreeIndex& index);
MemBlock* mem_LowestFreeBlock(const MemHeap& heap, uint32_t least_size);  // null when none is that large
void mem_LinkFreeBlock(MemBlock* block);
void mem_UnlinkFreeBlock(MemBlock* block);

const MemHeap& mem_MainHeap();
const MemHeap& mem_TempHeap();
const MemHeap& mem_CurrentHeap();

// Empty for a number that no name has.
std::string_view mem_NameText(uint32_t name);
