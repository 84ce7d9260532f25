// bench/session/mission_start_bench.cpp
//
// The sample mission's start from the main menu, its restart, and a second of it, on the device that draws nothing.
// One benchmark measures all three, as the program runs only once in a process.
#include <benchmark/benchmark.h>

#include "platform/time.h"
#include "tests/support/scripted_player.h"

namespace {

void SampleMission(benchmark::State& state) {
    ScriptedPlayer player({.ticks_per_frame = 1});
    player.Launch();
    const auto measure = [&](const char* name, auto act) {
        const uint64_t start = pl_PerfCounter();
        if (!act()) state.SkipWithError(name);
        state.counters[name].flags = benchmark::Counter::kAvgIterations;
        state.counters[name] += static_cast<double>(pl_PerfCounter() - start) * 1000 / kPerfFrequency;
    };
    for (auto _ : state) {
        measure("start_ms", [&] { return player.StartMission(); });
        measure("second_ms", [&] { return player.Wait(Seconds(1)), true; });
        measure("restart_ms", [&] { return player.RestartMission(); });
        measure("leave_ms", [&] { return player.LeaveMission(); });
    }
}
BENCHMARK(SampleMission)->Iterations(10)->Unit(benchmark::kMillisecond);

}  // namespace
