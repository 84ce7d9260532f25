// core/sort.h
//
// The engine's own quicksort. It is not stable, but where equal keys end up is the same on every machine, which the
// standard library does not promise.
#pragma once

#include <cstddef>
#include <span>
#include <utility>

namespace sort_detail {

// The pivot starts as the first record and changes sides until the two ends meet. Answers its final place.
template <class Compare, class Swap>
ptrdiff_t Partition(ptrdiff_t i, ptrdiff_t j, Compare& compare, Swap& swap) {
    while (true) {
        while (i < j && compare(i, j) < 0) --j;
        if (i == j) return i;
        swap(i++, j);
        while (i < j && compare(j, i) > 0) ++i;
        if (i == j) return i;
        swap(j--, i);
    }
}

template <class Compare, class Swap>
void Sort(ptrdiff_t first, ptrdiff_t last, Compare& compare, Swap& swap) {
    while (first < last) {
        // Only the shorter side is a call, so that a list already in order does not use up the stack.
        const ptrdiff_t pivot = Partition(first, last, compare, swap);
        if (pivot - first < last - pivot) {
            Sort(first, pivot - 1, compare, swap);
            first = pivot + 1;
        } else {
            Sort(pivot + 1, last, compare, swap);
            last = pivot - 1;
        }
    }
}

}  // namespace sort_detail

// compare(a, b) is negative when key a belongs before key b. `data` is empty or as long as `keys`, and moves with them.
template <class Key, class Data, class Compare>
void sys_Sort(std::span<Key> keys, std::span<Data> data, Compare compare) {
    auto compare_at = [&](ptrdiff_t a, ptrdiff_t b) { return compare(keys[a], keys[b]); };
    auto swap_at = [&](ptrdiff_t a, ptrdiff_t b) {
        std::swap(keys[a], keys[b]);
        if (!data.empty()) std::swap(data[a], data[b]);
    };
    sort_detail::Sort(0, std::ssize(keys) - 1, compare_at, swap_at);
}

template <class Key, class Compare>
void sys_Sort(std::span<Key> keys, Compare compare) {
    sys_Sort(keys, std::span<Key>(), compare);
}
