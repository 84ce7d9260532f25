// tests/core/containers_test.cpp
#include "core/containers.h"

#include <gmock/gmock.h>

#include "tests/support/scratch_folder.h"

namespace {

template <class Record>
std::vector<Record> Contents(const DynList<Record>& list) {
    return {list.begin(), list.end()};
}

TEST(Containers, DoubleTheirRoomAndKeepTheirOrder) {
    const size_t heap_before = HeapBytesInUse();
    {
        int objects[5];
        TDynArray<int> list, copy;
        for (int& object : objects) list.AddUnique(&object);
        EXPECT_EQ(list.AddUnique(&objects[2]), 2);
        EXPECT_EQ(list.Capacity(), 8);
        ASSERT_TRUE(copy.CopyFrom(list));
        list.Remove(&objects[1]);
        list.Remove(nullptr);
        EXPECT_THAT(Contents(list), testing::ElementsAre(objects, objects + 2, objects + 3, objects + 4));
        EXPECT_EQ(copy.Count(), 5);
    }
    EXPECT_EQ(HeapBytesInUse(), heap_before);
}

TEST(Containers, AFullHeapLeavesAnEmptyListThatStillWorks) {
    DynList<uint16_t> list;
    const uint16_t keys[] = {7, 8, 9};
    ASSERT_TRUE(list.Append(keys));
    EXPECT_EQ(list.Capacity(), 3);

    mem_SelectTempHeap();
    EXPECT_FALSE(list.Append(std::vector<uint16_t>(kTempHeapBytes)));
    mem_RestoreHeap();
    EXPECT_EQ(list.Count(), 0);
    EXPECT_EQ(list.Add(5), 0);
    EXPECT_THAT(Contents(list), testing::ElementsAre(5));
}

}  // namespace
