// platform/memory.h
//
// The machine's memory: whole regions for the game's heaps, and how much the system has left.
#pragma once

#include <cstddef>
#include <cstdint>

// Page-aligned, readable and writable. Null when the system refuses.
void* pl_ReserveRegion(size_t bytes);
void pl_ReleaseRegion(void* region, size_t bytes);

// In builds with the address sanitizer a touch of poisoned memory stops the program with a report; functions marked
// PL_READS_POISON are exempt. In other builds all this costs nothing.
#ifdef __SANITIZE_ADDRESS__
#define PL_READS_POISON [[gnu::no_sanitize_address]]
void pl_Poison(const void* start, size_t bytes);
void pl_Unpoison(const void* start, size_t bytes);
#else
#define PL_READS_POISON
inline void pl_Poison(const void*, size_t) {}
inline void pl_Unpoison(const void*, size_t) {}
#endif

// In bytes.
struct PlMemoryStatus {
    uint64_t total_physical = 0;
    uint64_t available_physical = 0;
    uint64_t total_commit = 0;  // memory and swap together
    uint64_t available_commit = 0;
};

PlMemoryStatus pl_MemoryStatus();
