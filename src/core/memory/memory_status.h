// core/memory/memory_status.h
//
// The most and the least memory that the system had left whenever the game looked. Their difference is the
// "Total Memory Used" of a run.
#pragma once

#include <cstdint>

struct MemoryExtremes {
    uint32_t most_physical = 0;
    uint32_t least_physical = 0x80000000;
    uint32_t most_page_file = 0;
    uint32_t least_page_file = 0x80000000;
};

// Takes a sample, and answers the page-file bytes available now.
uint32_t sys_TrackMemoryStatus();
MemoryExtremes sys_MemoryExtremes();
