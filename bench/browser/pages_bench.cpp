// bench/browser/pages_bench.cpp
//
// What the menus cost the player, on the device that draws nothing, with their pictures and fonts loaded.
#include <benchmark/benchmark.h>

#include "core/files/file.h"
#include "tests/support/page_player.h"

namespace {

// The device would keep a record of all draws.
void StopRecording(const PagePlayer& page) { page.glib.Device().Record(nullptr); }

// The largest page of the sample game, with all its screens.
void BuildPage(benchmark::State& state) {
    PagePlayer page("", {.sample_game = true});
    StopRecording(page);
    const MemBytes file = file_Load("main.mnu");
    page->LoadPageText(AsText(file));  // with its pictures and fonts
    for (auto _ : state) benchmark::DoNotOptimize(page->LoadPageText(AsText(file)));
    state.counters["bytes"] = static_cast<double>(file.size());
}
BENCHMARK(BuildPage)->Iterations(50)->Unit(benchmark::kMillisecond);

void UpdateAndDrawPage(benchmark::State& state) {
    PagePlayer page("", {.sample_game = true});
    page->LoadPage("main.mnu", "OPTIONS");
    page->SetScreen("OPTIONS");
    page.MoveTo({400, 300});
    StopRecording(page);
    for (auto _ : state) {
        page->Update();
        page->Draw();
    }
}
BENCHMARK(UpdateAndDrawPage)->Unit(benchmark::kMicrosecond);

}  // namespace
