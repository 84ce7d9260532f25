// code/dcb_pool.cpp
#include "code/dcb_pool.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <memory>
#include <new>

#include "core/sys.h"
#include "platform/time.h"
#include "weapons/collide.h"

namespace {

constexpr int kHandleIndexBits = 12;
constexpr int kHandleIndexMask = (1 << kHandleIndexBits) - 1;

struct PoolShape {
    int32_t stride;
    int32_t capacity;
};

constexpr PoolShape kShapes[] = {
    {sizeof(PersonDcb), 256}, {sizeof(VehicleDcb), 1200}, {sizeof(VehicleDcb), 1200},
    {sizeof(DCB), 768},       {sizeof(DCB), 128},
};
static_assert(std::size(kShapes) == std::size(kAllPools));

// Behind each pool lies a gap with a pattern that stands out in a crash dump.
constexpr size_t kGapBytes = 1000;
constexpr int kGapPattern = 0xAA;
static_assert(kGapBytes % alignof(VehicleDcb) == 0);

std::unique_ptr<std::byte[]> g_block;
std::array<DcbPool, std::size(kAllPools)> g_pools;

DcbPool& PoolOf(PoolId pool) { return g_pools[static_cast<size_t>(pool)]; }

constexpr size_t ArenaBytes() {
    size_t bytes = 0;
    for (const PoolShape& shape : kShapes) bytes += static_cast<size_t>(shape.stride) * shape.capacity + kGapBytes;
    return bytes;
}

const DcbPool* PoolHolding(const void* address) {
    const auto pool = std::ranges::find_if(g_pools, [&](const DcbPool& each) { return each.Holds(address); });
    return pool == g_pools.end() ? nullptr : &*pool;
}

}  // namespace

void dcb_PoolsAlloc() {
    // The objects do not lie at the same addresses in every run.
    const size_t offset = ((pl_Ticks() >> 2) & 15) * 8;
    dcb_PoolsFree();
    g_block.reset(new (std::nothrow) std::byte[offset + ArenaBytes()]);
    if (!g_block) sys_FatalError("Out of memory for the world's objects");

    std::byte* next = g_block.get() + offset;
    std::memset(next, kGapPattern, ArenaBytes());
    for (size_t i = 0; i < g_pools.size(); ++i) {
        g_pools[i] = {.base = next, .stride = kShapes[i].stride, .used = 0, .capacity = kShapes[i].capacity};
        next += g_pools[i].Bytes() + kGapBytes;
    }
    dcb_PoolsClear();
}

void dcb_PoolsFree() {
    collide_ClearLists();
    g_pools = {};
    g_block.reset();
}

void dcb_PoolsClear() {
    collide_ClearLists();
    for (DcbPool& pool : g_pools) {
        std::fill_n(pool.base, pool.Bytes(), std::byte{0});
        pool.used = 0;
    }
}

const DcbPool& dcb_Pool(PoolId pool) { return PoolOf(pool); }

DCB* dcb_PoolFindFree(PoolId id, Reuse reuse) {
    DcbPool& pool = PoolOf(id);
    for (int index = 0; index < pool.used; ++index) {
        DCB* slot = pool.Slot(index);
        if (slot->type_index == 0 && (reuse == Reuse::kYes || !slot->freed)) return slot;
    }
    return pool.used < pool.capacity ? pool.Slot(pool.used++) : nullptr;
}

void dcb_ClearRecord(DCB& object) {
    const DcbPool* pool = PoolHolding(&object);
    std::memset(&object, 0, pool ? pool->stride : sizeof(DCB));
}

void dcb_PoolSetUsed(PoolId id, int used) {
    DcbPool& pool = PoolOf(id);
    pool.used = std::clamp(used, 0, pool.capacity);
}

DcbHandle dcb_GetHandle(const void* address) {
    const DcbPool* pool = PoolHolding(address);
    if (!pool) return kNoHandle;
    return static_cast<DcbHandle>((pool - g_pools.data()) << kHandleIndexBits | pool->OffsetOf(address) / pool->stride);
}

DCB* dcb_FromHandle(DcbHandle handle) {
    const size_t pool = handle >> kHandleIndexBits;
    return pool < g_pools.size() ? g_pools[pool].Slot(handle & kHandleIndexMask) : nullptr;
}

DCB* dcb_ClaimHandle(DcbHandle handle) {
    DCB* slot = dcb_FromHandle(handle);
    if (!slot) return nullptr;
    DcbPool& pool = g_pools[handle >> kHandleIndexBits];
    pool.used = std::max(pool.used, (handle & kHandleIndexMask) + 1);
    return slot;
}

int dcb_PoolIndexOf(const void* address, PoolId id) {
    const DcbPool& pool = PoolOf(id);
    return pool.Holds(address) ? static_cast<int>(pool.OffsetOf(address) / pool.stride) : -1;
}

bool dcb_IsValidPointer(const void* address) {
    const DcbPool* pool = PoolHolding(address);
    return pool && pool->OffsetOf(address) % pool->stride == 0;
}
