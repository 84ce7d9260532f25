// tests/code/pair_array_test.cpp
#include "code/pair_array.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// Each key is a digit; the answer spells the pairs by the letters of their first places.
std::string Sorted(std::string_view keys, void (*sort)(PairArray<char>&)) {
    auto array = pairs_Create<char>(static_cast<int>(keys.size()));
    for (size_t i = 0; i < keys.size(); ++i) pairs_Add(array, keys[i] - '0', static_cast<char>('a' + i));
    sort(array);

    std::string order;
    for (const auto& pair : array.pairs) order += pair.value;
    return order;
}

// Players with equal scores are listed in this order.
TEST(PairArray, EachSortKeepsItsOwnOrderOfEqualKeys) {
    EXPECT_EQ(Sorted("3919", pairs_SortDescending), "bdac");
    EXPECT_EQ(Sorted("3919", pairs_SortAscending), "cadb");
    EXPECT_EQ(Sorted("3919", pairs_ExchangeDescending), "dbac");
    EXPECT_EQ(Sorted("3919", pairs_ExchangeAscending), "cabd");
    EXPECT_EQ(Sorted("", pairs_SortAscending), "");

    // From 9 pairs on, a pass with a gap of 4 comes first and carries equal keys past each other.
    EXPECT_EQ(Sorted("01001000", pairs_SortDescending), "beacdfgh");
    EXPECT_EQ(Sorted("010010000", pairs_SortDescending), "ebcdafghi");
}

TEST(PairArray, DropsPairsBeyondItsCapacity) {
    auto array = pairs_Create<int>(1);
    EXPECT_EQ(pairs_Add(array, 4, 40)->value, 40);
    EXPECT_EQ(pairs_Add(array, 5, 50), nullptr);
    pairs_Clear(array);
    EXPECT_NE(pairs_Add(array, 5, 50), nullptr);

    auto none = pairs_Create<int>(-3);
    EXPECT_EQ(pairs_Add(none, 1, 1), nullptr);
}

}  // namespace
