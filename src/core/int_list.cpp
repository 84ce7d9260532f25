// core/int_list.cpp
#include "core/int_list.h"

#include <algorithm>

bool intlist_Resize(intlist& list, int32_t capacity) {
    if (capacity < 0) return false;
    if (capacity == list.capacity) return true;

    std::unique_ptr<int32_t[]> data(capacity ? new (std::nothrow) int32_t[capacity]() : nullptr);
    if (capacity && !data) return false;
    list.count = std::min(list.count, capacity);
    std::copy_n(list.data.get(), list.count, data.get());
    list.data = std::move(data);
    list.capacity = capacity;
    return true;
}

int32_t* intlist_AddUnique(intlist& list, int32_t key) {
    int32_t* const end = list.data.get() + list.count;
    if (int32_t* const found = std::find(list.data.get(), end, key); found != end) return found;
    if (list.count == list.capacity && !intlist_Resize(list, list.capacity + std::max(list.grow_step, 1)))
        return nullptr;
    list.data[list.count] = key;
    return &list.data[list.count++];
}

std::optional<int32_t> intarray_Get(const intlist& list, int32_t index) {
    if (index < 0 || index >= list.count) return std::nullopt;
    return list.data[index];
}
