// tests/support/processor_time.h
#pragma once

#include <algorithm>
#include <ctime>
#include <vector>

// The processor's time of this thread or of the whole program, which a busy machine disturbs less than the clock.
inline double CpuMilliseconds(clockid_t whose) {
    timespec spent;
    clock_gettime(whose, &spent);
    return static_cast<double>(spent.tv_sec) * 1e3 + static_cast<double>(spent.tv_nsec) / 1e6;
}

inline double MedianOf(std::vector<double> values) {
    std::ranges::sort(values);
    return values[values.size() / 2];
}
