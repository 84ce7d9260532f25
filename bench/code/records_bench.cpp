// bench/code/records_bench.cpp
//
// What start-up pays for the definition files, and what a tick pays for merely visiting the objects.
#include <benchmark/benchmark.h>

#include "code/ammo/ammodef.h"
#include "code/avatars/avatars.h"
#include "code/avatars/charattr.h"
#include "code/items/itemdef.h"
#include "code/weapons/range_table.h"
#include "core/files/seeds.h"
#include "render/models/model_cache.h"
#include "tests/support/armoury.h"
#include "tests/support/object_pools.h"
#include "tests/support/scratch_folder.h"

namespace {

void LoadItems() {
    item_LoadAll("items.def", kTextSeed);
    item_LinkHandlers();
}

// All five files. With the argument 1 the weapons' models are read anew each time, as when a mission starts.
void LoadSampleDefinitions(benchmark::State& state) {
    const SampleGame game;
    const ArmouryScope tables;
    for (auto _ : state) {
        if (state.range(0)) modelgpm_UnloadAll();
        LoadItems();
        combo_LoadDefs();
        charattr_Load();
        ammo_FreeAll();
        LoadArmoury();
    }
}
BENCHMARK(LoadSampleDefinitions)->ArgName("models")->Arg(0)->Arg(1)->Unit(benchmark::kMicrosecond);

void BuildSampleRangeTables(benchmark::State& state) {
    const SampleGame game;
    const ArmouryScope tables;
    LoadItems();
    LoadArmoury();
    for (auto _ : state) wpn_InitScopeViews();
}
BENCHMARK(BuildSampleRangeTables)->Unit(benchmark::kMicrosecond);

// A game of full size.
void LoadTwoThousandItems(benchmark::State& state) {
    std::string text;
    for (int id = kItemIdBase; id < kItemIdBase + 2000; ++id) {
        text += "begin Truck\nid " + std::to_string(id) +
                "\ntype vehicle\ngraphic truck\nhusk truck\nhp 2000\nkz 7\nplayer_speed 70\nacceleration 10\n"
                "turn_rate 45\nmass 7\nflip 35\nattrib: PlayerControl Aidata DynamicShadow\nai_function cveh\n"
                "move_function cveh\nrender_function cveh\ndisk_function GENERIC\nsounddeath BOOM\nend\n";
    }
    const ScratchFolder folder;
    folder.PutText("items.def", text);
    for (auto _ : state) LoadItems();
    item_FreeAll();
}
BENCHMARK(LoadTwoThousandItems)->Unit(benchmark::kMillisecond);

// The worst case: every object thinks and moves in every tick. The game visits static things only in every 8th tick
// and markers in every 64th.
void TickThreeThousandIdleObjects(benchmark::State& state) {
    const ObjectPools pools;
    const int counts[] = {200, 1000, 1100, 600, 100};
    for (const PoolId pool : kAllPools) {
        for (int i = 0; i < counts[static_cast<int>(pool)]; ++i) {
            DCB& object = pools.Add(pool);
            object.move_fn = movefn_Null;
            object.ai_fn = [](DCB&, ThinkEvent, const ObjectHit&) {};
        }
    }
    for (auto _ : state) {
        for (const PoolId pool : kAllPools) {
            for (DCB& object : dcb_Objects(pool)) {
                object.updated = 1;
                if (object.think_timer <= 0) object.ai_fn(object, ThinkEvent::kThink, {});
                object.move_fn(object);
                --object.think_timer;
            }
        }
    }
}
BENCHMARK(TickThreeThousandIdleObjects)->Unit(benchmark::kMicrosecond);

}  // namespace
