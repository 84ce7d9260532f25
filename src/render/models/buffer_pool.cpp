// render/models/buffer_pool.cpp
#include "render/models/buffer_pool.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <optional>
#include <span>
#include <utility>

#include "render/models/model_buffers.h"

namespace {

// Hands out byte ranges from a few large blocks per kind and takes them back once they have lain
// idle. vbpool_Alloc lets BestFit choose a place, then either splices a free record into the
// block's list there or takes over the record of an idle mesh. vbpool_FrameUpdate runs the upkeep
// and then advances g_frame, the clock by which idleness is measured, so it must run every frame
// or nothing ever becomes idle. All kinds share one free list of records, and each block's list
// must stay sorted by start, because gaps are read from neighbours.
constexpr int32_t kKB = 1024;
constexpr int32_t kMB = 1024 * kKB;

constexpr int32_t kFramesInFlight = 3;  // room drawn from this recently may still be read by the card
constexpr int32_t kSlackBytes = 128;    // a gap this small comes from alignment and is no hole

struct KindRule {
    VbPoolKind kind;
    const char* name;
    VbPoolConfig::Pool VbPoolConfig::*config;
    bool vertices;
    bool software;
    int32_t reserve_bytes;  // with less than this free, the pool is under pressure
};

// The pools are found by the enum's number, so the order here only decides in which order the
// kinds are visited.
constexpr KindRule kKinds[] = {
    {VbPoolKind::kSwVertices, "sw_vertex_pool", &VbPoolConfig::sw_vertices, true, true, kMB},
    {VbPoolKind::kSwIndices, "sw_index_pool", &VbPoolConfig::sw_indices, false, true, 300 * kKB},
    {VbPoolKind::kHwVertices, "hw_vertex_pool", &VbPoolConfig::hw_vertices, true, false, kMB},
    {VbPoolKind::kHwIndices, "hw_index_pool", &VbPoolConfig::hw_indices, false, false, 300 * kKB},
};

// Records move between the free list and the blocks' lists by splicing: they keep their addresses, and nothing is
// allocated after vbpool_Init.
using AllocList = std::list<VbPoolAlloc>;
using Record = AllocList::iterator;

struct Pool {
    std::array<VbPoolBlock, kVbPoolMaxBlocks> blocks;
    int block_count = 0;
};

std::array<Pool, std::size(kKinds)> g_pools;  // by kind, from 1
AllocList g_free_records;
int32_t g_frame = 0;

// None for an unknown kind.
std::span<VbPoolBlock> BlocksOf(VbPoolKind kind) {
    // A kind of 0 wraps round to a huge index and fails the same test as one past the end.
    const size_t index = static_cast<size_t>(kind) - 1;
    if (index >= g_pools.size()) return {};
    return std::span(g_pools[index].blocks).first(g_pools[index].block_count);
}

int32_t SizeOf(const VbPoolAlloc& alloc) { return alloc.end - alloc.start; }
int32_t AgeOf(const VbPoolAlloc& alloc) { return g_frame - alloc.last_used; }
// Room last used in frame 10 is idle from frame 14 on.
bool IsIdle(const VbPoolAlloc& alloc) { return AgeOf(alloc) > kFramesInFlight; }

// Also works for a record that has just been spliced in and has no range of its own yet, since
// only its neighbour is read.
int32_t EndBefore(const VbPoolBlock& block, Record record) {
    return record == block.allocs.begin() ? 0 : std::prev(record)->end;
}

int32_t StartAfter(const VbPoolBlock& block, Record record) {
    return ++record == block.allocs.end() ? block.size : record->start;
}

// Compares addresses, so a slot that already holds other room is left alone.
void ClearSlots(MeshRecord& mesh, const VbPoolAlloc& alloc) {
    for (VbPoolAlloc** slot : {&mesh.sw_vertices, &mesh.sw_indices, &mesh.hw_vertices, &mesh.hw_indices}) {
        if (*slot == &alloc) *slot = nullptr;
    }
}

// Tells the owner that its room is gone, but leaves the record in its block: the caller then frees
// it, overwrites it or lets it wait. Without an owner, as after an earlier eviction, nothing
// happens.
void Detach(VbPoolAlloc& alloc) {
    MeshRecord* owner = std::exchange(alloc.owner, nullptr);
    if (!owner) return;
    if (owner->model) {
        modelgpm_ForgetResource(*owner->model, *owner, alloc);
    } else {
        ClearSlots(*owner, alloc);
    }
}

// Doesn't tell the owner, so call Detach or ClearSlots first or a slot keeps pointing at a free
// record. The block is read before the record is reset, and splicing leaves the iterator valid.
void Free(Record record) {
    g_free_records.splice(g_free_records.end(), record->block->allocs, record);
    *record = {};
}

// Frees the allocations of a kind for which `is_done` answers true.
template <class Test>
void FreeIf(VbPoolKind kind, Test is_done) {
    for (VbPoolBlock& block : BlocksOf(kind)) {
        for (Record next = block.allocs.begin(); next != block.allocs.end();) {
            // Step on before freeing: the spliced record belongs to the free list, and going on
            // from it would walk that list.
            const Record record = next++;
            if (is_done(*record)) Free(record);
        }
    }
}

// Finding room

struct Fit {
    enum class Way { kInGap, kAtEnd, kInPlaceOfIdle };  // best first

    Way way;
    int64_t waste;
    VbPoolBlock* block;
    Record place;  // the allocation to go before, or to replace
};

std::optional<Fit> FitInFreeRoom(VbPoolBlock& block, int32_t bytes, int64_t needed) {
    AllocList& allocs = block.allocs;
    const Fit at_end{Fit::Way::kAtEnd, 0, &block, allocs.end()};
    // An empty block needs no padding, as its first allocation starts at 0; so a request of
    // exactly the block's size still fits.
    if (allocs.empty()) return bytes <= block.size ? std::optional(at_end) : std::nullopt;

    std::optional<Fit> best;
    for (Record next = allocs.begin(); next != allocs.end(); ++next) {
        const int64_t waste = next->start - EndBefore(block, next) - needed;
        // Of equal gaps the earlier one stays chosen.
        if (waste < 0 || (best && waste >= best->waste)) continue;
        best = {Fit::Way::kInGap, waste, &block, next};
        if (next == allocs.begin()) break;  // the front of the block is taken however much is left of it
    }
    // The tail counts only when no gap fits, and something must be left over: a request that would
    // fill it exactly is refused.
    if (!best && allocs.back().end + needed < block.size) return at_end;
    return best;
}

std::optional<Fit> FitInPlaceOfIdle(VbPoolBlock& block, int64_t needed) {
    // Searches from the back and takes the first idle record that is large enough, not the
    // tightest.
    for (Record record = block.allocs.end(); record != block.allocs.begin();) {
        --record;
        // Evicted room is passed over, since its countdown is still running.
        if (record->pending_free != 0 || !IsIdle(*record)) continue;
        const bool between_two = record != block.allocs.begin() && std::next(record) != block.allocs.end();
        // The first and the last leave only the room from their own start on, on purpose.
        const int32_t room = StartAfter(block, record) - (between_two ? EndBefore(block, record) : record->start);
        if (room >= needed) return Fit{Fit::Way::kInPlaceOfIdle, room - needed, &block, record};
    }
    return std::nullopt;
}

std::optional<Fit> BestFit(std::span<VbPoolBlock> blocks, int32_t bytes, int32_t alignment) {
    // The padding covers rounding the start up, with some to spare: 100 bytes aligned to 32 ask
    // for 164, though at most 31 are lost.
    const int64_t needed = bytes + 2 * int64_t{alignment};
    std::optional<Fit> best;
    for (VbPoolBlock& block : blocks) {
        // Without a free record nothing can be inserted, but an idle allocation can still be
        // replaced, as that reuses its own record.
        std::optional<Fit> fit = g_free_records.empty() ? std::nullopt : FitInFreeRoom(block, bytes, needed);
        // Free room in the first block wins outright, which keeps the later blocks emptier.
        if (fit && &block == &blocks.front()) return fit;
        if (!fit) fit = FitInPlaceOfIdle(block, needed);
        if (!fit) continue;
        // The way decides first and the waste only between equals. If block 0 offers an idle place
        // with waste 100, it is kept as 200, so an idle place in block 1 with waste 150 beats it.
        if (!best || std::pair(fit->way, fit->waste) < std::pair(best->way, best->waste)) best = fit;
        best->waste *= 2;  // later blocks win more easily, on purpose
    }
    return best;
}

// Upkeep

struct Usage {
    int64_t active = 0, used = 0, fragments = 0, capacity = 0;
};

Usage UsageOf(std::span<VbPoolBlock> blocks) {
    Usage usage;
    for (VbPoolBlock& block : blocks) {
        usage.capacity += block.size;
        const VbPoolAlloc* before = nullptr;
        for (const VbPoolAlloc& alloc : block.allocs) {
            // Evicted room still counts as used until its countdown ends.
            usage.used += SizeOf(alloc);
            if (!IsIdle(alloc)) usage.active += SizeOf(alloc);
            // Only gaps between two allocations count, less the slack: 500 bytes add 372. Room
            // before the first and after the last is left out.
            if (before) usage.fragments += std::max(alloc.start - before->end - kSlackBytes, 0);
            before = &alloc;
        }
    }
    return usage;
}

bool ReclaimOldest(std::span<VbPoolBlock> blocks) {
    std::optional<Record> oldest;
    for (VbPoolBlock& block : blocks) {
        for (Record record = block.allocs.begin(); record != block.allocs.end(); ++record) {
            // Of equally old ones the first found is kept. Being idle, it has outlasted the frames
            // in flight and can be freed without a countdown.
            if (IsIdle(*record) && (!oldest || AgeOf(*record) > AgeOf(**oldest))) oldest = record;
        }
    }
    if (!oldest) return false;
    Detach(**oldest);
    Free(*oldest);
    return true;
}

// The allocation that would leave the least of a hole; null when none fits.
VbPoolAlloc* BestFiller(std::span<VbPoolBlock> blocks, int32_t hole_bytes) {
    VbPoolAlloc* best = nullptr;
    for (VbPoolBlock& block : blocks) {
        for (VbPoolAlloc& alloc : block.allocs) {
            // The slack leaves room for alignment: a hole of 1000 takes at most 872 bytes, which
            // with twice an alignment of 64 just fits.
            const bool fits = alloc.pending_free == 0 && SizeOf(alloc) <= hole_bytes - kSlackBytes;
            if (fits && (!best || SizeOf(alloc) > SizeOf(*best))) best = &alloc;
        }
    }
    return best;
}

// Evicts one mesh that fits a hole in an earlier block: it will ask again, and be put there.
void Compact(std::span<VbPoolBlock> blocks) {
    for (size_t i = 0; i < blocks.size(); ++i) {
        VbPoolBlock& block = blocks[i];
        int32_t too_small = kSlackBytes - 1;  // spares the search for holes no larger than one that found nothing
        for (Record record = block.allocs.begin(); record != block.allocs.end(); ++record) {
            // The tail of a block counts as a hole here, but the room before its first allocation
            // does not.
            const int32_t hole = StartAfter(block, record) - record->end;
            if (hole <= too_small) continue;
            // Only later blocks are searched, so meshes drift towards the front and two blocks
            // can't swap theirs for ever. For the last block the span is empty.
            if (VbPoolAlloc* filler = BestFiller(blocks.subspan(i + 1), hole)) {
                Detach(*filler);
                // The room stays taken while the card may still read it. The countdown at the end
                // of this same upkeep already makes it 3, so it is given back three updates later.
                filler->pending_free = kFramesInFlight + 1;
                return;
            }
            too_small = hole;
        }
    }
}

void Upkeep(const KindRule& rule) {
    const std::span<VbPoolBlock> blocks = BlocksOf(rule.kind);
    const Usage usage = UsageOf(blocks);
    // The reserve matters only in pools smaller than twice its size; larger ones are more than
    // half full before it is touched.
    const bool pressure = usage.used * 2 > usage.capacity || usage.capacity - usage.used < rule.reserve_bytes;
    const bool reclaimed = pressure && ReclaimOldest(blocks);
    // Compacting waits for an update that reclaimed nothing, so a kind loses at most one mesh each
    // time. Up to a quarter full, holes are left alone.
    if (!reclaimed && usage.used * 4 > usage.capacity) Compact(blocks);
    // Live allocations hold 0 and must not be decremented, hence the first test.
    FreeIf(rule.kind, [](VbPoolAlloc& alloc) { return alloc.pending_free != 0 && --alloc.pending_free == 0; });
}

// The total must be at least one least block, or this divides by zero; vbpool_ConfigFor sees to
// that with its minimums. With 256 MB of video memory the vertices get 32 MB: 16 blocks of 2 MB
// are capped at 8, so each becomes 4 MB.
VbPoolConfig::Pool Split(uint32_t total_bytes, uint32_t least_block_bytes, uint32_t most_blocks) {
    const uint32_t blocks = std::min(total_bytes / least_block_bytes, most_blocks);
    return {static_cast<int>(blocks), static_cast<int32_t>(total_bytes / blocks)};
}

}  // namespace

VbPoolConfig vbpool_ConfigFor(uint32_t video_memory_bytes) {
    return {
        .sw_vertices = {4, 2 * kMB},
        .hw_vertices = Split(std::max<uint32_t>(video_memory_bytes / 8, 8 * kMB), 2 * kMB, 8),
        .sw_indices = {3, kMB},
        .hw_indices = Split(std::max<uint32_t>(video_memory_bytes / 64, 1536 * kKB), 512 * kKB, 4),
    };
}

void vbpool_Init(const VbPoolConfig& config) {
    // Must come before the block counts change: blocks beyond a smaller count would no longer be
    // visited and would keep their records.
    vbpool_FlushAll();
    vbpool_ReleaseAll();
    // After the flush every record is back in this list, so a repeated call adds none.
    g_free_records.resize(kVbPoolRecords);
    g_frame = 0;
    for (const KindRule& rule : kKinds) {
        const VbPoolConfig::Pool& wanted = config.*rule.config;
        g_pools[static_cast<size_t>(rule.kind) - 1].block_count = std::clamp(wanted.blocks, 0, kVbPoolMaxBlocks);
        for (VbPoolBlock& block : BlocksOf(rule.kind)) {
            block.kind = rule.kind;
            block.size = wanted.block_bytes;
        }
    }
}

void vbpool_RecreateAll() {
    for (const KindRule& rule : kKinds) {
        for (VbPoolBlock& block : BlocksOf(rule.kind)) {
            GStaticBuffer& buffer = rule.vertices ? static_cast<GStaticBuffer&>(block.vertices) : block.indices;
            buffer.Init(block.size, {.software = rule.software, .dynamic = true});
        }
    }
}

void vbpool_ReleaseAll() {
    for (const KindRule& rule : kKinds) {
        for (VbPoolBlock& block : BlocksOf(rule.kind)) {
            block.vertices.Release();
            block.indices.Release();
        }
    }
}

VbPoolAlloc* vbpool_Alloc(VbPoolKind kind, int32_t bytes, int32_t alignment, MeshRecord& owner) {
    // Zero bytes are allowed and still take up a record.
    if (bytes < 0 || alignment < 1) return nullptr;
    const std::optional<Fit> fit = BestFit(BlocksOf(kind), bytes, alignment);
    if (!fit) return nullptr;

    Record record = fit->place;
    if (fit->way == Fit::Way::kInPlaceOfIdle) {
        // The old owner has to hear of it while the record still names it; the assignment below
        // overwrites that. The record keeps its place, so the order by start holds.
        Detach(*record);
    } else {
        record = g_free_records.begin();
        fit->block->allocs.splice(fit->place, g_free_records, record);
    }
    // Rounds up to the next multiple: after an end of 50, alignment 32 gives (50 + 31) / 32 * 32 =
    // 64. It need not be a power of two.
    const int32_t start = (EndBefore(*fit->block, record) + alignment - 1) / alignment * alignment;
    *record = {.start = start, .end = start + bytes, .last_used = g_frame, .owner = &owner, .block = fit->block};
    return &*record;
}

void vbpool_MarkUsed(VbPoolAlloc& alloc) { alloc.last_used = g_frame; }

void vbpool_FreeOwner(MeshRecord& owner) {
    for (const KindRule& rule : kKinds) {
        // Goes by the owner in the records and not by the slots, so room that no slot holds is
        // found too. Room already evicted has no owner and runs out its countdown.
        FreeIf(rule.kind, [&owner](const VbPoolAlloc& alloc) {
            if (alloc.owner != &owner) return false;
            ClearSlots(owner, alloc);
            return true;
        });
    }
}

void vbpool_FlushAll() {
    for (const KindRule& rule : kKinds) {
        FreeIf(rule.kind, [](VbPoolAlloc& alloc) {
            // Evicted room has no owner left to tell, but is freed here as well, without waiting
            // for its countdown.
            Detach(alloc);
            return true;
        });
    }
}

void vbpool_FrameUpdate() {
    for (const KindRule& rule : kKinds) Upkeep(rule);
    // Comes last, so that all kinds are judged by the same frame.
    ++g_frame;
}

std::string vbpool_Report(VbPoolKind kind) {
    const Usage usage = UsageOf(BlocksOf(kind));
    char line[128];
    std::snprintf(line, sizeof line, "Active %ldk  Used %ldk  Fragments %ldk  Alloc %ldk\n", usage.active / kKB,
                  usage.used / kKB, usage.fragments / kKB, usage.capacity / kKB);
    return line;
}

std::string vbpool_BlockName(const VbPoolBlock& block) {
    // The block must be one of the pools' own, not a copy: its number is its distance from the
    // first block of its kind.
    const KindRule& rule = *std::ranges::find(kKinds, block.kind, &KindRule::kind);
    return std::string(rule.name) + "[" + std::to_string(&block - BlocksOf(block.kind).data()) + "]";
}
