// bench/loop/frame_bench.cpp
//
// Frames of the running game at 1280 x 720 on OpenGL, with the settings that it comes with and with the lowest. On a
// machine without a graphics card all its cores draw: `cpu_ms` is what they spend together on the quickest frame, and
// `game_thread_ms` the part of it that no other core can take over.
#include <benchmark/benchmark.h>

#include "bench/yardstick.h"
#include "core/state.h"
#include "glib/device/ghw.h"
#include "glib/glib.h"
#include "menus/menu.h"
#include "platform/gfx/device.h"
#include "tests/support/battle.h"
#include "tests/support/mission_text.h"

namespace {

// AsFrames fixes the iterations at this number, and Measure divides by it to get draws and
// triangles for one frame, so both have to go on using the same constant.
constexpr int kFrames = 60;

enum class Settings { kShipped, kLowest };

// The raw string opens with a line break, so that its first setting starts on a line of its own
// when Choose appends it, even if game.cfg does not end with one.
constexpr const char* kLowestSettings = R"(
terrain_polydetail   = 0
terrain_texdetail    = 0
object_polydetail    = 0
object_texdetail     = 0
water_quality        = 1
shadow_quality       = 0
particle_density     = 0
texfilter_level      = 0
fbeffects_level      = 0
shader_usage_level   = 0
)";

// The player starts only 2.5 from the helicopter, at -690 against -687.5, so that CockpitFrame can
// put him into it without a walk.
constexpr const char* kAirfield = R"(
terrain isle1
include isle1.scenery
start 262 -690 heading 0
place "Light Helicopter" 262 -687.5 heading 0 above 1.3
)";

// Waits until the device reports the frame's query as done. Without the wait, the time would cover
// little more than handing over the commands, and work left from one frame would fall into the
// next one's time.
void DrawFrame() {
    Menu.redraw = true;
    state_Current->draw();
    Ghw::IssueFrameQuery();
    while (!Ghw::IsFrameQueryDone()) {
    }
}

// Three frames and the picture come before the first reading, so that what is done only for the
// first frames stays out of the times and the counters.
void Measure(benchmark::State& state, ScriptedPlayer& player, const char* picture) {
    for (int i = 0; i < 3; ++i) DrawFrame();
    player.Picture(picture);

    std::vector<double> frame, all_threads, game_thread;
    // This has to be a copy: a reference to counters that the device goes on raising would make
    // every difference below zero.
    const gfx::DeviceStats before = GLib::GetDevice()->Stats();
    for (auto _ : state) {
        // The process's clock is read first and last, around the thread's. What all threads spent
        // on a frame therefore includes what the game's thread spent on it.
        const double all_before = CpuMilliseconds(CLOCK_PROCESS_CPUTIME_ID);
        const double own_before = CpuMilliseconds(CLOCK_THREAD_CPUTIME_ID);
        frame.push_back(MillisecondsOf(DrawFrame));
        game_thread.push_back(CpuMilliseconds(CLOCK_THREAD_CPUTIME_ID) - own_before);
        all_threads.push_back(CpuMilliseconds(CLOCK_PROCESS_CPUTIME_ID) - all_before);
    }
    const gfx::DeviceStats& after = GLib::GetDevice()->Stats();
    state.counters["median_ms"] = MedianOf(frame);
    // Each minimum is sought by itself, so the two may come from different frames.
    state.counters["cpu_ms"] = std::ranges::min(all_threads);
    state.counters["game_thread_ms"] = std::ranges::min(game_thread);
    // Only the frames of the loop lie between the two readings: 30,000 draws in 60 frames give
    // 500.
    state.counters["draws"] = static_cast<double>(after.draws - before.draws) / kFrames;
    state.counters["triangles"] = static_cast<double>(after.primitives - before.primitives) / kFrames;
}

// Has to come before the mission starts, as it works through the file in the player's folder. With
// kShipped the file stays as it is.
void Choose(const ScriptedPlayer& player, Settings settings) {
    const SampleGame& folder = player.Folder();
    if (settings == Settings::kLowest) folder.PutText("game.cfg", folder.Read("game.cfg") + kLowestSettings);
}

void MenuFrame(benchmark::State& state) {
    ScriptedPlayer player({.opengl = true});
    player.Launch();
    player.Wait(Seconds(1));
    Measure(state, player, "frame_menu");
}

void BeachFrame(benchmark::State& state, Settings settings) {
    ScriptedPlayer player({.opengl = true});
    Choose(player, settings);
    if (!player.StartMission()) return state.SkipWithError("the mission does not start");
    player.Wait(Seconds(1));
    Measure(state, player, settings == Settings::kLowest ? "frame_beach_lowest" : "frame_beach");
}

void CockpitFrame(benchmark::State& state, Settings settings) {
    ScriptedPlayer player({.opengl = true});
    Choose(player, settings);
    PutMission(player.Folder(), "airfield", kAirfield);
    if (!player.StartMission("airfield.bms")) return state.SkipWithError("the mission does not start");
    player.Press('G');
    player.Wait(Seconds(3));
    // Without this check a failed boarding would go unnoticed, and the view from outside would be
    // measured under the cockpit's name.
    if (!player.Soldier().controlled) return state.SkipWithError("he did not get in");
    Measure(state, player, settings == Settings::kLowest ? "frame_cockpit_lowest" : "frame_cockpit");
}

void BattleFrame(benchmark::State& state) {
    Battle battle({}, {.opengl = true});
    battle.player.Face(0);
    Measure(state, battle.player, "frame_battle");
}

// Real time is what counts here, as the benchmark library by default goes by the processor time of
// the calling thread and would miss what other threads draw.
void AsFrames(benchmark::internal::Benchmark* bench) {
    bench->Iterations(kFrames)->Unit(benchmark::kMillisecond)->UseRealTime();
}

// Each has a name of its own, as the program runs only once in a process.
BENCHMARK(MenuFrame)->Apply(AsFrames);
BENCHMARK(BattleFrame)->Apply(AsFrames);
BENCHMARK_CAPTURE(BeachFrame, shipped, Settings::kShipped)->Name("BeachFrame")->Apply(AsFrames);
BENCHMARK_CAPTURE(BeachFrame, lowest, Settings::kLowest)->Name("BeachFrameLowest")->Apply(AsFrames);
BENCHMARK_CAPTURE(CockpitFrame, shipped, Settings::kShipped)->Name("CockpitFrame")->Apply(AsFrames);
BENCHMARK_CAPTURE(CockpitFrame, lowest, Settings::kLowest)->Name("CockpitFrameLowest")->Apply(AsFrames);

}  // namespace
