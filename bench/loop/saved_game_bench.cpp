// bench/loop/saved_game_bench.cpp
//
// Saving and loading a mission whose pools are full, with 512 rounds in the air, on the device that draws nothing. A
// save has to take less than 50 ms, or the game is seen to stop.
#include <benchmark/benchmark.h>

#include "bench/yardstick.h"
#include "code/dcb_pool.h"
#include "code/objects/lifetime.h"
#include "loop/saves/save_file.h"
#include "server/rules/mission_counters.h"
#include "session/saved_game.h"
#include "tests/support/mission_text.h"
#include "tests/support/scripted_player.h"
#include "weapons/rounds.h"

namespace {

// The three things placed here give Fill something to copy; it needs at least one object in a
// pool.
constexpr std::string_view kCrowd = R"(
terrain isle1
include isle1.scenery
weapon WPN_CARBINE
start 262 -700
place "Galesworn Rifleman" 300 -660 blind
place "Scout Car" 310 -660
place Crate 320 -660)";

// Copies the object in the last used slot until the pool gives no further copy. The slot is looked
// up anew each time, as `used` may have grown. It also stops at a last slot whose type_index is 0,
// which is nothing to copy.
void Fill(PoolId pool) {
    while (const DCB* last = dcb_Pool(pool).Slot(dcb_Pool(pool).used - 1)) {
        if (last->type_index == 0 || !dcb_Clone(*last)) return;
    }
}

void FullMission(benchmark::State& state) {
    ScriptedPlayer player;
    PutMission(player.Folder(), "crowd", kCrowd);
    if (!player.StartMission("crowd.bms")) return state.SkipWithError("the mission does not start");
    player.Wait(Seconds(1));
    for (const PoolId pool : {PoolId::kPeople, PoolId::kVehicles, PoolId::kStatics}) Fill(pool);
    // Nothing lets the game run on between here and the first save, so the rounds are still in the
    // air when it is written.
    while (rounds_CountActive() < kMaxRounds)
        rounds_Fire({.loc = player.Soldier().loc, .shooter = &player.Soldier(), .ammo = 1});

    std::vector<double> save_ms, load_ms;
    for (auto _ : state) {
        // Set anew each time, so that the mission's allowance of saves cannot run out over the 15
        // iterations.
        MissionCounters.saves_left = 1;
        save_ms.push_back(MillisecondsOf([&] { game_Save(1, "full"); }));
        // Read between the two measurements, so that load_ms covers applying the file but not
        // reading it. The 1 has to match the slot given to game_Save.
        const std::string file = player.Folder().Read(save_MakeFileName(0, "crowd.bms", 1));
        state.counters["bytes"] = static_cast<double>(file.size());
        load_ms.push_back(MillisecondsOf([&] {
            if (const std::string error = save_ApplyFile(AsBytes(file)); !error.empty())
                state.SkipWithError(error.c_str());
        }));
    }
    // The benchmark's own time covers saving, reading and loading together, hence the separate
    // counters.
    state.counters["save_ms"] = MedianOf(save_ms);
    state.counters["load_ms"] = MedianOf(load_ms);
}
BENCHMARK(FullMission)->Iterations(15)->Unit(benchmark::kMillisecond);

}  // namespace
