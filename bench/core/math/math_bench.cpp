// bench/core/math/math_bench.cpp
//
// What every moving object pays each tick.
#include <benchmark/benchmark.h>

#include "core/math/math.h"

namespace {

void MatrixFromPlacement(benchmark::State& state) {
    Placement placement = {{1, 2, 3}, 0x20000000, 0x10000000, 0x08000000};
    for (auto _ : state) {
        placement.yaw += 0x01234567;
        benchmark::DoNotOptimize(math_MatFromPlacement(placement));
    }
}
BENCHMARK(MatrixFromPlacement);

}  // namespace
