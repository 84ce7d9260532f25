// tests/core/containers_test.cpp
#include "core/containers.h"

#include <gmock/gmock.h>

#include "code/weapons/gun_groups.h"
#include "core/ptr_array.h"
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

TEST(Containers, AnOwningArrayDeletesItsNewestObjectFirst) {
    static std::string deleted;
    struct Object {
        char name;
        ~Object() { deleted += name; }
    };
    LockedPtrArray<Object> array = {.owner = this, .lock_count = 2};
    for (const char name : {'a', 'b', 'c'}) array.elements.emplace_back(new Object{name});
    ptrarray_DeleteAll(array);
    EXPECT_EQ(deleted, "cba");
    EXPECT_THAT(array, testing::FieldsAre(testing::IsEmpty(), nullptr, 0));
}

// A server goes through thousands of missions.
TEST(GunGroups, AClearedMissionLeavesNoNumberTakenAndNoMemoryBehind) {
    const size_t heap_before = HeapBytesInUse();
    for (const int number : {1, 255}) {
        GunGroups[number].in_use = true;
        GunGroups[number].members.Add(nullptr);
    }
    mission_FreeSlotTable(GunGroups);
    EXPECT_TRUE(std::ranges::none_of(GunGroups, &GunGroup::in_use));
    EXPECT_EQ(HeapBytesInUse(), heap_before);
}

}  // namespace
