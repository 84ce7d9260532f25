// platform/machine.cpp
#include "platform/machine.h"

#include <pwd.h>
#include <sys/utsname.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>

#if defined(__x86_64__)
#include <cpuid.h>
#endif

#include "platform/files.h"

PlCpuLeaf pl_CpuId([[maybe_unused]] uint32_t leaf) {
    PlCpuLeaf answer;
#if defined(__x86_64__)
    __cpuid_count(leaf, 0, answer.eax, answer.ebx, answer.ecx, answer.edx);
#endif
    return answer;
}

PlCaches pl_CacheSizes() {
    const auto kilobytes = [](int name) { return static_cast<int>(std::max(sysconf(name), 0l) >> 10); };
    return {kilobytes(_SC_LEVEL1_ICACHE_SIZE), kilobytes(_SC_LEVEL1_DCACHE_SIZE), kilobytes(_SC_LEVEL2_CACHE_SIZE)};
}

int pl_ProcessorCount() { return std::max(static_cast<int>(sysconf(_SC_NPROCESSORS_ONLN)), 1); }

PlSystemVersion pl_SystemVersion() {
    utsname system = {};
    uname(&system);
    PlSystemVersion version = {.name = system.sysname, .release = system.release};
    std::sscanf(system.release, "%d.%d.%d", &version.major, &version.minor, &version.build);
    return version;
}

PlVolume pl_SystemVolume() {
    std::string identity = pl_ReadTextFile("/etc/machine-id").value_or("");
    if (identity.empty()) {
        utsname system = {};
        uname(&system);
        identity = system.nodename;
    }
    constexpr uint32_t kFnvStart = 2166136261, kFnvPrime = 16777619;
    PlVolume volume = {.serial = kFnvStart};
    for (const char c : identity) volume.serial = (volume.serial ^ static_cast<uint8_t>(c)) * kFnvPrime;
    return volume;
}

std::string pl_UserName() {
    const passwd* user = getpwuid(getuid());
    return user ? user->pw_name : "";
}
