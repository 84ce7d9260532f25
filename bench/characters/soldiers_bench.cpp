// bench/characters/soldiers_bench.cpp
//
// A tick of the whole world while two lines of computer soldiers fight it out among houses and crates. Nobody stays
// hurt, and the lines form anew every ten seconds, so that they keep searching, closing in, aiming and firing.
#include <benchmark/benchmark.h>

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "tests/support/drill_ground.h"
#include "weapons/rounds.h"

namespace {

constexpr int kTicksOfAnAssault = 625;

void TickOfAFight(benchmark::State& state) {
    const DrillGround ground;
    const int soldiers = static_cast<int>(state.range(0));
    for (int i = 0; i < soldiers / 2; ++i) {
        ground.Place(i % 8 == 0 ? "House" : "Crate", At(25 + i * 7 % 30, 3 * i, 0), 25 * i);
        for (const int team : {1, 2}) {
            PlacementRec& record =
                *ground.PlaceTrooper(At(team == 1 ? 0 : 80, 3 * i, 0), team == 1 ? 0 : 180, team).placement_rec;
            record.alert = kAlertRed;
            record.close_range = 20 * kFixOne;
            record.aim_error = record.aim_error_new = 15;
        }
    }

    int64_t ticks = 0, rounds = 0;
    for (auto _ : state) {
        const bool forms_anew = ++ticks % kTicksOfAnAssault == 0;
        for (PersonDcb& soldier : dcb_People()) {
            soldier.hit_points = 10000;
            if (forms_anew) soldier.loc.pos = soldier.respawn_loc + Metres(0, 0, kPelvis);
        }
        ground.Tick();
        if (ticks % 64 == 0) rounds += 64 * rounds_CountActive();
    }
    state.counters["rounds_in_flight"] = static_cast<double>(rounds) / static_cast<double>(ticks);
}
BENCHMARK(TickOfAFight)
    ->ArgName("soldiers")
    ->Arg(32)
    ->Arg(64)
    ->Arg(128)
    ->Iterations(8 * kTicksOfAnAssault)
    ->Unit(benchmark::kMillisecond);

}  // namespace
