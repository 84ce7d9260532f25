// bench/picture/scene/crowd_bench.cpp
//
// The game's own work for a frame of a crowded island: 300 objects in view, and so many more that are not.
#include <benchmark/benchmark.h>

#include "core/math/geometry.h"
#include "picture/scene/visibility.h"
#include "platform/gfx/device.h"
#include "settings/game_cfg.h"
#include "tests/support/island_view.h"

namespace {

constexpr Placement kEye = EyeAt(255, -620, 30, 90, -8);

struct Share {
    const char* item;
    int in_view, out_of_view;
};

// 3,000 in all, with the people's and the two other pools nearly full.
constexpr Share kShares[] = {
    {"Galesworn Rifleman", 24, 226}, {"Scout Car", 26, 1170}, {"House", 10, 40}, {"Crate", 120, 400}, {"Oak", 120, 505},
};
constexpr int kMarkers = 359;

// Spread evenly over a sector about the eye.
Placement InSector(int number, int count, int first_degree, int degrees, int farthest) {
    const int32_t bearing = math_Degrees(first_degree + number * 37 % degrees);
    const int32_t metres = 30 + number * (farthest - 30) / count;
    return {FixVec3{kEye.pos.x, kEye.pos.y, 0} + math_AlongYaw(bearing, metres * kFixOne), bearing * 7};
}

void CrowdedFrame(benchmark::State& state) {
    const IslandView island(test::Drawing::Recorded, [] { GameCfg.game_res = kMode1280x720; });
    GLib::GetDevice()->Record(nullptr);
    const auto out_of_view = [&](int all) { return all * static_cast<int>(state.range(0)) / 100; };
    for (const Share& share : kShares) {
        for (int i = 0; i < share.in_view; ++i) island.Place(share.item, InSector(i, share.in_view, 60, 60, 180));
        for (int i = 0; i < out_of_view(share.out_of_view); ++i)
            island.Place(share.item, InSector(i, out_of_view(share.out_of_view), 160, 220, 600));
    }
    for (int i = 0; i < out_of_view(kMarkers); ++i) dcb_PoolFindFree(PoolId::kMarkers, Reuse::kNo)->type_index = 1;
    island.Settle();

    for (int frame = 0; frame < 30; ++frame) island.DrawFrame(kEye, 0);
    for (auto _ : state) island.DrawFrame(kEye, 0);
    state.counters["in_view"] =
        static_cast<double>(Visible.hulls.size() + Visible.objects.size() + Visible.persons.size());
}
BENCHMARK(CrowdedFrame)
    ->ArgName("percent_out_of_view")
    ->Arg(50)
    ->Arg(100)
    ->Unit(benchmark::kMillisecond)
    ->Iterations(500);

}  // namespace
