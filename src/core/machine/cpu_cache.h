// core/machine/cpu_cache.h
//
// The cache sizes that a processor reports as descriptor bytes, four to a register.
#pragma once

#include <cstdint>

struct CpuCacheSizes {
    int l1_code_kb = 0;
    int l1_data_kb = 0;
    int l2_kb = 0;
};

// The sizes known so far, with what this register adds. A later byte overrides an earlier one.
CpuCacheSizes sys_DecodeCacheDescriptors(CpuCacheSizes known, uint32_t descriptors);
