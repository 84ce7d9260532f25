// bench/yardstick.h
//
// Our way of doing some work beside the plainest way, for the figures that are held to a ratio. The two take turns, so
// that whatever else the machine is doing meets both alike; run one after the other, they differ by several percent
// from that alone.
#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <ctime>
#include <vector>

#include "platform/time.h"

template <class Work>
double MillisecondsOf(Work work) {
    const uint64_t start = pl_PerfCounter();
    work();
    return (pl_PerfCounter() - start) * 1000.0 / kPerfFrequency;
}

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

// Each of the two does the work once and answers the milliseconds that count. Reports the medians.
template <class Ours, class Yardstick>
void CompareWithYardstick(benchmark::State& state, Ours ours, Yardstick yardstick) {
    std::vector<double> our_ms, yardstick_ms, ratios;
    for (auto _ : state) {
        our_ms.push_back(ours());
        yardstick_ms.push_back(yardstick());
        ratios.push_back(our_ms.back() / yardstick_ms.back());
    }
    state.counters["ours_ms"] = MedianOf(our_ms);
    state.counters["yardstick_ms"] = MedianOf(yardstick_ms);
    state.counters["ratio"] = MedianOf(ratios);
}
