// core/memory/mem_buf.h
//
// A named byte buffer that grows in steps as it is written, such as the statistics at the end of a game.
// Its storage is the run time's, not the engine's heaps'. A zero follows the last byte, so that text reads as text.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

struct MemBuf {
    std::unique_ptr<uint8_t[]> data;  // capacity + 1 bytes; null exactly when the capacity is 0
    int32_t capacity = 0;
    int32_t size = 0;    // the furthest that the cursor has been
    int32_t cursor = 0;  // where the next write goes
    int32_t grow_step = 1024;
    char name[32] = {};
};

inline std::span<const uint8_t> membuf_Bytes(const MemBuf& buffer) {
    return {buffer.data.get(), static_cast<size_t>(buffer.size)};
}

// Both empty the buffer.
void membuf_Init(MemBuf& buffer);
void membuf_InitNamed(int32_t grow_step, MemBuf& buffer, const char* name);

// False, and the buffer unchanged, for a negative capacity or without memory.
bool membuf_Resize(MemBuf& buffer, int32_t capacity);

// Writes at the cursor. Answers the number of bytes, or -1 without memory.
int32_t membuf_Append(std::span<const uint8_t> source, MemBuf& buffer);
