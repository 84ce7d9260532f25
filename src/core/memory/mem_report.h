// core/memory/mem_report.h
//
// What the main heap holds, a block at a time.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

struct MemBlockInfo {
    uint32_t size;
    std::string_view name;  // "free" for one that nobody holds
};

// Blocks in address order, from the one of that number on.
std::vector<MemBlockInfo> mem_ListBlocks(int first, int count);
