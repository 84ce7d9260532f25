// core/machine/cpu_info.cpp
#include "core/machine/cpu_info.h"

#include <cstring>

#include "core/text/text.h"

namespace {

using CpuId = PlCpuLeaf (*)(uint32_t leaf);

enum Leaf : uint32_t {
    kLeafVendor = 0,  // eax: the highest standard leaf
    kLeafModel = 1,
    kLeafCacheDescriptors = 2,
    kLeafHighestExtended = 0x80000000,
    kLeafExtendedFeatures = 0x80000001,
    kLeafL1Cache = 0x80000005,
    kLeafL2Cache = 0x80000006,
};

int Bits(uint32_t word, int lowest, int count) { return static_cast<int>((word >> lowest) & ((1u << count) - 1)); }

std::string VendorOf(const PlCpuLeaf& leaf) {
    const uint32_t words[] = {leaf.ebx, leaf.edx, leaf.ecx};
    char text[sizeof words + 1] = {};
    std::memcpy(text, words, sizeof words);
    return text;
}

void ReadModel(CpuInfo& info, CpuId cpu_id) {
    const PlCpuLeaf leaf = cpu_id(kLeafModel);
    info.type = Bits(leaf.eax, 12, 2);
    info.family = Bits(leaf.eax, 8, 4);
    info.model = Bits(leaf.eax, 4, 4);
    info.stepping = Bits(leaf.eax, 0, 4);
    info.serial_number = Bits(leaf.edx, 18, 1);
    info.mmx = Bits(leaf.edx, 23, 1);
    info.sse = Bits(leaf.edx, 25, 1);
}

void ReadIntel(CpuInfo& info, CpuId cpu_id) {
    ReadModel(info, cpu_id);
    if (cpu_id(kLeafVendor).eax < kLeafCacheDescriptors) return;
    info.cache_known = true;

    // The lowest byte is no descriptor: it says how often the leaf must be asked.
    for (int asked = 0, needed = 1; asked < needed; ++asked) {
        const PlCpuLeaf leaf = cpu_id(kLeafCacheDescriptors);
        if (asked == 0) needed = Bits(leaf.eax, 0, 8);
        for (const uint32_t descriptors : {leaf.eax & ~0xFFu, leaf.ebx, leaf.ecx, leaf.edx}) {
            info.cache = sys_DecodeCacheDescriptors(info.cache, descriptors);
        }
    }
    // Later processors have descriptors that the table lacks.
    if (info.cache.l1_data_kb == 0 && info.cache.l2_kb == 0) {
        const PlCaches caches = pl_CacheSizes();
        info.cache = {caches.l1_code, caches.l1_data, caches.l2};
    }
}

void ReadAmd(CpuInfo& info, CpuId cpu_id) {
    ReadModel(info, cpu_id);
    info.amd_3dnow = Bits(cpu_id(kLeafExtendedFeatures).edx, 31, 1);
    info.cache_known = true;
    const PlCpuLeaf l1 = cpu_id(kLeafL1Cache);
    info.cache.l1_data_kb = Bits(l1.ecx, 24, 8);
    info.cache.l1_code_kb = Bits(l1.edx, 24, 8);
    if (cpu_id(kLeafHighestExtended).eax >= kLeafL2Cache) info.cache.l2_kb = Bits(cpu_id(kLeafL2Cache).ecx, 16, 16);
}

std::string DescribeCache(const CpuInfo& info) {
    if (!info.cache_known) return "chip cache: unknown";
    return text_Format("L1 chip cache: %iK/%iK (code/data)\nL2 chip cache: %iK",
                       {info.cache.l1_code_kb, info.cache.l1_data_kb, info.cache.l2_kb});
}

}  // namespace

CpuInfo sys_DetectCpu(CpuId cpu_id) {
    CpuInfo info;
    info.vendor = VendorOf(cpu_id(kLeafVendor));
    if (info.vendor == "GenuineIntel") ReadIntel(info, cpu_id);
    if (info.vendor == "AuthenticAMD") ReadAmd(info, cpu_id);
    info.processors = pl_ProcessorCount();
    info.memory = pl_MemoryStatus();
    info.system = pl_SystemVersion();
    return info;
}

std::string sys_DescribeSystem(const CpuInfo& info) {
    const PlMemoryStatus& memory = info.memory;
    return text_Format("OS: %s %i.%i, %s\n",
                       {info.system.name, info.system.major, info.system.minor, info.system.release}) +
           text_Format("Num CPU's: %i\nCPU Vendor: %s\n", {info.processors, info.vendor}) +
           text_Format("CPU type/family/model/stepping: %i/%i/%i/%i\n",
                       {info.type, info.family, info.model, info.stepping}) +
           DescribeCache(info) + text_Format("\nMMX/3DNow/SIMD: %i/%i/%i\n", {info.mmx, info.amd_3dnow, info.sse}) +
           text_Format("Physical Mem: %iK\n  Available: %iK\n",
                       {memory.total_physical >> 10, memory.available_physical >> 10}) +
           text_Format("Page File Mem: %iK\n  Available: %iK",
                       {memory.total_commit >> 10, memory.available_commit >> 10});
}
