// bench/yardstick.h
//
// Our way of doing some work beside the plainest way, for the figures that are held to a ratio. The two take turns, so
// that whatever else the machine is doing meets both alike; run one after the other, they differ by several percent
// from that alone.
#pragma once

#include <benchmark/benchmark.h>

#include <vector>

#include "platform/time.h"
#include "tests/support/processor_time.h"

template <class Work>
double MillisecondsOf(Work work) {
    const uint64_t start = pl_PerfCounter();
    work();
    return (pl_PerfCounter() - start) * 1000.0 / kPerfFrequency;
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
