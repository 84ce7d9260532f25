// core/machine/cpu_info.h
//
// The machine that the game runs on: processor, memory and operating system.
#pragma once

#include <cstdint>
#include <string>

#include "core/machine/cpu_cache.h"
#include "platform/machine.h"
#include "platform/memory.h"

// Of a processor that is neither "GenuineIntel" nor "AuthenticAMD" only the vendor is known.
struct CpuInfo {
    std::string vendor;
    int type = 0;
    int family = 0;
    int model = 0;
    int stepping = 0;
    bool mmx = false;
    bool amd_3dnow = false;
    bool sse = false;
    bool serial_number = false;  // it has one; nobody reads that
    bool cache_known = false;
    CpuCacheSizes cache;

    int processors = 0;
    PlMemoryStatus memory;  // what the game calls the page file is the commit memory
    PlSystemVersion system;
};

// `cpu_id` answers for the processor.
CpuInfo sys_DetectCpu(PlCpuLeaf (*cpu_id)(uint32_t leaf) = pl_CpuId);

// The text of the "System Information" box.
std::string sys_DescribeSystem(const CpuInfo& info);
