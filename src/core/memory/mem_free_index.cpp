// core/memory/mem_free_index.cpp
//
// Finds the lowest free block that fits without a look at every gap before it. A heap is divided into zones, and the
// free blocks that begin in a zone form a short list, lowest first. The zones are the leaves of a binary tree in an
// array: node 1 is the root, node n has the branches 2n and 2n + 1, and each holds the largest free size under it.
//
// The free block at the heap's end is kept apart. It is the last choice anyway, and as the largest it would change
// every level of the tree with each use.
#include <algorithm>
#include <bit>

#include "core/memory/mem_block.h"

namespace {

constexpr uint32_t kZoneBytes = 4096;

size_t IndexBytes(const MemFreeIndex& index) { return 3 * sizeof(uint32_t) * index.zone_count; }

PL_READS_POISON MemBlock* NextInZone(const MemBlock* block) { return mem_BlockAt(*block->heap, block->next_free); }

PL_READS_POISON uint32_t LargestInZone(const MemHeap& heap, uint32_t zone) {
    uint32_t largest = 0;
    for (MemBlock* block = mem_BlockAt(heap, heap.free.first_in_zone[zone]); block; block = NextInZone(block))
        if (block->size > largest) largest = block->size;
    return largest;
}

// The link of its zone's list at which a block stands, or would stand.
PL_READS_POISON uint32_t& LinkTo(const MemBlock* block) {
    const MemHeap& heap = *block->heap;
    const uint32_t offset = mem_OffsetOf(block);
    uint32_t* link = &heap.free.first_in_zone[offset / kZoneBytes];
    while (*link < offset) link = &mem_BlockAt(heap, *link)->next_free;
    return *link;
}

// Brings the tree up to date after the list of a block's zone has changed.
PL_READS_POISON void UpdateLargest(const MemBlock* block) {
    MemFreeIndex& index = block->heap->free;
    const uint32_t zone = mem_OffsetOf(block) / kZoneBytes;
    uint32_t size = LargestInZone(*block->heap, zone);
    for (uint32_t node = index.zone_count + zone; node > 0 && index.largest[node] != size; node /= 2) {
        index.largest[node] = size;
        size = std::max(size, index.largest[node ^ 1]);
    }
}

}  // namespace

std::optional<MemFreeIndex> mem_MakeFreeIndex(uint32_t heap_size) {
    MemFreeIndex index = {.zone_count = std::bit_ceil(heap_size / kZoneBytes + 1)};
    index.largest = static_cast<uint32_t*>(pl_ReserveRegion(IndexBytes(index)));
    if (!index.largest) return std::nullopt;
    index.first_in_zone = std::fill_n(index.largest, 2 * index.zone_count, 0);
    std::fill_n(index.first_in_zone, index.zone_count, kNoBlock);
    return index;
}

void mem_ReleaseFreeIndex(const MemFreeIndex& index) { pl_ReleaseRegion(index.largest, IndexBytes(index)); }

PL_READS_POISON MemBlock* mem_LowestFreeBlock(const MemHeap& heap, uint32_t least_size) {
    const MemFreeIndex& index = heap.free;
    uint32_t node = 1;
    if (index.largest[node] < least_size) return index.end && index.end->size >= least_size ? index.end : nullptr;
    while (node < index.zone_count) node = 2 * node + (index.largest[2 * node] < least_size);

    MemBlock* block = mem_BlockAt(heap, index.first_in_zone[node - index.zone_count]);
    while (block->size < least_size) block = NextInZone(block);
    return block;
}

PL_READS_POISON void mem_LinkFreeBlock(MemBlock* block) {
    MemHeap& heap = *block->heap;
    heap.free_bytes += block->size;
    if (mem_OffsetOf(block) + kMemHeaderSize + block->size == heap.size) {
        heap.free.end = block;
        return;
    }
    uint32_t& link = LinkTo(block);
    block->next_free = link;
    link = mem_OffsetOf(block);
    UpdateLargest(block);
}

PL_READS_POISON void mem_UnlinkFreeBlock(MemBlock* block) {
    MemHeap& heap = *block->heap;
    heap.free_bytes -= block->size;
    if (block == heap.free.end) {
        heap.free.end = nullptr;
        return;
    }
    LinkTo(block) = block->next_free;
    UpdateLargest(block);
}
