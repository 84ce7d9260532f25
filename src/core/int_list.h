// core/int_list.h
//
// A list of different integers in the order of their arrival, growing in steps. Its storage is the run time's.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>

struct intlist {
    int32_t grow_step = 8;
    int32_t capacity = 0;
    int32_t count = 0;
    std::unique_ptr<int32_t[]> data;
};

// Drops what no longer fits. False, and the list unchanged, for a negative capacity or without memory.
bool intlist_Resize(intlist& list, int32_t capacity);

// The key's element, appended when it is new. Null without memory.
int32_t* intlist_AddUnique(intlist& list, int32_t key);

// Nothing for an index outside the list.
std::optional<int32_t> intarray_Get(const intlist& list, int32_t index);
