// tests/core/memory/mem_test.cpp
#include "core/memory/mem.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cstring>
#include <random>

#include "core/memory/mem_block.h"
#include "tests/support/scratch_folder.h"

using testing::ContainsRegex;
using testing::HasSubstr;

namespace {

class Heap : public testing::Test {
protected:
    void SetUp() override { ASSERT_TRUE(mem_InitHeap(heap, 7, 4096)); }
    void TearDown() override { mem_ReleaseHeap(heap); }

    uint8_t* Alloc(size_t size) { return static_cast<uint8_t*>(mem_HeapAlloc(heap, size, 16, 0, "test")); }
    uint8_t* Grow(void* data, size_t size) { return static_cast<uint8_t*>(mem_HeapRealloc(heap, data, size)); }

    MemHeap heap;
};

TEST_F(Heap, BlocksArePaddedTo64BehindAHeaderOf32) {
    EXPECT_EQ(heap.free_bytes, 4064u);
    EXPECT_EQ(Alloc(0), heap.base + 32);
    EXPECT_EQ(Alloc(100), heap.base + 128);
    EXPECT_EQ(heap.used_bytes, 64u + 128u);
    EXPECT_EQ(heap.free_bytes, 3808u);
}

TEST_F(Heap, NeighboursMergeInWhateverOrderTheyAreFreed) {
    int order[] = {0, 1, 2};
    do {
        uint8_t* blocks[] = {Alloc(64), Alloc(128), Alloc(192)};
        uint8_t* fence = Alloc(1);
        for (const int i : order) mem_Free(blocks[i]);
        mem_Free(blocks[1]);  // a second time
        EXPECT_EQ(heap.block_count, 3u);
        EXPECT_EQ(Alloc(64 + 128 + 192 + 64), blocks[0]);

        mem_Free(blocks[0]);
        mem_Free(fence);
        EXPECT_EQ(heap.free_bytes, 4064u);
    } while (std::ranges::next_permutation(order).found);
}

TEST_F(Heap, ARestOfOneHeaderIsNotSplitOffAndTooMuchIsRefused) {
    for (const size_t size : {size_t{4033}, size_t{0x80000000}, SIZE_MAX}) EXPECT_EQ(Alloc(size), nullptr) << size;
    ASSERT_NE(Alloc(4032), nullptr);
    EXPECT_EQ(heap.used_bytes, 4064u);
    EXPECT_EQ(heap.block_count, 1u);
    EXPECT_EQ(Alloc(1), nullptr);
}

TEST_F(Heap, ABlockGrowsInPlaceOrMovesAndIsFreedWhenItCanDoNeither) {
    uint8_t* data = Alloc(64);
    std::memset(data, 0xAB, 64);
    EXPECT_EQ(Grow(data, 10), data);
    EXPECT_EQ(Grow(data, 65), data);
    EXPECT_EQ(heap.used_bytes, 96u);

    Alloc(1);
    uint8_t* moved = Grow(data, 200);
    ASSERT_GT(moved, data);
    EXPECT_EQ(std::count(moved, moved + 64, 0xAB), 64);

    EXPECT_EQ(Grow(moved, 5000), nullptr);
    EXPECT_EQ(heap.used_bytes, 64u);
}

// First fit the slow way: over every block from the heap's start.
PL_READS_POISON void* LowestGap(const MemHeap& heap, size_t size) {
    for (uint32_t offset = 0; offset < heap.size;) {
        MemBlock* block = mem_BlockAt(heap, offset);
        if (block->name == kFreeBlockName && block->size >= size) return block + 1;
        offset += kMemHeaderSize + block->size;
    }
    return nullptr;
}

// A server runs for weeks on these lists: a lost or doubly given byte would show here.
TEST(Mem, RandomUseAlwaysTakesTheLowestGapAndKeepsEveryBlockIntact) {
    MemHeap heap;
    ASSERT_TRUE(mem_InitHeap(heap, 0, 1 << 20));
    std::map<uint8_t*, size_t> live;  // sizes are multiples of 64
    const auto fill = [&](void* data, size_t size) {
        std::memset(data, static_cast<uint8_t>(size / 64), size);
        live[static_cast<uint8_t*>(data)] = size;
    };

    std::mt19937 random(1);
    for (int step = 0; step < 5000; ++step) {
        const size_t size = (random() % (step % 8 ? 12 : 200) + 1) * 64;
        if (live.size() < 40 || (live.size() < 90 && random() % 2)) {
            const void* lowest = LowestGap(heap, size);
            void* data = mem_HeapAlloc(heap, size, 0, 0, "test");
            ASSERT_EQ(data, lowest);
            fill(data, size);
            continue;
        }
        const auto [data, length] = *std::next(live.begin(), random() % live.size());
        ASSERT_EQ(std::count(data, data + length, static_cast<uint8_t>(length / 64)), length);
        live.erase(data);
        if (random() % 4 == 0) {
            fill(mem_HeapRealloc(heap, data, length + size), length + size);
        } else {
            mem_Free(data);
        }
        ASSERT_EQ(heap.used_bytes + heap.free_bytes + 32 * heap.block_count, heap.size);
    }
    for (const auto& [data, length] : live) mem_Free(data);
    EXPECT_EQ(heap.block_count, 1u);
    EXPECT_EQ(heap.free_bytes, heap.size - 32);
    mem_ReleaseHeap(heap);
}

TEST(Mem, AHeapWithoutARegionRefusesEverything) {
    MemHeap heap;
    EXPECT_EQ(mem_HeapAlloc(heap, 0, 0, 0, "test"), nullptr);
    EXPECT_TRUE(mem_InitHeap(heap, 0, 0));
    EXPECT_EQ(mem_HeapAlloc(heap, 0, 0, 0, "test"), nullptr);
    EXPECT_FALSE(mem_InitHeap(heap, 0, SIZE_MAX));
}

#ifdef __SANITIZE_ADDRESS__
TEST_F(Heap, TheSanitizerSeesPaddingHeadersAndFreeBlocks) {
    volatile uint8_t* data = Alloc(10);
    uint8_t* freed = Alloc(64);
    Alloc(64);
    mem_Free(freed);
    data[9] = 1;
    for (volatile uint8_t* forbidden : {data + 10, data - 1, static_cast<volatile uint8_t*>(freed)})
        EXPECT_DEATH(*forbidden = 1, "AddressSanitizer");
}
#endif

TEST(Mem, StatisticsPassOverTheFirstBlockAndCountGapsAsWasted) {
    mem_SelectTempHeap();
    memstat_Mark(3);
    void* first = mem_AllocAnon(1, 16, 0);
    void* second = mem_AllocAnon(100, 16, 0);
    EXPECT_THAT(mem_GetStats(), testing::FieldsAre(3, 128, 0));
    EXPECT_EQ(memstat_Growth(3), 192);
    mem_Free(first);
    EXPECT_THAT(mem_GetStats(), testing::FieldsAre(3, 128, 64));
    mem_Free(second);
    mem_RestoreHeap();
    EXPECT_EQ(&mem_CurrentHeap(), &mem_MainHeap());

    mem_SelectTempHeap();
    mem_FreeTemp(GetTempMem(1));
    EXPECT_EQ(&mem_CurrentHeap(), &mem_MainHeap());
}

TEST(Mem, TheReportNamesBlocksAndStopsAtADamagedHeader) {
    const ScratchFolder folder;
    const auto map = mem_AllocArray<uint16_t>(64, std::string("a name that is gone at once").c_str(), 0xA100);
    MemBytes temp = mem_TempBytes(1);
    mem_DumpStatsToFile("heaps.txt");
    const std::string report = folder.Read("heaps.txt");
    EXPECT_THAT(report, ContainsRegex("MEMMGR.*size =      80, .*id =    a100, \"a name that is gone at once\"\r\n"
                                      ".*TEMPMEM.*id = 1000000, \"GetTempMem\".*next =      20, id = feeeeeee\r\n"));
    EXPECT_THAT(report, testing::EndsWith("\r\nMax Pointers used = 2. Total Memory used = 0 bytes (0.00 megs)\r\n"
                                          "Bytes Wasted = 0 bytes (0.00k)\r\n"));

    MemBlock* header = reinterpret_cast<MemBlock*>(temp.data()) - 1;
    pl_Unpoison(header, sizeof *header);
    const uint32_t size = std::exchange(header->size, 0x7FFFFFC0);
    mem_DumpStatsToFile("heaps.txt");
    header->size = size;
    EXPECT_THAT(folder.Read("heaps.txt"), ContainsRegex("Corrupt PTR.*Max Pointers used = 0\\."));

    EXPECT_THAT(ErrorsOf([] { mem_DumpStatsToFile("nowhere/heaps.txt"); }), HasSubstr("Could not open file"));
}

}  // namespace
