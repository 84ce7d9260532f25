// bench/hud/frame_bench.cpp
//
// The head-up display's own work in a frame, with a hundred cars on the radar, on the device that draws nothing.
// The program runs only once in a process: run this benchmark by itself.
#include <benchmark/benchmark.h>

#include "core/text/text.h"
#include "hud/hud.h"
#include "platform/gfx/device.h"
#include "tests/support/mission_text.h"
#include "tests/support/scripted_player.h"

namespace {

void HudFrame(benchmark::State& state) {
    std::string mission = "terrain isle1\nstart 400 -560\nweapon WPN_CARBINE\ngoal \"Far\" 400 -300 radius 5\n";
    for (int i = 0; i < 100; ++i)
        mission += text_Format("place \"Scout Car\" %d %d\n", {i % 10 * 20 + 310, i / 10 * 20 - 650});
    ScriptedPlayer player;
    PutMission(player.Folder(), "lot", mission);
    if (!player.StartMission("lot.bms")) return state.SkipWithError("the mission does not start");
    player.Wait(Seconds(1));

    const uint64_t draws_before = GLib::GetDevice()->Stats().draws;
    for (auto _ : state) hud_Draw();
    state.counters["draws"] = benchmark::Counter(static_cast<double>(GLib::GetDevice()->Stats().draws - draws_before),
                                                 benchmark::Counter::kAvgIterations);
}
BENCHMARK(HudFrame)->Iterations(2000)->Unit(benchmark::kMicrosecond);

}  // namespace
