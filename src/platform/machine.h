// platform/machine.h
//
// What the machine says about itself: its processor and its operating system.
#pragma once

#include <cstdint>
#include <string>

struct PlCpuLeaf {
    uint32_t eax = 0, ebx = 0, ecx = 0, edx = 0;
};

// One leaf of the processor's identification. Zeros on a processor that has none.
PlCpuLeaf pl_CpuId(uint32_t leaf);

int pl_ProcessorCount();

// In kilobytes; 0 where the system does not tell.
struct PlCaches {
    int l1_code = 0, l1_data = 0, l2 = 0;
};
PlCaches pl_CacheSizes();

struct PlSystemVersion {
    std::string name;  // "Linux"
    int major = 0;
    int minor = 0;
    int build = 0;
    std::string release;  // in full: "6.1.0-18-amd64"
};

PlSystemVersion pl_SystemVersion();

// The volume that the system lies on, as far as it tells one machine from another.
struct PlVolume {
    uint32_t serial = 0;
    uint32_t longest_name = 255;
    uint32_t flags = 0;
    std::string name;
    std::string file_system;
};
PlVolume pl_SystemVolume();

// The name that the user is logged in under; empty when the system does not tell.
std::string pl_UserName();
