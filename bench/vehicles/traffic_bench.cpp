// bench/vehicles/traffic_bench.cpp
#include <benchmark/benchmark.h>

#include "ai/ai_record.h"
#include "tests/support/proving_ground.h"

namespace {

// A tick of the whole world, in which they drive, sail and fly in circles.
void TickOfTwentyVehicles(benchmark::State& state) {
    constexpr const char* kItems[] = {"Light Helicopter", "Scout Car", "Gun Truck", "Tank", "Motorbike", "Amphibian"};
    const ProvingGround ground;
    std::vector<VehicleDcb*> vehicles;
    for (int i = 0; i < 20; ++i) {
        // The last two are boats, 200 apart. The others stand in three rows of six kinds: i = 13
        // is a Scout Car at 200, 260.
        const bool boat = i >= 18;
        VehicleDcb& vehicle = boat ? ground.Park("Patrol Boat", 850, 200.0 * (i - 18))
                                   : ground.Park(kItems[i % 6], 100 + 100.0 * (i % 6), 130.0 * (i / 6));
        ground.Hold(ground.Man(vehicle), Keys::kAheadLeft, Control::kHalfSpeed);
        vehicle.ai->lift_height = 10 * kFixOne;
        vehicles.push_back(&vehicle);
    }
    // Lets them gather speed first, so that setting off is not in the figure.
    ground.Tick(200);
    for (auto _ : state) ground.Tick();
    // A check on the figure: a vehicle that got stuck shows as one missing from 20.
    state.counters["moving"] = static_cast<double>(
        std::ranges::count_if(vehicles, [](const DCB* vehicle) { return KmPerHour(*vehicle) > 5; }));
}
BENCHMARK(TickOfTwentyVehicles)->Iterations(1000)->Unit(benchmark::kMicrosecond);

}  // namespace
