// bench/terrain/patches/patch_bench.cpp
//
// The time that a view of the sample island takes to be chosen and made ready, on a device that draws nothing.
#include <benchmark/benchmark.h>

#include <cmath>

#include "terrain/draw.h"
#include "terrain/ground/terrain_textures.h"
#include "terrain/ground/tile_cache.h"
#include "terrain/patches/patch_cache.h"
#include "terrain/patches/patch_walk.h"
#include "terrain/plants/foliage.h"
#include "tests/support/drawn_ground.h"

namespace {

// A walk round the field, turning all the while: 8 cm and half a degree in a frame.
template <class Work>
void EachFrame(benchmark::State& state, Work work) {
    DrawnGround ground;
    ground.LoadIsland();
    ground.glib.Device().Record(nullptr);
    int frame = 0;
    for (auto _ : state) {
        const double round = ++frame * 0.001;
        ground.LookFrom(Metres(290 + 80 * std::cos(round), -540 + 80 * std::sin(round), 12), {frame * 0.5, -3});
        work();
    }
}

void Choose() {
    static PatchChoice choice;
    polytrn_SelectPatches(polytrn_CameraView(), choice);
}

void PrepareFromNothing() {
    patchcache_InvalidateAll();
    polytrn_InvalidateAllTiles();
    foliage_ResetCellCache();
    polytrn_PrepareFrame(false);
}

BENCHMARK_CAPTURE(EachFrame, TerrainChoosePatches, Choose)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(EachFrame, TerrainBounds, polytrn_UpdateCamera)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(EachFrame, TerrainPrepareWalking, [] { polytrn_PrepareFrame(false); })->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(EachFrame, TerrainPrepareFromNothing, PrepareFromNothing)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(EachFrame, TerrainMakeTextures, polytrn_BuildBlendMaps)->Unit(benchmark::kMillisecond);

}  // namespace
