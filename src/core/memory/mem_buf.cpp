// core/memory/mem_buf.cpp
#include "core/memory/mem_buf.h"

#include <algorithm>

#include "core/text/strings.h"

// A buffer starts empty, takes bytes at its cursor and enlarges its storage by whole grow steps
// when a write would pass the capacity. Appending relies on resizing, which changes the buffer
// only once the new storage exists.
void membuf_Init(MemBuf& buffer) { buffer = {}; }

void membuf_InitNamed(int32_t grow_step, MemBuf& buffer, const char* name) {
    membuf_Init(buffer);
    // A step of at least 1 keeps the division in membuf_Append valid.
    buffer.grow_step = std::max(grow_step, 1);
    str_CopyN(buffer.name, name);
}

bool membuf_Resize(MemBuf& buffer, int32_t capacity) {
    if (capacity < 0) return false;
    if (capacity == buffer.capacity) return true;

    std::unique_ptr<uint8_t[]> data;
    if (capacity > 0) {
        // The extra byte holds the closing zero, and the new storage starts out zeroed.
        data.reset(new (std::nothrow) uint8_t[static_cast<size_t>(capacity) + 1]());
        if (!data) return false;
        std::copy_n(buffer.data.get(), std::min(capacity, buffer.capacity), data.get());
    }
    buffer.data = std::move(data);
    buffer.capacity = capacity;
    buffer.size = std::min(buffer.size, capacity);
    buffer.cursor = std::min(buffer.cursor, capacity);
    return true;
}

int32_t membuf_Append(std::span<const uint8_t> source, MemBuf& buffer) {
    const int64_t end = buffer.cursor + std::ssize(source);
    if (end > buffer.capacity) {
        // Rounds up to whole steps: with cursor 1000, capacity 1024 and step 1024, 100 bytes end
        // at 1100, so one step gives 2048.
        const int64_t steps = (end - buffer.capacity + buffer.grow_step - 1) / buffer.grow_step;
        const int64_t capacity = buffer.capacity + steps * buffer.grow_step;
        if (capacity > INT32_MAX || !membuf_Resize(buffer, static_cast<int32_t>(capacity))) return -1;
    }
    std::copy(source.begin(), source.end(), buffer.data.get() + buffer.cursor);
    buffer.cursor = static_cast<int32_t>(end);
    // A write that ends inside the old contents keeps the size and the bytes after it.
    if (buffer.cursor > buffer.size) {
        buffer.size = buffer.cursor;
        buffer.data[buffer.size] = 0;
    }
    return static_cast<int32_t>(source.size());
}
