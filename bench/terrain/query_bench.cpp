// bench/terrain/query_bench.cpp
//
// Queries on the sample island, at places scattered over all of it, beside a bare array read at the same places.
#include <benchmark/benchmark.h>

#include "core/random.h"
#include "terrain/load.h"
#include "terrain/query.h"
#include "tests/support/test_terrain.h"

namespace {

template <class Query>
void Ask(benchmark::State& state, Query query) {
    const SampleIsland island;
    uint32_t seed = 0x1A10101A;
    std::vector<FixVec3> places(4096);
    for (FixVec3& place : places) place = {math_RandStep(seed) << 10, -(math_RandStep(seed) << 10), 0};
    for (auto _ : state) {
        for (const FixVec3 place : places) benchmark::DoNotOptimize(query(place));
    }
    state.SetItemsProcessed(state.iterations() * std::ssize(places));
}

// High above the ground, so that every step of the 500 m is taken.
template <GroundTrace (*Trace)(FixVec3, FixVec3)>
GroundTrace Over500Metres(FixVec3 middle) {
    return Trace(middle + Metres(-200, -150, 100), middle + Metres(200, 150, 100));
}

BENCHMARK_CAPTURE(Ask, TerrainArrayRead, [](FixVec3 p) { return polytrn_Sample({-p.y >> 16, p.x >> 16}); });
BENCHMARK_CAPTURE(Ask, TerrainHeight, [](FixVec3 p) { return polytrn_GetHeight(p.x, p.y); });
BENCHMARK_CAPTURE(Ask, TerrainHeightInterp, [](FixVec3 p) { return polytrn_GetHeightInterp(p.x, p.y); });
BENCHMARK_CAPTURE(Ask, TerrainSlope, [](FixVec3 p) { return polytrn_GetSlope(p.x, p.y); });
BENCHMARK_CAPTURE(Ask, TerrainCoarseSegment, Over500Metres<polytrn_RayHit>);
BENCHMARK_CAPTURE(Ask, TerrainFineSegment, Over500Metres<polytrn_LineOfSight>);

void TerrainLoadGround(benchmark::State& state) {
    const SampleIsland island;
    for (auto _ : state) {
        polytrn_LoadDef({"isle1"});
        polytrn_Load(0);
    }
}
BENCHMARK(TerrainLoadGround)->Unit(benchmark::kMillisecond);

}  // namespace
