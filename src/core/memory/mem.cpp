// core/memory/mem.cpp
#include "core/memory/mem.h"

#include <algorithm>
#include <cstring>
#include <deque>
#include <string>
#include <unordered_map>

#include "core/memory/mem_block.h"
#include "platform/files.h"

namespace {

// Heaps are carved into blocks here, and blocks are handed out, grown, freed and labelled. An
// allocation takes the lowest free block that fits, cuts it to a padded size and returns the rest
// to the free index. Freeing merges a block with its free neighbours, so that no two free blocks
// touch. The index relies on the sizes it was given, so a block is unlinked before its size
// changes and linked again afterwards. The public calls differ mainly in which heap they pick: the
// current one, the temporary one or the caller's own.
constexpr size_t kDefaultHeapBytes = 16 << 20;
// Keeps offsets and rounded sizes within 32 bits, and every offset below kNoBlock.
constexpr size_t kMaxHeapBytes = INT32_MAX;
constexpr uint32_t kStandingHeapOwner = 0x01000000;
constexpr uint32_t kAllocStep = 64;
constexpr uint32_t kReallocStep = 32;

MemHeap g_main_heap;
MemHeap g_temp_heap;
MemHeap* g_current_heap = &g_main_heap;
MemHeap* g_saved_heap = &g_main_heap;
bool g_old_log_deleted = false;

// Every name is kept once, so that a block may be named after a text that is gone a moment later.
struct BlockNames {
    // A deque does not move its strings when it grows at the end, so the views used as keys below
    // stay valid.
    std::deque<std::string> texts;  // name n is texts[n - 1]
    std::unordered_map<std::string_view, uint32_t> numbers;
    std::pair<std::string_view, uint32_t> latest;  // a loader names block after block alike
};

// Never destroyed: static objects use the heaps until the very end.
BlockNames& Names() {
    static BlockNames& names = *new BlockNames;
    return names;
}

uint32_t NameNumber(std::string_view text) {
    BlockNames& names = Names();
    // Before the first name, `latest` holds an empty text and number 0. Without the check for an
    // empty table, a first name of "" would get 0, which marks a block as free.
    if (names.texts.empty() || text != names.latest.first) {
        auto known = names.numbers.find(text);
        if (known == names.numbers.end()) {
            names.texts.emplace_back(text);
            known = names.numbers.emplace(names.texts.back(), names.texts.size()).first;
        }
        names.latest = *known;
    }
    return names.latest.second;
}

// 100 bytes become 128 with either step. Both steps are multiples of the header's alignment, so
// the header cut after a block is aligned too.
uint32_t RoundUp(size_t size, uint32_t step) { return static_cast<uint32_t>((size + step - 1) / step * step); }

MemBlock* BlockOf(void* data) { return static_cast<MemBlock*>(data) - 1; }
uint8_t* DataOf(MemBlock* block) { return reinterpret_cast<uint8_t*>(block + 1); }

PL_READS_POISON bool IsFree(const MemBlock* block) { return block && block->name == kFreeBlockName; }

PL_READS_POISON MemBlock* Previous(const MemBlock* block) { return mem_BlockAt(*block->heap, block->previous); }

PL_READS_POISON MemBlock* Next(const MemBlock* block) {
    const uint32_t end = mem_OffsetOf(block) + kMemHeaderSize + block->size;
    return end < block->heap->size ? mem_BlockAt(*block->heap, end) : nullptr;
}

// A free block that is not in the index yet.
PL_READS_POISON MemBlock* MakeBlock(MemHeap& heap, uint32_t offset, uint32_t size, uint32_t previous) {
    MemBlock* block = mem_BlockAt(heap, offset);
    block->heap = &heap;
    block->size = size;
    block->previous = previous;
    block->name = kFreeBlockName;
    block->owner = kFreeBlockOwner;
    // Next works from the heap and size just written, so those come first. The block that follows
    // must point back to this new header, or a later merge would go wrong.
    if (MemBlock* next = Next(block)) next->previous = offset;
    ++heap.block_count;
    return block;
}

// Cuts a block down to `size` and frees the rest, unless that would be no more than a header.
PL_READS_POISON void FreeTail(MemBlock* block, uint32_t size) {
    // Cutting a block of 256 to 64 leaves 256 - 64 - 32 = 160 bytes of free data behind a new
    // header. A block of 96 cut to 64 stays at 96, as the rest would hold only the header.
    if (block->size <= size + kMemHeaderSize) return;
    const uint32_t offset = mem_OffsetOf(block);
    const uint32_t rest = block->size - size - kMemHeaderSize;
    mem_LinkFreeBlock(MakeBlock(*block->heap, offset + kMemHeaderSize + size, rest, offset));
    block->size = size;
}

// Neither of the two may be in the index.
PL_READS_POISON void AbsorbNext(MemBlock* block) {
    block->size += kMemHeaderSize + Next(block)->size;
    // The size has grown already, so this Next is the block beyond the absorbed one.
    if (MemBlock* next = Next(block)) next->previous = mem_OffsetOf(block);
    --block->heap->block_count;
}

PL_READS_POISON void* Allocate(MemHeap& heap, size_t size, uint32_t name, uint32_t owner) {
    // The size is checked before it is rounded, because RoundUp cuts its result to 32 bits.
    if (!heap.base || size > heap.size) return nullptr;
    // A request for 0 bytes still takes 64, so it gets an address of its own.
    const uint32_t padded = RoundUp(std::max<size_t>(size, 1), kAllocStep);
    MemBlock* block = mem_LowestFreeBlock(heap, padded);
    if (!block) return nullptr;

    mem_UnlinkFreeBlock(block);
    FreeTail(block, padded);
    block->name = name;
    block->owner = owner == kMemOwnerDefault ? heap.default_owner : owner;
    // Counts the block's real size, which exceeds the padded one when FreeTail left the rest in
    // place; mem_Free subtracts the same figure.
    heap.used_bytes += block->size;
    pl_Unpoison(DataOf(block), size);
    return DataOf(block);
}

void* AllocateNamed(MemHeap& heap, size_t size, const char* name, uint32_t owner = kMemOwnerDefault) {
    return Allocate(heap, size, NameNumber(name ? name : ""), owner);
}

// Succeeds only if the block is large enough already or the next one is free and makes up the
// difference. A block of 128 before a free one of 64 can reach 128 + 32 + 64 = 224. Asked for 192,
// it keeps all 224, and used_bytes rises by 96.
PL_READS_POISON bool GrowInPlace(MemBlock* block, uint32_t size) {
    if (size <= block->size) return true;
    MemBlock* next = Next(block);
    if (!IsFree(next) || block->size + kMemHeaderSize + next->size < size) return false;

    const uint32_t old_size = block->size;
    mem_UnlinkFreeBlock(next);
    AbsorbNext(block);
    FreeTail(block, size);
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
    // The block moves within its own heap, whichever heap is current. The old block is still held
    // during the search, so a move needs room for both at once.
    void* moved = Allocate(heap, size, block->name, block->owner);
    if (moved) {
        // The copy takes the padding along, which the caller never asked for and which is
        // therefore still poisoned. It fits, since a move happens only when the new size exceeds
        // the old block.
        pl_Unpoison(data, block->size);
        std::memcpy(moved, data, block->size);
    }
    mem_Free(data);
    return moved;
}

bool InitStandingHeap(MemHeap& heap, size_t bytes) {
    // A heap with a region is left alone, since mem_InitHeap would overwrite the record of it.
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
    // This also ends a selection made by mem_SelectTempHeap.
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

    // Both neighbours leave the index while their sizes still match it, and the merged block is
    // linked once, at its final size. With 64 free bytes before a block of 128 and 64 after it,
    // the block grows to 128 + 32 + 64 = 224, then the previous one to 64 + 32 + 224 = 320.
    if (MemBlock* next = Next(block); IsFree(next)) {
        mem_UnlinkFreeBlock(next);
        AbsorbNext(block);
    }
    if (MemBlock* previous = Previous(block); IsFree(previous)) {
        mem_UnlinkFreeBlock(previous);
        AbsorbNext(previous);
        block = previous;
    }
    mem_LinkFreeBlock(block);
}

void* mem_Realloc(void* data, size_t size, int) { return mem_HeapRealloc(*g_current_heap, data, size); }

PL_READS_POISON void mem_SetName(void* data, std::string_view name) {
    // A new name on a free block would make it look taken while the index still offers it.
    if (data && !IsFree(BlockOf(data))) BlockOf(data)->name = NameNumber(name);
}

PL_READS_POISON void mem_SetOwner(void* data, uint32_t owner) {
    if (data) BlockOf(data)->owner = owner;
}

// There is one slot for the earlier heap, so a second call in a row saves the temporary heap
// itself.
void mem_SelectTempHeap() { g_saved_heap = std::exchange(g_current_heap, &g_temp_heap); }
void mem_RestoreHeap() { g_current_heap = g_saved_heap; }

bool mem_InitHeap(MemHeap& heap, uint32_t owner, size_t size, const char*) {
    if (!std::exchange(g_old_log_deleted, true)) pl_Delete("_fastmem.txt");

    heap = {.default_owner = std::max(owner, 1u)};
    // The base stays null, which makes Allocate refuse every request.
    if (size < kMemHeaderSize) return true;
    const std::optional<MemFreeIndex> index = size <= kMaxHeapBytes ? mem_MakeFreeIndex(size) : std::nullopt;
    if (!index) return false;
    heap.base = static_cast<uint8_t*>(pl_ReserveRegion(size));
    if (!heap.base) {
        mem_ReleaseFreeIndex(*index);
        return false;
    }

    heap.size = static_cast<uint32_t>(size);
    // The index must be in place before the first block is linked, because linking records that
    // block in it.
    heap.free = *index;
    pl_Poison(heap.base, size);
    // The whole region starts as one free block with no predecessor. At 16 MB it holds 16777216 -
    // 32 = 16777184 bytes.
    mem_LinkFreeBlock(MakeBlock(heap, 0, heap.size - kMemHeaderSize, kNoBlock));
    return true;
}

void* mem_HeapAlloc(MemHeap& heap, size_t size, int, int, const char* name) { return AllocateNamed(heap, size, name); }

void* mem_HeapRealloc(MemHeap& heap, void* data, size_t size, int) {
    return data ? Reallocate(BlockOf(data), size) : AllocateNamed(heap, size, "");
}

void mem_HeapFree(MemHeap&, void* data) { mem_Free(data); }

void mem_ReleaseHeap(MemHeap& heap) {
    if (heap.base) {
        pl_ReleaseRegion(heap.base, heap.size);
        mem_ReleaseFreeIndex(heap.free);
    }
    // Clears the base, so a second release does nothing.
    heap = {};
}

const MemHeap& mem_MainHeap() { return g_main_heap; }
const MemHeap& mem_TempHeap() { return g_temp_heap; }
const MemHeap& mem_CurrentHeap() { return *g_current_heap; }

std::string_view mem_NameText(uint32_t name) {
    const auto& texts = Names().texts;
    // Number 0 wraps round to the largest uint32_t, fails the test and gives an empty text.
    return name - 1 < texts.size() ? texts[name - 1] : std::string_view();
}
