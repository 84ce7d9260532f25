// platform/time.cpp
#include "platform/time.h"

#include <atomic>
#include <chrono>
#include <ctime>
#include <fstream>
#include <thread>

namespace {

std::atomic<const PlClock*> g_clock = nullptr;

#if !defined(__x86_64__)
uint64_t ProcessorMhz() {
    uint64_t khz = 0;
    std::ifstream("/sys/devices/system/cpu/cpu0/cpufreq/cpuinfo_max_freq") >> khz;
    return khz >= 1000 ? khz / 1000 : 1000;
}
#endif

}  // namespace

uint32_t pl_Ticks() {
    const PlClock* clock = g_clock;
    return clock ? clock->ticks() : static_cast<uint32_t>(pl_PerfCounter() / (kPerfFrequency / 1000));
}

void pl_Sleep(uint32_t ms) {
    const PlClock* clock = g_clock;
    clock ? clock->sleep(ms) : std::this_thread::sleep_for(std::chrono::milliseconds(ms));
}

void pl_SetClock(const PlClock* clock) { g_clock = clock; }

uint64_t pl_PerfCounter() {
    timespec now{};
    clock_gettime(CLOCK_BOOTTIME, &now);  // it goes on while the machine sleeps: others do not wait meanwhile
    return static_cast<uint64_t>(now.tv_sec) * kPerfFrequency + static_cast<uint64_t>(now.tv_nsec);
}

uint64_t pl_TimeStampCounter() {
#if defined(__x86_64__)
    return __builtin_ia32_rdtsc();
#else
    static const uint64_t mhz = ProcessorMhz();
    return pl_PerfCounter() / 1000 * mhz;
#endif
}

PlDateTime pl_LocalTime() {
    const time_t now = time(nullptr);
    tm local{};
    localtime_r(&now, &local);
    return {local.tm_year + 1900, local.tm_mon + 1, local.tm_mday, local.tm_hour, local.tm_min, local.tm_sec};
}

// Worked out here because the C library takes the time zone's lock even for UTC.
PlDateTime pl_UtcTime() {
    using namespace std::chrono;
    const auto now = floor<seconds>(system_clock::now());
    const auto midnight = floor<days>(now);
    const year_month_day date(midnight);
    const int second = static_cast<int>((now - midnight).count());
    return {static_cast<int>(date.year()),
            static_cast<int>(static_cast<unsigned>(date.month())),
            static_cast<int>(static_cast<unsigned>(date.day())),
            second / 3600,
            second / 60 % 60,
            second % 60};
}
