// platform/memory.cpp
#include "platform/memory.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/sysinfo.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "platform/files.h"

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/asan_interface.h>
#endif

namespace {

// What the system's file cache holds can be had too, and only this file says how much of it. 0 when it does not.
// Takes no memory, since a crash report asks as well.
uint64_t AvailableBytes() {
    constexpr char kLabel[] = "MemAvailable:";
    char text[512] = {};
    PlFile(open("/proc/meminfo", O_RDONLY | O_CLOEXEC)).Read({reinterpret_cast<uint8_t*>(text), sizeof text - 1});
    const char* line = std::strstr(text, kLabel);
    return line ? std::strtoull(line + std::strlen(kLabel), nullptr, 10) * 1024 : 0;
}

}  // namespace

void* pl_ReserveRegion(size_t bytes) {
    void* region = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    return region == MAP_FAILED ? nullptr : region;
}

void pl_ReleaseRegion(void* region, size_t bytes) {
    pl_Unpoison(region, bytes);  // the system may hand these addresses out again
    munmap(region, bytes);
}

#ifdef __SANITIZE_ADDRESS__
void pl_Poison(const void* start, size_t bytes) { __asan_poison_memory_region(start, bytes); }
void pl_Unpoison(const void* start, size_t bytes) { __asan_unpoison_memory_region(start, bytes); }
#endif

PlMemoryStatus pl_MemoryStatus() {
    struct sysinfo system;
    if (sysinfo(&system) != 0 || system.totalram == 0) return {};
    const uint64_t unit = system.mem_unit;
    const uint64_t total = system.totalram * unit;
    const uint64_t available = std::min(std::max(AvailableBytes(), system.freeram * unit), total);
    return {.total_physical = total,
            .available_physical = available,
            .total_commit = total + system.totalswap * unit,
            .available_commit = available + system.freeswap * unit};
}
