// A tick and a frame of 10,000 particles of smoke, in fifty plumes. They may take 1 ms.
#include <benchmark/benchmark.h>

#include "effects/particles/quad_batch.h"
#include "tests/effects/particles/particle_stage.h"

namespace {

void StepAndFillTenThousandParticles(benchmark::State& state) {
    ParticleStage stage(
        "[tabledef];{;id = fade;tl1 = 255, 200, 100;};" +
        Emitter("plume",
                "flags = FOREVEREMIT GLOBALWIND;emit_rate = 50;age = 4;speed = 2;gravity = -5;drag = 40;"
                "roll_rot = 30;alpha_func = fade;scale_func = fade;graphic1 = smoke.tga, blend"));
    // Each plume emits 50 particles a second that live 4 seconds, so fifty plumes settle at 50 *
    // 50 * 4 = 10,000. The long run before the timed loop fills them, so that births and deaths
    // already balance.
    for (int i = 0; i < 50; ++i) stage.Start("plume", {i * kFixOne, 0, 0});
    stage.Run(400);

    const ParticleCamera camera = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, -10}};
    // Room for 1,000 quads beyond the expected 10,000. The loop below writes through an unchecked
    // iterator, so more plumes or a higher rate need a larger buffer.
    std::vector<std::array<ParticleVertex, 4>> quads(11000);
    for (auto _ : state) {
        stage.Run(1);
        auto quad = quads.begin();
        for (const EffectInstance* instance : ptl_Manager()->live) {
            ParticleSystem& system = *instance->systems[0];
            for (Particle& particle : system.particles) ptl_BuildQuad(system, particle, camera, *quad++);
        }
        benchmark::DoNotOptimize(quads.data());
    }
    state.counters["particles"] = ptl_ParticleCount();
}
BENCHMARK(StepAndFillTenThousandParticles)->Unit(benchmark::kMillisecond);

}  // namespace
