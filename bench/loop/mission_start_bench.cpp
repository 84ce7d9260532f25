// bench/loop/mission_start_bench.cpp
//
// The sample mission's start from the main menu, its restart, and a second of it, on the device that draws nothing: how
// much of the processor's time they take, which a busy machine changes little.
// One benchmark measures all three, as the program runs only once in a process.
#include <benchmark/benchmark.h>

#include <map>

#include "tests/support/processor_time.h"
#include "tests/support/scripted_player.h"

namespace {

void SampleMission(benchmark::State& state) {
    ScriptedPlayer player({.ticks_per_frame = 1});
    player.Launch();
    std::map<const char*, std::vector<double>> spent;
    const auto measure = [&](const char* name, auto act) {
        const double before = CpuMilliseconds(CLOCK_PROCESS_CPUTIME_ID);
        if (!act()) state.SkipWithError(name);
        spent[name].push_back(CpuMilliseconds(CLOCK_PROCESS_CPUTIME_ID) - before);
    };
    for (auto _ : state) {
        measure("start_ms", [&] { return player.StartMission(); });
        measure("second_ms", [&] { return player.Wait(Seconds(1)), true; });
        measure("restart_ms", [&] { return player.RestartMission(); });
        measure("leave_ms", [&] { return player.LeaveMission(); });
    }
    for (const auto& [name, times] : spent) state.counters[name] = MedianOf(times);
}
BENCHMARK(SampleMission)->Iterations(10)->Unit(benchmark::kMillisecond);

}  // namespace
