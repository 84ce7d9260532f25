// bench/render/drawing/effect_bench.cpp
//
// What effects and buffer pools cost the processor, on the device that draws nothing.
#include <benchmark/benchmark.h>

#include <deque>

#include "render/drawing/effect_library.h"
#include "render/models/buffer_pool.h"
#include "tests/support/glib_session.h"
#include "tests/support/scratch_folder.h"

namespace {

struct SampleLibrary {
    SampleLibrary() {
        glib.Device().Record(nullptr);
        fx_BuildLibrary("", ".");
    }
    ~SampleLibrary() { fx_ReleaseAll(); }

    SampleGame game;
    test::GLibSession glib;
};

// At start-up, and whenever the player changes the texture filter.
void BuildEffectLibrary(benchmark::State& state) {
    const SampleLibrary library;
    for (auto _ : state) fx_BuildLibrary("", ".");
    state.counters["effects"] = static_cast<double>(fx_Effects().size());
}
BENCHMARK(BuildEffectLibrary)->Unit(benchmark::kMillisecond);

// For each batch: its matrices are set, and either the pass goes on or it is begun anew.
void SendBatch(benchmark::State& state, const char* effect_name, bool new_pass) {
    const SampleLibrary library;
    const FxEffect& fx = fx_Effects()[fx_FindByName(effect_name)];
    fx.effect->Begin(*fx.Technique(FxType::kNormal).technique);
    fx.effect->BeginPass(0);
    std::array<Mat4, 16> matrices;
    matrices.fill(kMat4Identity);
    for (auto _ : state) {
        matrices[0].m[3][0] = 1 - matrices[0].m[3][0];
        fx.Set(FxParam::kMatWorld, matrices[0]);
        fx.Set(FxParam::kSkinWorldMatrixArray, matrices);
        if (new_pass) fx.effect->BeginPass(0);
        fx.effect->Commit();
    }
}
BENCHMARK_CAPTURE(SendBatch, rigid, "FF_ST_OP", false);
BENCHMARK_CAPTURE(SendBatch, rigid_new_pass, "FF_ST_OP", true);
BENCHMARK_CAPTURE(SendBatch, skinned, "SKIN_ST_OP", false);

// A frame's upkeep at its dearest: 2,000 meshes spread over most blocks, all drawn, none that could be moved.
void BufferPoolUpkeep(benchmark::State& state) {
    vbpool_Init(vbpool_ConfigFor(128 << 20));
    std::deque<MeshRecord> meshes(2000);
    for (MeshRecord& mesh : meshes) mesh.hw_vertices = vbpool_Alloc(VbPoolKind::kHwVertices, 6000, 40, mesh);
    for (auto _ : state) {
        for (MeshRecord& mesh : meshes) vbpool_MarkUsed(*mesh.hw_vertices);
        vbpool_FrameUpdate();
    }
    vbpool_Init({});
}
BENCHMARK(BufferPoolUpkeep)->Unit(benchmark::kMicrosecond);

}  // namespace
