// tests/code/keyed_list_test.cpp
#include "code/keyed_list.h"

#include <gmock/gmock.h>

namespace {

TEST(KeyedList, HoldsEachKeyOnceUpToItsCapacity) {
    KeyedList roster;
    keyedlist_Init(roster, 3);
    EXPECT_EQ(keyedlist_Acquire(roster, 0), nullptr);
    for (const int key : {7, 5, 9}) keyedlist_SetEntry(roster, key, std::string(70, 'n'), "clan" + std::to_string(key));
    EXPECT_EQ(keyedlist_Acquire(roster, 4), nullptr);
    EXPECT_EQ(keyedlist_Acquire(roster, 5), keyedlist_At(roster, 1));
    EXPECT_EQ(keyedlist_FindByText(roster, "CLAN9"), keyedlist_At(roster, 2));
    EXPECT_EQ(keyedlist_FindByName(roster, std::string(64, 'N')), keyedlist_At(roster, 0));
    EXPECT_EQ(keyedlist_At(roster, 3), nullptr);

    std::vector<int> keys;
    for (auto* entry = keyedlist_FindNextAbove(roster, 0); entry; entry = keyedlist_FindNextAbove(roster, entry->key)) {
        keys.push_back(entry->key);
    }
    EXPECT_THAT(keys, testing::ElementsAre(5, 7, 9));

    keyedlist_Init(roster, -2);
    EXPECT_EQ(keyedlist_Acquire(roster, 7), nullptr);
}

// Otherwise a player who joins shows up under the name of one who left.
TEST(KeyedList, TheEntryReleasedLastIsUsedAgainFirstAndEmpty) {
    KeyedList roster;
    keyedlist_Init(roster, 3);
    KeyedEntry* left = keyedlist_SetEntry(roster, 5, "Wren", "GS");
    KeyedEntry* stays = keyedlist_Acquire(roster, 7);
    keyedlist_RemoveKey(roster, 5);
    keyedlist_Release(roster, left);  // twice must not free it twice

    EXPECT_EQ(keyedlist_Acquire(roster, 11), left);
    EXPECT_TRUE(left->name.empty() && left->text.empty());
    EXPECT_NE(keyedlist_Acquire(roster, 12), left);
    EXPECT_EQ(keyedlist_At(roster, 0), stays);

    keyedlist_RemoveAll(roster);
    EXPECT_EQ(keyedlist_Find(roster, 7), nullptr);
    for (const int key : {1, 2, 3}) EXPECT_NE(keyedlist_Acquire(roster, key), nullptr);
}

}  // namespace
