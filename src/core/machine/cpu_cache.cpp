// core/machine/cpu_cache.cpp
#include "core/machine/cpu_cache.h"

namespace {

constexpr uint32_t kHoldsNoDescriptors = 0x80000000;

struct CacheDescriptor {
    uint8_t byte;
    int CpuCacheSizes::*cache;
    int kilobytes;
};

constexpr CacheDescriptor kDescriptors[] = {
    {0x06, &CpuCacheSizes::l1_code_kb, 8}, {0x08, &CpuCacheSizes::l1_code_kb, 16},
    {0x0A, &CpuCacheSizes::l1_data_kb, 8}, {0x0C, &CpuCacheSizes::l1_data_kb, 16},
    {0x40, &CpuCacheSizes::l2_kb, 0},      {0x41, &CpuCacheSizes::l2_kb, 128},
    {0x42, &CpuCacheSizes::l2_kb, 256},    {0x43, &CpuCacheSizes::l2_kb, 512},
    {0x44, &CpuCacheSizes::l2_kb, 1024},   {0x45, &CpuCacheSizes::l2_kb, 2048},
};

}  // namespace

CpuCacheSizes sys_DecodeCacheDescriptors(CpuCacheSizes known, uint32_t descriptors) {
    if (descriptors & kHoldsNoDescriptors) return known;
    for (; descriptors != 0; descriptors >>= 8) {
        for (const CacheDescriptor& row : kDescriptors) {
            if (row.byte == (descriptors & 0xFF)) known.*row.cache = row.kilobytes;
        }
    }
    return known;
}
