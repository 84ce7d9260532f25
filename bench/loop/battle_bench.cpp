// bench/loop/battle_bench.cpp
//
// A tick of the whole game in a full battle. It takes less than 1 ms in the median and 4 ms at worst in a thousand,
// and about twice what half the battle takes: a little less when that stands as close together, a little more when it
// has the same ground, as each round then passes half as many people and things. The time is the processor's, so that a
// busy machine disturbs it little.
//
// `digest` follows from where everything ends up: a change that only makes the game faster leaves it as it is.
#include <benchmark/benchmark.h>

#include "bench/yardstick.h"
#include "tests/support/battle.h"

namespace {

constexpr int kTicks = 4000;
constexpr size_t kTicksPerFrame = 2;

void BattleTick(benchmark::State& state, const BattleSize& size) {
    Battle battle(size);
    std::vector<double> ticks;
    for (auto _ : state) {
        battle.Prepare();
        const double start = CpuMilliseconds(CLOCK_THREAD_CPUTIME_ID);
        battle.Tick();
        ticks.push_back(CpuMilliseconds(CLOCK_THREAD_CPUTIME_ID) - start);
        if (ticks.size() % kTicksPerFrame == 0) battle.Draw();
    }
    std::ranges::sort(ticks);
    state.counters["median_ms"] = MedianOf(ticks);
    state.counters["worst_in_1000_ms"] = ticks[ticks.size() - 1 - ticks.size() / 1000];
    state.counters["objects"] = battle.Objects();
    state.counters["digest"] = battle.Digest();
}

// Each has a name of its own, as the program runs only once in a process.
BENCHMARK_CAPTURE(BattleTick, full, BattleSize())
    ->Name("BattleTick")
    ->Iterations(kTicks)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(BattleTick, half, BattleSize().Half())
    ->Name("HalfBattleTick")
    ->Iterations(kTicks)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(BattleTick, half_as_close, BattleSize().HalfAsClose())
    ->Name("HalfBattleAsCloseTick")
    ->Iterations(kTicks)
    ->Unit(benchmark::kMillisecond);

}  // namespace
