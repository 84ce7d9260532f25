// bench/render/drawing/drawlist_bench.cpp
//
// A crowded frame: 2,000 visible models of 20 kinds, strewn over 250 m before the camera, among 16 lamps.
// Each is culled, given its level of detail and its lights, and sent: sorted, or in the order in which it was met.
#include <benchmark/benchmark.h>

#include "core/random.h"
#include "render/models/gpm_model.h"
#include "render/models/model_cache.h"
#include "tests/support/model_scene.h"
#include "tools/models/recipes.h"

namespace {

constexpr int kModels = 2000;
// Each kind gets 100 of the 2,000 models. The constructor takes them with at(), which throws if
// fewer than 20 models are large enough.
constexpr size_t kKinds = 20;
constexpr int kLamps = 16;
// Multiplied before it is divided: 2 / 5 by itself would be 0 in whole numbers.
constexpr int32_t kSmallestKind = kFixOne * 2 / 5;  // radius; a pistol would vanish in the distance

enum class Order { kSorted, kAsMet };

struct Thing {
    GpmModel* model;
    Vec3 at;
    int32_t heading;
};

// Collect fills SceneDrawList, and Send draws from it and ends the scene, so each Send needs a
// Collect before it.
class Crowd {
public:
    explicit Crowd(test::Drawing drawing) : scene_(drawing, {1024, 768}) {
        // With no log attached, recording calls does not add to the measured times.
        scene_.glib.Device().Record(nullptr);
        scene_.Look({0, 0, 10}, {100, 0, 0});
        std::vector<GpmModel*> kinds;
        for (const models::ModelPlan& plan : models::AllPlans()) {
            GpmModel* model = modelgpm_LoadByName(plan.name);
            if (model->radius >= kSmallestKind) kinds.push_back(model);
        }
        // Braces evaluate from left to right, so each thing draws its place first and then its
        // heading. With the fixed seed, every run gets the same crowd.
        for (int i = 0; i < kModels; ++i)
            things_.push_back({kinds.at(i % kKinds), Somewhere(), math_RandStep(random_) << 16});
        // The lamps go on with the same random numbers, so a change to kModels moves them too.
        for (int i = 0; i < kLamps; ++i)
            light_Create(9 * kFixOne, Metres(Somewhere()), kLightForever, 0xFFD9A0, LightMode::kSteady);
    }

    // Answers how many were visible.
    int Collect() {
        scene_.Begin();
        int visible = 0;
        // A negative answer from Add means that the model was not visible; the comparison adds 0
        // for it, and 1 otherwise.
        for (const Thing& thing : things_) visible += scene_.Add(thing.model, thing.at, thing.heading) >= 0;
        return visible;
    }

    void Send(Order order) {
        // Opaque things go first, as blended ones mix with what is already drawn behind them.
        for (DrawItems* items : {&SceneDrawList.opaque, &SceneDrawList.blended_far}) {
            if (order == Order::kSorted) drawlist_SortByDepth(*items);
            drawlist_DrawSorted(SceneDrawList, *items);
        }
        GLib::EndScene();
    }

    // One untimed pass for the counters. The log is attached after Collect, so that it holds only
    // the calls of Send, and detached before the function ends, as the log is a local variable.
    void Count(Order order, benchmark::UserCounters& counters) {
        gfx::CallLog log;
        counters["visible"] = Collect();
        scene_.glib.Device().Record(&log);
        Send(order);
        scene_.glib.Device().Record(nullptr);

        const auto calls = [&](gfx::CallKind kind) { return std::ranges::count(log.calls, kind, &gfx::Call::kind); };
        counters["draws"] = log.draws.size();
        counters["state_calls"] = log.calls.size() - log.draws.size();
        counters["effect_begins"] = SceneDrawList.counters.effect_begins;
        counters["texture_binds"] = calls(gfx::CallKind::SetTexture);
        counters["buffer_binds"] = calls(gfx::CallKind::SetStream) + calls(gfx::CallKind::SetIndices);
    }

private:
    // A wedge along x, the way the camera looks, that widens with distance. Shares of 0.5 and 1
    // give 20 + 115 = 135 ahead and 135 * 0.75 = 101.25 to the side.
    Vec3 Somewhere() {
        const auto share = [this] { return math_RandStep(random_) / 65535.0f; };
        const float ahead = 20 + 230 * share();
        return {ahead, ahead * 0.75f * (2 * share() - 1), 0};
    }

    ModelScene scene_;
    uint32_t random_ = 0x1A10101A;
    std::vector<Thing> things_;
};

void CollectCrowd(benchmark::State& state) {
    Crowd crowd(test::Drawing::Recorded);
    for (auto _ : state) benchmark::DoNotOptimize(crowd.Collect());
}
BENCHMARK(CollectCrowd)->Unit(benchmark::kMillisecond);

// Over OpenGL the time includes the driver's; without a graphics card, that is the drawing itself.
void SendCrowd(benchmark::State& state, Order order, test::Drawing drawing) {
    Crowd crowd(drawing);
    crowd.Count(order, state.counters);
    for (auto _ : state) {
        state.PauseTiming();
        // Collected anew for every iteration, untimed: a second Send of the same list would sort
        // what is already in order.
        crowd.Collect();
        state.ResumeTiming();
        crowd.Send(order);
    }
}
BENCHMARK_CAPTURE(SendCrowd, sorted, Order::kSorted, test::Drawing::Recorded)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(SendCrowd, unsorted, Order::kAsMet, test::Drawing::Recorded)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(SendCrowd, sorted_opengl, Order::kSorted, test::Drawing::OpenGL)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(SendCrowd, unsorted_opengl, Order::kAsMet, test::Drawing::OpenGL)->Unit(benchmark::kMillisecond);

}  // namespace
