// bench/render/models/model_load_bench.cpp
//
// What a mission's start pays for its models: the sample game's, from its archive.
#include <benchmark/benchmark.h>

#include "core/files/file.h"
#include "glib/textures/texture.h"
#include "render/drawing/material_binding.h"
#include "render/models/gpm_model.h"
#include "render/models/model_buffers.h"
#include "render/models/model_cache.h"
#include "tests/support/model_stage.h"
#include "tools/models/recipes.h"

namespace {

std::vector<std::string> SampleNames() {
    std::vector<std::string> names;
    for (const models::ModelPlan& plan : models::AllPlans()) names.push_back(plan.name + ".3di");
    return names;
}

// Does the work that loading by name leaves for later. Levels can be empty, so each is checked
// before its buffers are prepared.
void MakeReadyToDraw(GpmModel& model) {
    modelgpm_RebindModelTextures(model);
    for (const auto& level : model.levels) {
        if (level) modelgpm_PrepareBuffers(*level, model);
    }
}

void LoadModels(benchmark::State& state, bool ready_to_draw) {
    ModelStage stage;
    stage.glib.Device().Record(nullptr);
    // Makes the archive come before loose files. It is set before the sizes are asked for, so that
    // they and the loads concern the same files.
    file_SetFoldersFirst(false);
    const std::vector<std::string> names = SampleNames();
    size_t bytes = 0;
    // Added up once, outside the measured time; a file without a size counts as 0.
    for (const std::string& name : names) bytes += file_GetSize(name).value_or(0);

    for (auto _ : state) {
        for (const std::string& name : names) {
            GpmModel* model = modelgpm_LoadByName(name);
            if (!model) return state.SkipWithError("a model does not load");
            if (ready_to_draw) MakeReadyToDraw(*model);
        }
        // Without this the next iteration would find the models still in the cache and load
        // nothing. It is part of the measured time, and so is freeing the textures.
        modelgpm_UnloadAll();
        GLib::FreeAllTextures();
    }
    // Every iteration loads the whole list, so the totals are iterations times models and
    // iterations times bytes, from which the library reports rates.
    state.SetItemsProcessed(state.iterations() * names.size());
    state.SetBytesProcessed(state.iterations() * bytes);
}
BENCHMARK_CAPTURE(LoadModels, FilesOnly, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(LoadModels, WithTexturesAndBuffers, true)->Unit(benchmark::kMillisecond);

}  // namespace
