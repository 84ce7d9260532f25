// core/memory/memory_status.cpp
#include "core/memory/memory_status.h"

#include <algorithm>

#include "platform/memory.h"

namespace {

// Keeps the running extremes of available memory, widened by each sample and handed out as a copy.
MemoryExtremes g_extremes;

}  // namespace

uint64_t sys_TrackMemoryStatus() {
    const PlMemoryStatus now = pl_MemoryStatus();
    // The starting values are 0 for the most and UINT64_MAX for the least, so the first sample
    // replaces both.
    g_extremes = {.most_physical = std::max(g_extremes.most_physical, now.available_physical),
                  .least_physical = std::min(g_extremes.least_physical, now.available_physical),
                  .most_page_file = std::max(g_extremes.most_page_file, now.available_commit),
                  .least_page_file = std::min(g_extremes.least_page_file, now.available_commit)};
    return now.available_commit;
}

MemoryExtremes sys_MemoryExtremes() { return g_extremes; }
