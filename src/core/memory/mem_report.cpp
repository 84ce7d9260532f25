// core/memory/mem_report.cpp
//
// What the heaps hold: statistics, growth marks and the list of all blocks.
#include "core/memory/mem_report.h"

#include <array>
#include <cinttypes>
#include <cstdio>
#include <optional>
#include <string>

#include "core/memory/mem_block.h"
#include "platform/dialogs/box.h"
#include "platform/files.h"

namespace {

// Reports are made by walking a heap's headers from offset 0, each size leading to the next
// header. The walk hands plain copies of the fields to a visitor, which counts, lists or formats
// them, and it stops at the heap's end or at a header whose size cannot be right. The growth marks
// need no walk: they compare the heap's running count of used bytes.
std::array<uint32_t, kMemStatSlots> g_marks;

// A header's fields, safe to look at.
struct BlockFacts {
    uint32_t offset;
    uint32_t size;
    uint32_t name;
    uint32_t owner;
    bool last;
    bool corrupt;  // it claims to end beyond its heap: something has written over the header
};

PL_READS_POISON BlockFacts FactsAt(const MemHeap& heap, uint32_t offset) {
    const MemBlock* block = mem_BlockAt(heap, offset);
    // Summed in 64 bits, so that a damaged size cannot wrap round to a believable end.
    const uint64_t end = uint64_t{offset} + kMemHeaderSize + block->size;
    const bool last = end == heap.size;
    // In a heap of 1024, a first block of 960 ends at 992, where one more header just fits. A size
    // of 980 would end at 1012, which is corrupt.
    const bool next_header_fits = end + kMemHeaderSize <= heap.size && end % kMemAlignment == 0;
    return {offset, block->size, block->name, block->owner, last, !last && !next_header_fits};
}

// In address order, up to and with the first corrupt one.
template <class Visitor>
void ForEachBlock(const MemHeap& heap, Visitor visit) {
    if (!heap.base) return;
    for (uint32_t offset = 0;;) {
        const BlockFacts block = FactsAt(heap, offset);
        visit(block);
        if (block.last || block.corrupt) return;
        offset += kMemHeaderSize + block.size;
    }
}

MemStats StatsOf(const MemHeap& heap) {
    MemStats stats;
    ForEachBlock(heap, [&](const BlockFacts& block) {
        if (block.corrupt) return;
        const bool free = block.name == kFreeBlockName;
        ++stats.blocks;
        // Blocks of 128 used, 64 free, 256 used and a free one at the end give 4 blocks, 256 bytes
        // used and 64 wasted.
        if (!free && block.offset != 0) stats.used_bytes += block.size;
        if (free && !block.last) stats.wasted_bytes += block.size;
    });
    return stats;
}

std::string BlockLine(const MemHeap& heap, const BlockFacts& block) {
    const uintptr_t data = reinterpret_cast<uintptr_t>(heap.base) + block.offset + kMemHeaderSize;
    const uintptr_t end = data + block.size;
    // The last block has no successor, so its line shows just the header size, 20 in hexadecimal.
    const uintptr_t next_data = (block.last ? 0 : end) + kMemHeaderSize;
    char line[160];
    std::snprintf(line, sizeof line,
                  "ptr %7" PRIxPTR ", size = %7x, end = %7" PRIxPTR ", next = %7" PRIxPTR ", id = %7x", data,
                  block.size, end, next_data, block.owner);
    // Copied out because `line` is written again for a corrupt block.
    const std::string numbers = line;
    if (block.corrupt) {
        std::snprintf(line, sizeof line, " **** Corrupt PTR %" PRIxPTR " ****", data);
        return numbers + "\n" + line;
    }
    if (block.name == kFreeBlockName) return numbers + "\n";
    return numbers + ", \"" + std::string(mem_NameText(block.name)) + "\"\n";
}

std::string BlockList(const MemHeap& heap) {
    std::string list;
    bool corrupt = false;
    ForEachBlock(heap, [&](const BlockFacts& block) {
        list += BlockLine(heap, block);
        // Each visit overwrites this, but a corrupt block ends the walk, so its mark is the one
        // that remains. The totals are then all zero.
        corrupt = block.corrupt;
    });

    const MemStats stats = corrupt ? MemStats{} : StatsOf(heap);
    char totals[200];
    std::snprintf(
        totals, sizeof totals,
        "\nMax Pointers used = %u. Total Memory used = %u bytes (%.2f megs)\nBytes Wasted = %u bytes (%.2fk)\n",
        stats.blocks, stats.used_bytes, stats.used_bytes / 1048576.0, stats.wasted_bytes, stats.wasted_bytes / 1024.0);
    return list + totals;
}

bool IsSlot(int slot) { return slot >= 0 && slot < kMemStatSlots; }

}  // namespace

MemStats mem_GetStats() { return StatsOf(mem_CurrentHeap()); }

std::vector<MemBlockInfo> mem_ListBlocks(int first, int count) {
    std::vector<MemBlockInfo> blocks;
    int number = 0;
    ForEachBlock(mem_MainHeap(), [&](const BlockFacts& block) {
        // A first of 10 and a count of 5 give blocks 10 to 14. Comparing the difference avoids the
        // sum of first and count, which could overflow for a large count.
        if (number >= first && number - first < count && !block.corrupt)
            blocks.push_back({block.size, block.name == kFreeBlockName ? "free" : mem_NameText(block.name)});
        ++number;
    });
    return blocks;
}

void mem_DumpStatsToFile(std::string_view file) {
    if (!pl_WriteTextFile(file, "[MEMMGR]\n" + BlockList(mem_MainHeap()) + "[TEMPMEM]\n" + BlockList(mem_TempHeap())))
        pl_Box({.caption = "mem_DumpStatsToFile", .text = "Could not open file for writing"});
}

void memstat_Mark(int slot) {
    if (IsSlot(slot)) g_marks[slot] = mem_CurrentHeap().used_bytes;
}

int32_t memstat_Growth(int slot) {
    // A slot does not record its heap, so the result means growth only if the same heap is current
    // at both calls. A fall from 5000 to 3000 gives -2000.
    return IsSlot(slot) ? static_cast<int32_t>(mem_CurrentHeap().used_bytes - g_marks[slot]) : 0;
}
