// bench/weapons/rounds_bench.cpp
//
// A firefight on a crowded map: 800 m square, with as many objects as asked for and 64 soldiers.
#include <benchmark/benchmark.h>

#include "core/random.h"
#include "tests/support/battlefield.h"
#include "weapons/line_of_sight.h"
#include "weapons/target_sight.h"

namespace {

// Sets up one crowded map and times separate parts of a tick on it: the flight of rounds, the
// gathering of objects for collisions, lines of sight and a soldier's search for enemies. The
// class scatters the objects and soldiers when it is made, and later picks soldiers at random.
// Both draw from one seed that starts the same in each field, so every run gets the same places
// and the same sequence of soldiers.
class CrowdedField : public Battlefield {
public:
    // Half of them stand and half may move, until those two pools are full; the rest are markers.
    explicit CrowdedField(int64_t objects) {
        constexpr const char* kItems[] = {"House", "Crate", "Oak",       "Fuel Barrel",
                                          "Pine",  "Crate", "Lamp Post", "Scout Car"};
        // With 3000 objects the first 2400 are 300 of each entry, so 600 crates, and the other 600
        // are markers; with 2000 there are no markers.
        for (int i = 0; i < objects; ++i) Place(i < 2400 ? kItems[i % 8] : "Effect", Anywhere(0), i);
        for (int i = 0; i < 64; ++i) {
            // PlaceSoldier takes metres from the map's origin, while Anywhere answers a place in
            // the world, so the origin comes off.
            const FixVec3 spot = Anywhere(0) - At(0, 0, 0);
            soldiers.push_back(&PlaceSoldier(InMetres(spot.x), InMetres(spot.y), 1 + i % 2));
        }
        // Otherwise the hits could thin out the crowd, and later iterations would have less to do.
        for (const PoolId pool : {PoolId::kPeople, PoolId::kVehicles}) {
            for (DCB& object : dcb_Objects(pool)) object.flags.Set(DcbFlag::kIndestructible);
        }
    }

    FixVec3 Anywhere(double height) { return At(Random(800), Random(800) - 400, height); }
    DCB& AnySoldier() { return *soldiers[math_RandStep(seed_) % soldiers.size()]; }

    std::vector<DCB*> soldiers;

private:
    // A draw of 32768 with a range of 800 gives 400.
    double Random(double range) { return math_RandStep(seed_) * range / 65536; }

    uint32_t seed_ = 0x1A10101A;
};

// One tick. Each round is a soldier's shot at another, and those that have ended are fired anew.
void StepTwoHundredRounds(benchmark::State& state) {
    CrowdedField field(3000);
    for (auto _ : state) {
        state.PauseTiming();
        // Topped up outside the timer, so that each timed step begins with at least 200 rounds.
        while (rounds_CountActive() < 200) {
            DCB& shooter = field.AnySoldier();
            const FixVec3 eye = Metres(0, 0, 0.6);
            field.Fire("AMMO_556", Aimed(shooter.loc.pos + eye, field.AnySoldier().loc.pos + eye), &shooter);
        }
        state.ResumeTiming();
        rounds_UpdateAll();
    }
}
BENCHMARK(StepTwoHundredRounds)->Unit(benchmark::kMicrosecond);

void Gather(benchmark::State& state, void (*gather)()) {
    const CrowdedField field(state.range(0));
    for (auto _ : state) gather();
}
#define AT_THREE_SIZES DenseRange(1000, 3000, 1000)->Unit(benchmark::kMicrosecond)
BENCHMARK_CAPTURE(Gather, CollideObjects, collide_GatherObjects)->AT_THREE_SIZES;
BENCHMARK_CAPTURE(Gather, CollidePairs, collide_GatherPairs)->AT_THREE_SIZES;
BENCHMARK_CAPTURE(Gather, CollideStatics, collide_SortObjects)->AT_THREE_SIZES;

void LineOfSightBetweenSoldiers(benchmark::State& state) {
    CrowdedField field(3000);
    for (auto _ : state) benchmark::DoNotOptimize(los_TraceForAiAlt(field.AnySoldier(), field.AnySoldier()));
}
BENCHMARK(LineOfSightBetweenSoldiers)->Unit(benchmark::kMicrosecond);

void SoldierLooksForEnemies(benchmark::State& state) {
    CrowdedField field(3000);
    using enum SightFlag;
    for (auto _ : state) {
        // Drawn anew each time, so that the mean does not hang on one man's view.
        DCB& asker = field.AnySoldier();
        const SightQuery query = {.eye = asker.loc,
                                  .asker = &asker,
                                  .flags = {kEyes, kPeople, kVehicles, kStatics},
                                  .mode = SightMode::kSoldier,
                                  .eyes = {250 * kFixOne},
                                  .team = asker.team};
        benchmark::DoNotOptimize(los_GatherTargets(query));
    }
}
BENCHMARK(SoldierLooksForEnemies)->Unit(benchmark::kMicrosecond);

}  // namespace
