// code/pair_array.h
//
// A ranking: (key, value) pairs up to a fixed capacity, filled once and then sorted by key. The server ranks players
// by score and objects by distance with it. Messages and reports show the order, so each sort keeps its own way of
// ordering equal keys.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

template <typename Value>
struct PairArray {
    struct Pair {
        int32_t key;
        Value value;
    };

    std::vector<Pair> pairs;  // those in use
    size_t capacity = 0;
};

// An empty array with room for that many pairs; a negative capacity counts as 0. Nothing allocates after this.
template <typename Value>
PairArray<Value> pairs_Create(int capacity) {
    PairArray<Value> array;
    array.capacity = static_cast<size_t>(std::max(capacity, 0));
    array.pairs.reserve(array.capacity);
    return array;
}

// The new pair; null when the array is full and the pair was dropped.
template <typename Value>
auto* pairs_Add(PairArray<Value>& array, int32_t key, std::type_identity_t<Value> value) {
    return array.pairs.size() < array.capacity ? &*array.pairs.insert(array.pairs.end(), {key, value}) : nullptr;
}

template <typename Value>
void pairs_Clear(PairArray<Value>& array) {
    array.pairs.clear();
}

// Shell sort. `passes(key, earlier_key)` says whether a pair moves in front of an earlier one.
template <typename Value, typename Passes>
void pairs_ShellSort(PairArray<Value>& array, Passes passes) {
    auto& pairs = array.pairs;
    size_t gap = 1;
    while (gap <= pairs.size() / 9) gap = 3 * gap + 1;

    for (; gap > 0; gap /= 3) {
        for (size_t i = gap; i < pairs.size(); ++i) {
            const auto taken = pairs[i];
            size_t hole = i;
            for (; hole >= gap && passes(taken.key, pairs[hole - gap].key); hole -= gap) {
                pairs[hole] = pairs[hole - gap];
            }
            pairs[hole] = taken;
        }
    }
}

// Compares every pair with every later one, and swaps the two when the later one passes.
template <typename Value, typename Passes>
void pairs_ExchangeSort(PairArray<Value>& array, Passes passes) {
    for (auto earlier = array.pairs.begin(); earlier != array.pairs.end(); ++earlier) {
        for (auto later = earlier + 1; later != array.pairs.end(); ++later) {
            if (passes(later->key, earlier->key)) std::iter_swap(earlier, later);
        }
    }
}

// In a short array, equal keys keep their order when descending and are reversed when ascending.
template <typename Value>
void pairs_SortDescending(PairArray<Value>& array) {
    pairs_ShellSort(array, [](int32_t key, int32_t earlier) { return key > earlier; });
}
template <typename Value>
void pairs_SortAscending(PairArray<Value>& array) {
    pairs_ShellSort(array, [](int32_t key, int32_t earlier) { return key <= earlier; });
}

// Here it is the descending sort that swaps equal keys.
template <typename Value>
void pairs_ExchangeDescending(PairArray<Value>& array) {
    pairs_ExchangeSort(array, [](int32_t key, int32_t earlier) { return key >= earlier; });
}
template <typename Value>
void pairs_ExchangeAscending(PairArray<Value>& array) {
    pairs_ExchangeSort(array, [](int32_t key, int32_t earlier) { return key < earlier; });
}
