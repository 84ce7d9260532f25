// bench/mission/mission_bench.cpp
#include <benchmark/benchmark.h>

#include "code/items/itemdef.h"
#include "core/files/seeds.h"
#include "mission/events/events.h"
#include "mission/groups.h"
#include "mission/mission.h"
#include "mission/script/values.h"
#include "mission/script/wac.h"
#include "netgame/net_game.h"
#include "tests/support/mission_text.h"
#include "tests/support/object_pools.h"

namespace {

// Every pool full, and 400 events that wait.
std::string FullMission() {
    // Nothing is placed beyond x = 1199, so nobody stands in this area and the events that ask
    // about it keep waiting.
    std::string text = "flat 10\narea far 2000 2000 2010 2010\n";
    const std::pair<const char*, int> lists[] = {
        {"\"Scout Car\"", 1200}, {"House", 1200}, {"\"Capture Zone\"", 768}, {"\"Guard Rifleman\"", 256}};
    for (const auto& [item, count] : lists) {
        // The groups go round from 0 to 63, so each list adds to group 5: the 256 riflemen give it
        // numbers 5, 69, 133 and 197.
        for (int i = 0; i < count; ++i)
            text +=
                std::string("place ") + item + " " + std::to_string(i) + " 0 group " + std::to_string(i % 64) + "\n";
    }
    // Every eighth event asks about the area, 50 in all; the other 350 ask whether the group is
    // dead.
    for (int i = 0; i < 400; ++i) text += i % 8 ? "when group 5 dead do win\n" : "when group 5 in far do win\n";
    return text;
}

// Loads a mission as the host and clears it away again. The items are loaded before the mission
// that names them, and freed after it. The folder and the pools are members, so they exist before
// the constructor's body runs and outlast the destructor's.
struct HostedMission {
    explicit HostedMission(std::string_view text, std::string_view script = "") {
        item_LoadAll("items.def", kTextSeed);
        PutMission(folder, "bench", text, script);
        NetGame.is_host = true;
        mission_Load("bench.bms", false);
        wac_Load(false);
    }
    ~HostedMission() {
        wac_CloseScript();
        mission_Clear();
        item_FreeAll();
        NetGame = {};
    }

    SampleGame folder;
    ObjectPools pools;
};

void LoadMissionWithFullPools(benchmark::State& state) {
    // The constructor has already loaded the mission once, so the first measured load replaces a
    // full one just as the later ones do.
    const HostedMission mission(FullMission());
    for (auto _ : state) {
        if (!mission_Open("bench.bms", false) || !mission_Load("bench.bms", false)) state.SkipWithError("not loaded");
    }
}
BENCHMARK(LoadMissionWithFullPools)->Unit(benchmark::kMillisecond);

void TickOfEventsWithFullPools(benchmark::State& state) {
    const HostedMission mission(FullMission());
    // Leaves group 5 with living people, so that the events waiting for its death do not fire.
    for (DCB& soldier : dcb_People()) soldier.hit_points = 1;
    for (auto _ : state) {
        // Counted before the events run, as most of them ask whether a group is dead.
        mission_CountGroupsAlive();
        event_Frame();
    }
}
BENCHMARK(TickOfEventsWithFullPools)->Unit(benchmark::kMicrosecond);

// Four words a line.
void PassOfAFullScript(benchmark::State& state) {
    // The lines take turns, 255 of each. The IF closes on its own line, so no block reaches into
    // the next.
    const char* const lines[] = {"V1 = V2\n", "IF ticks THEN END\n", "inc V2 dec V3\n", "V4 + V1\n"};
    std::string script;
    for (int i = 0; i < 1020; ++i) script += lines[i % std::size(lines)];
    const HostedMission mission("", script);
    if (!WacNames.error.empty()) state.SkipWithError(WacNames.error.c_str());
    for (auto _ : state) {
        // Set before each tick, so that every iteration enters wac_Tick with the same count,
        // whatever the last one left.
        WacState.tick_counter = 61;
        wac_Tick();
    }
}
BENCHMARK(PassOfAFullScript)->Unit(benchmark::kMicrosecond);

}  // namespace
