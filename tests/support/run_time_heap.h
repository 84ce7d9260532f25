// tests/support/run_time_heap.h
#pragma once

#include <malloc.h>

#include <cstddef>

extern "C" [[gnu::weak]] size_t __sanitizer_get_current_allocated_bytes();

// The bytes in use outside the game's own heaps. The allocator keeps some at hand, so they differ a little.
inline size_t RunTimeBytes() {
    return __sanitizer_get_current_allocated_bytes ? __sanitizer_get_current_allocated_bytes() : mallinfo2().uordblks;
}
