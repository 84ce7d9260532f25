// tests/core/lists_test.cpp
#include <gmock/gmock.h>

#include <numeric>

#include "core/byte_reader.h"
#include "core/int_list.h"
#include "core/memory/mem_buf.h"
#include "core/sort.h"
#include "core/tick_stats.h"

namespace {

using testing::ElementsAre;

int Ascending(int a, int b) { return a - b; }

TEST(Sort, MovesTheDataWithTheKeysAndKeepsItsOwnOrderOfEquals) {
    std::vector<int> keys = {2, 1, 2, 1};
    std::string data = "abcd";
    sys_Sort(std::span(keys), std::span(data), Ascending);
    EXPECT_THAT(keys, ElementsAre(1, 1, 2, 2));
    EXPECT_EQ(data, "bdac");

    std::vector<int> many(2000);
    for (size_t i = 0; i < many.size(); ++i) many[i] = i * 7919 % 257;
    const int sum = std::accumulate(many.begin(), many.end(), 0);
    sys_Sort(std::span(many), Ascending);
    EXPECT_TRUE(std::is_sorted(many.begin(), many.end()));
    EXPECT_EQ(std::accumulate(many.begin(), many.end(), 0), sum);
}

TEST(MemBuf, GrowsInStepsAndReadsAsText) {
    MemBuf buffer;
    membuf_Append(AsBytes("ab"), buffer);
    EXPECT_EQ(membuf_Append(AsBytes("cd"), buffer), 2);
    EXPECT_STREQ(reinterpret_cast<char*>(buffer.data.get()), "abcd");
    EXPECT_EQ(buffer.capacity, 1024);
    membuf_Append(AsBytes(std::string(3000, 'x')), buffer);
    EXPECT_EQ(buffer.capacity, 3072);

    // Made smaller than its content, it must not go on claiming that content.
    EXPECT_FALSE(membuf_Resize(buffer, -1));
    EXPECT_TRUE(membuf_Resize(buffer, 3));
    membuf_Append(AsBytes("!"), buffer);
    EXPECT_STREQ(reinterpret_cast<char*>(buffer.data.get()), "abc!");
}

TEST(IntList, HoldsEachKeyOnce) {
    intlist list;
    EXPECT_EQ(intarray_Get(list, 0), std::nullopt);
    for (int key = 0; key < 9; ++key) intlist_AddUnique(list, key * 10);
    EXPECT_EQ(intlist_AddUnique(list, 30), &list.data[3]);
    EXPECT_EQ(list.capacity, 16);
    EXPECT_EQ(intarray_Get(list, 8), 80);
    for (const int outside : {-1, 9}) EXPECT_EQ(intarray_Get(list, outside), std::nullopt);
}

TEST(TickStats, PeaksArePublishedEveryFifteenTicks) {
    TickStats stats{};
    for (int tick = 1; tick <= 15; ++tick) {
        EXPECT_EQ(stats.peaks[2], 0);
        stats.current[2] += tick == 4 ? 90 : tick;
        stats_RollFrame(stats);
    }
    EXPECT_EQ(stats.last[2], 15);
    EXPECT_EQ(stats.peaks[2], 90);
    EXPECT_EQ(stats.running_peaks[2], 0);
}

}  // namespace
