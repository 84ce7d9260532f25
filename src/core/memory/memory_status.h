// core/memory/memory_status.h
//
// The most and the least memory that the system had left whenever the game looked. Their difference is the
// "Total Memory Used" of a run.
#pragma once

#include <cstdint>

struct MemoryExtremes {
    uint64_t most_physical = 0;
    uint64_t least_physical = UINT64_MAX;
    uint64_t most_page_file = 0;
    uint64_t least_page_file = UINT64_MAX;
};

// Takes a sample, and answers the page-file bytes available now.
uint64_t sys_TrackMemoryStatus();
MemoryExtremes sys_MemoryExtremes();
