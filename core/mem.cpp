// core/mem.cpp
#include "core/mem.h"

#include <algorithm>
#include <cstring>
#include <deque>
#include <string>
#include <unordered_map>

#include "core/mem_block.h"
#include "platform/files.h"

namespace {

// Hands out memory from heaps, each of them one reserved region cut into blocks. An allocation
// takes the first free block in address order that is large enough and gives the tail back;
// freeing joins a block with its free neighbours at once. The pointer given out lies just behind
// the block's header, which names its heap, so freeing and resizing find the right heap by
// themselves. Calls that name no heap allocate from the current one, which can be switched to the
// temporary heap and back.
constexpr size_t kDefaultHeapBytes = 16 << 20;
// Offsets and sizes are 32 bits wide; below this limit an offset plus a header and a size cannot
// wrap.
constexpr size_t kMaxHeapBytes = INT32_MAX;
constexpr uint32_t kStandingHeapOwner = 0x01000000;
// With 64-bit pointers a header is 32 bytes, so steps of 64 and 32 both keep headers and data on
// multiples of 32 from the base.
constexpr uint32_t kAllocStep = 64;
constexpr uint32_t kReallocStep = 32;

MemHeap g_main_heap;
MemHeap g_temp_heap;
MemHeap* g_current_heap = &g_main_heap;
MemHeap* g_saved_heap = &g_main_heap;
bool g_old_log_deleted = false;

// Every name is kept once, so that a block may be named after a text that is gone a moment later.
struct BlockNames {
    std::deque<std::string> texts;  // name n is texts[n - 1]
    // The keys are views into texts; a deque does not move its elements when it grows at the end,
    // so they stay valid.
    std::unordered_map<std::string_view, uint32_t> numbers;
};

// Never destroyed: static objects use the heaps until the very end.
BlockNames& Names() {
    static BlockNames& names = *new BlockNames;
    return names;
}

uint32_t NameNumber(std::string_view text) {
    BlockNames& names = Names();
    if (const auto known = names.numbers.find(text); known != names.numbers.end()) return known->second;
    const std::string& kept = names.texts.emplace_back(text);
    // The count is taken after the addition, so the first number is 1, and 0 is left to mark free
    // blocks.
    return names.numbers[kept] = static_cast<uint32_t>(names.texts.size());
}

// 100 in steps of 64 gives 163 / 64 * 64 = 128. The callers check the size against the heap first,
// so the narrowing loses nothing.
uint32_t RoundUp(size_t size, uint32_t step) { return static_cast<uint32_t>((size + step - 1) / step * step); }

MemBlock* BlockOf(void* data) { return static_cast<MemBlock*>(data) - 1; }
uint8_t* DataOf(MemBlock* block) { return reinterpret_cast<uint8_t*>(block + 1); }

PL_READS_POISON bool IsFree(const MemBlock* block) { return block && block->name == kFreeBlockName; }

PL_READS_POISON uint32_t OffsetOf(const MemBlock* block) {
    return block ? static_cast<uint32_t>(reinterpret_cast<const uint8_t*>(block) - block->heap->base) : kNoBlock;
}

PL_READS_POISON MemBlock* Previous(const MemBlock* block) { return mem_BlockAt(*block->heap, block->previous); }

PL_READS_POISON MemBlock* Next(const MemBlock* block) {
    const uint32_t end = OffsetOf(block) + kMemHeaderSize + block->size;
    return end < block->heap->size ? mem_BlockAt(*block->heap, end) : nullptr;
}

// Into the free list after `before`, or at its head when that is null.
PL_READS_POISON void LinkFree(MemBlock* block, MemBlock* before) {
    MemHeap& heap = *block->heap;
    // The one field that must lead to the block. Its old value moves to next_free before it is
    // overwritten.
    uint32_t& link = before ? before->next_free : heap.free_head;
    block->previous_free = OffsetOf(before);
    block->next_free = link;
    link = OffsetOf(block);
    if (MemBlock* after = mem_BlockAt(heap, block->next_free)) after->previous_free = link;
    heap.free_bytes += block->size;
}

// Answers the free block that stood before it.
PL_READS_POISON MemBlock* UnlinkFree(MemBlock* block) {
    MemHeap& heap = *block->heap;
    MemBlock* before = mem_BlockAt(heap, block->previous_free);
    (before ? before->next_free : heap.free_head) = block->next_free;
    if (MemBlock* after = mem_BlockAt(heap, block->next_free)) after->previous_free = block->previous_free;
    heap.free_bytes -= block->size;
    return before;
}

// The nearest free block below this one. Either way to it can be long, so both are walked in step: back over the
// blocks in use, and up the free list.
PL_READS_POISON MemBlock* FreeBlockBefore(const MemBlock* block) {
    const MemHeap& heap = *block->heap;
    const uint32_t offset = OffsetOf(block);
    MemBlock* listed = nullptr;
    for (MemBlock* back = Previous(block); back; back = Previous(back)) {
        if (IsFree(back)) return back;
        const uint32_t next_listed = listed ? listed->next_free : heap.free_head;
        // The list is in address order, so the last one passed is the nearest below the block. At
        // the end of the list kNoBlock, the largest number, passes this test too.
        if (next_listed > offset) return listed;
        listed = mem_BlockAt(heap, next_listed);
    }
    return nullptr;
}

// A free block that is not in the free list yet.
PL_READS_POISON MemBlock* MakeBlock(MemHeap& heap, uint32_t offset, uint32_t size, uint32_t previous) {
    MemBlock* block = mem_BlockAt(heap, offset);
    block->heap = &heap;
    block->size = size;
    block->previous = previous;
    block->name = kFreeBlockName;
    block->owner = kFreeBlockOwner;
    if (MemBlock* next = Next(block)) next->previous = offset;
    ++heap.block_count;
    return block;
}

// Cuts a block down to `size` and frees the rest, unless that would be no more than a header.
PL_READS_POISON void FreeTail(MemBlock* block, uint32_t size, MemBlock* free_before) {
    // A block of 160 cut to 128 would leave 32 bytes, only a header, and so stays whole; one of
    // 192 leaves a free block of 32.
    if (block->size <= size + kMemHeaderSize) return;
    const uint32_t offset = OffsetOf(block);
    LinkFree(MakeBlock(*block->heap, offset + kMemHeaderSize + size, block->size - size - kMemHeaderSize, offset),
             free_before);
    block->size = size;
}

// Neither of the two may be in the free list.
PL_READS_POISON void AbsorbNext(MemBlock* block) {
    block->size += kMemHeaderSize + Next(block)->size;
    // As the size has grown, Next now answers the block beyond the one taken in.
    if (MemBlock* next = Next(block)) next->previous = OffsetOf(block);
    --block->heap->block_count;
}

PL_READS_POISON void* Allocate(MemHeap& heap, size_t size, uint32_t name, uint32_t owner) {
    if (!heap.base || size > heap.size) return nullptr;
    const uint32_t padded = RoundUp(std::max<size_t>(size, 1), kAllocStep);
    MemBlock* block = mem_BlockAt(heap, heap.free_head);
    while (block && block->size < padded) block = mem_BlockAt(heap, block->next_free);
    if (!block) return nullptr;

    // Unlinked with its full size and only then cut, so that free_bytes comes out right; the tail
    // takes its place in the list.
    FreeTail(block, padded, UnlinkFree(block));
    block->name = name;
    block->owner = owner == kMemOwnerDefault ? heap.default_owner : owner;
    heap.used_bytes += block->size;
    // Not the padding, so that the address sanitizer reports a write just past the size asked for.
    pl_Unpoison(DataOf(block), size);
    return DataOf(block);
}

void* AllocateNamed(MemHeap& heap, size_t size, const char* name, uint32_t owner = kMemOwnerDefault) {
    // A nameless block gets a number as well, since 0 would make it look free.
    return Allocate(heap, size, NameNumber(name ? name : ""), owner);
}

PL_READS_POISON bool GrowInPlace(MemBlock* block, uint32_t size) {
    // A smaller size changes nothing, so a block never shrinks.
    if (size <= block->size) return true;
    MemBlock* next = Next(block);
    // A block of 128 with 64 free behind it can grow to 224, as the header between them is won
    // too.
    if (!IsFree(next) || block->size + kMemHeaderSize + next->size < size) return false;

    const uint32_t old_size = block->size;
    MemBlock* free_before = UnlinkFree(next);
    AbsorbNext(block);
    FreeTail(block, size, free_before);
    block->heap->used_bytes += block->size - old_size;
    return true;
}

PL_READS_POISON void* Reallocate(MemBlock* block, size_t size) {
    MemHeap& heap = *block->heap;
    uint8_t* data = DataOf(block);
    if (size <= heap.size && GrowInPlace(block, RoundUp(size, kReallocStep))) {
        pl_Unpoison(data, size);
        return data;
    }
    void* moved = Allocate(heap, size, block->name, block->owner);
    if (moved) {
        // The copy takes the padding along, which is still poisoned. The new block is larger, or
        // GrowInPlace would have done.
        pl_Unpoison(data, block->size);
        std::memcpy(moved, data, block->size);
    }
    // The old block goes even when there is no room for a new one, so its pointer is dead after a
    // null answer.
    mem_Free(data);
    return moved;
}

bool InitStandingHeap(MemHeap& heap, size_t bytes) {
    // A heap that has its region stays as it is, whatever size is asked for.
    return heap.base || mem_InitHeap(heap, kStandingHeapOwner, bytes ? bytes : kDefaultHeapBytes);
}

}  // namespace

bool mem_InitMainHeap(size_t bytes) { return InitStandingHeap(g_main_heap, bytes); }
bool mem_InitTempHeap(size_t bytes) { return InitStandingHeap(g_temp_heap, bytes); }

void* mem_Alloc(size_t size, int, int, const char* name) { return AllocateNamed(*g_current_heap, size, name); }
void* mem_AllocAnon(size_t size, int, int) { return AllocateNamed(*g_current_heap, size, ""); }

void* mem_AllocOwned(size_t size, int, int, const char* name, uint32_t owner) {
    return AllocateNamed(*g_current_heap, size, name, owner);
}

void* GetTempMem(size_t size) {
    g_current_heap = &g_main_heap;
    return AllocateNamed(g_temp_heap, size, "GetTempMem");
}

void mem_FreeTemp(void* data) {
    g_current_heap = &g_main_heap;
    mem_Free(data);
}

PL_READS_POISON void mem_Free(void* data) {
    if (!data || IsFree(BlockOf(data))) return;
    MemBlock* block = BlockOf(data);
    block->heap->used_bytes -= block->size;
    block->name = kFreeBlockName;
    block->owner = kFreeBlockOwner;
    pl_Poison(data, block->size);

    MemBlock* previous = Previous(block);
    MemBlock* next = Next(block);
    MemBlock* free_before = nullptr;
    // A free neighbour gives the place in the list by itself, so the long search is only for a
    // block between two in use.
    if (!IsFree(previous) && !IsFree(next)) free_before = FreeBlockBefore(block);
    if (IsFree(next)) {
        free_before = UnlinkFree(next);
        AbsorbNext(block);
    }
    if (IsFree(previous)) {
        // With both sides free, the first unlinking answered this previous block itself, which
        // leaves the list here, so the later answer must win.
        free_before = UnlinkFree(previous);
        AbsorbNext(previous);
        block = previous;
    }
    LinkFree(block, free_before);
}

void* mem_Realloc(void* data, size_t size) { return mem_HeapRealloc(*g_current_heap, data, size); }

PL_READS_POISON void mem_SetName(void* data, std::string_view name) {
    // A free block must keep its name, which is what marks it as free.
    if (data && !IsFree(BlockOf(data))) BlockOf(data)->name = NameNumber(name);
}

PL_READS_POISON void mem_SetOwner(void* data, uint32_t owner) {
    if (data) BlockOf(data)->owner = owner;
}

// Only one heap is remembered, so these calls do not nest.
void mem_SelectTempHeap() { g_saved_heap = std::exchange(g_current_heap, &g_temp_heap); }
void mem_RestoreHeap() { g_current_heap = g_saved_heap; }

bool mem_InitHeap(MemHeap& heap, uint32_t owner, size_t size) {
    if (!std::exchange(g_old_log_deleted, true)) pl_Delete("_fastmem.txt");

    heap = {.default_owner = std::max(owner, 1u), .free_head = kNoBlock};
    // Such a heap has no region and answers null to each request.
    if (size < kMemHeaderSize) return true;
    if (size > kMaxHeapBytes) return false;
    heap.base = static_cast<uint8_t*>(pl_ReserveRegion(size));
    if (!heap.base) return false;

    heap.size = static_cast<uint32_t>(size);
    pl_Poison(heap.base, size);
    // One free block fills the region: 16 MB leaves 16777184 bytes behind the header.
    LinkFree(MakeBlock(heap, 0, heap.size - kMemHeaderSize, kNoBlock), nullptr);
    return true;
}

void* mem_HeapAlloc(MemHeap& heap, size_t size, int, int, const char* name) { return AllocateNamed(heap, size, name); }

void* mem_HeapRealloc(MemHeap& heap, void* data, size_t size) {
    return data ? Reallocate(BlockOf(data), size) : AllocateNamed(heap, size, "");
}

void mem_HeapFree(MemHeap&, void* data) { mem_Free(data); }

void mem_ReleaseHeap(MemHeap& heap) {
    if (heap.base) pl_ReleaseRegion(heap.base, heap.size);
    // Without a base it refuses allocations and can be set up again.
    heap = {};
}

const MemHeap& mem_MainHeap() { return g_main_heap; }
const MemHeap& mem_TempHeap() { return g_temp_heap; }
const MemHeap& mem_CurrentHeap() { return *g_current_heap; }

std::string_view mem_NameText(uint32_t name) {
    const auto& texts = Names().texts;
    // For 0 the subtraction wraps to the largest number, which fails the test.
    return name - 1 < texts.size() ? texts[name - 1] : std::string_view();
}
