// core/mem_block.h
//
// The inside of the heaps, for the memory manager and its report alone.
//
// Blocks tile a heap's region without gaps, each a header and then its data. The free ones are also linked in address
// order, and no two of them touch. Under the address sanitizer all is poisoned but the bytes that callers asked for,
// so whatever looks into a header is marked PL_READS_POISON.
#pragma once

#include <string_view>

#include "core/mem.h"
#include "platform/memory.h"

inline constexpr uint32_t kNoBlock = 0xFFFFFFFF;  // in place of an offset
inline constexpr uint32_t kFreeBlockName = 0;
inline constexpr uint32_t kFreeBlockOwner = 0xFEEEEEEE;

struct MemBlock {
    MemHeap* heap;
    uint32_t size;      // of the data
    uint32_t previous;  // the block before it; like the next two, an offset into the region
    uint32_t previous_free;
    uint32_t next_free;
    uint32_t name;  // a number for mem_NameText
    uint32_t owner;
};
static_assert(sizeof(MemBlock) == kMemAlignment);

inline constexpr uint32_t kMemHeaderSize = sizeof(MemBlock);

inline MemBlock* mem_BlockAt(const MemHeap& heap, uint32_t offset) {
    return offset == kNoBlock ? nullptr : reinterpret_cast<MemBlock*>(heap.base + offset);
}

const MemHeap& mem_MainHeap();
const MemHeap& mem_TempHeap();
const MemHeap& mem_CurrentHeap();

// Empty for a number that no name has.
std::string_view mem_NameText(uint32_t name);
