// bench/terrain/frame_bench.cpp
//
// Whole frames of the island at 1280 x 720. On the device that draws nothing the time is the game's own; the rest of
// a frame on OpenGL is the driver's, and leaving one thing out shows what that thing costs.
#include <benchmark/benchmark.h>

#include "glib/device/ghw.h"
#include "platform/gfx/device.h"
#include "render/context.h"
#include "settings/game_cfg.h"
#include "terrain/patches/patch_cache.h"
#include "terrain/plants/foliage.h"
#include "terrain/sky/env_def.h"
#include "terrain/sky/sky.h"
#include "terrain/water/water.h"
#include "tests/support/island_view.h"

namespace {

using test::Drawing;

// Draws the island again and again from a fixed eye, each time until the device reports the frame
// done, and gives the time with the draws and triangles per frame. A case may first call a
// function that takes one part out of the scene, and its figure is read against the whole frame
// from the same eye. A second benchmark times unloading and loading the island, on either device.
constexpr Placement kOnTheField = EyeAt(246, -520, 12.2, 57);
constexpr Placement kOffTheHarbour = EyeAt(900, -620, 11, 180, 5);

void IslandFrame(benchmark::State& state, Drawing drawing, Placement eye, void (*leave_out)()) {
    const IslandView island(drawing, [] { GameCfg.game_res = kMode1280x720; });
    if (leave_out) leave_out();
    island.Look(eye);
    // A copy, as the device goes on counting. It is taken after Look, so that only the frames of
    // the loop are in the differences.
    const gfx::DeviceStats before = GLib::GetDevice()->Stats();
    for (auto _ : state) {
        island.DrawFrame(eye);
        Ghw::IssueFrameQuery();
        // OpenGL may return from a draw before the work is done, so without this wait the time
        // would be that of handing over commands.
        while (!Ghw::IsFrameQueryDone()) {
        }
    }
    const gfx::DeviceStats& after = GLib::GetDevice()->Stats();
    state.counters["draws"] = {static_cast<double>(after.draws - before.draws), benchmark::Counter::kAvgIterations};
    state.counters["triangles"] = {static_cast<double>(after.primitives - before.primitives),
                                   benchmark::Counter::kAvgIterations};
}

#define FRAME(...) \
    BENCHMARK_CAPTURE(IslandFrame, __VA_ARGS__)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(30)

FRAME(field_game_alone, Drawing::Recorded, kOnTheField, nullptr);
FRAME(field, Drawing::OpenGL, kOnTheField, nullptr);
FRAME(field_without_ground, Drawing::OpenGL, kOnTheField, patchcache_ReleaseAll);
FRAME(field_without_plants, Drawing::OpenGL, kOnTheField, foliage_Release);
FRAME(field_without_sky, Drawing::OpenGL, kOnTheField, sky_Release);
FRAME(field_without_mirror, Drawing::OpenGL, kOnTheField, water_FreeTarget);
FRAME(harbour, Drawing::OpenGL, kOffTheHarbour, nullptr);
FRAME(harbour_without_water, Drawing::OpenGL, kOffTheHarbour, [] { EnvDef.water_level = 0; });

void IslandLoad(benchmark::State& state, Drawing drawing) {
    const IslandView island(drawing);
    for (auto _ : state) {
        // Each round ends with the island loaded, as the next one begins by unloading it.
        island.Unload();
        island.Load();
    }
}
BENCHMARK_CAPTURE(IslandLoad, game_alone, Drawing::Recorded)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(IslandLoad, opengl, Drawing::OpenGL)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
