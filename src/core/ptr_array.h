// core/ptr_array.h
//
// A list that owns its objects, in the run time's memory, with a lock count for whoever is walking it.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

template <class Object>
struct LockedPtrArray {
    std::vector<std::unique_ptr<Object>> elements;
    const void* owner = nullptr;  // of the lock
    int32_t lock_count = 0;
};

// Drops the lock and deletes the objects, the newest first: it may refer to older ones.
template <class Object>
void ptrarray_DeleteAll(LockedPtrArray<Object>& array) {
    while (!array.elements.empty()) array.elements.pop_back();
    array = {};
}
