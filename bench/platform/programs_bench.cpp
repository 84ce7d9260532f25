// bench/platform/programs_bench.cpp
//
// What a level's start pays for linking the sample game's list of programs. Drivers keep what they have linked on
// disk, so only a first start pays the full price; their own settings switch that off.
#include <benchmark/benchmark.h>

#include "glib/device/program_list.h"
#include "picture/frame_fx/frame_fx.h"
#include "platform/gfx/device.h"
#include "tests/support/model_stage.h"

namespace {

void LinkProgramList(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        {
            const ModelStage stage(test::Drawing::OpenGL);
            framefx_SetLevel(3);
            framefx_CreateMaterials();
            state.ResumeTiming();
            vid_LinkPrograms();
            state.PauseTiming();
            state.counters["programs"] = stage.glib.Device().Stats().programs_linked;
            framefx_ReleaseShaders();
        }
        state.ResumeTiming();
    }
}
BENCHMARK(LinkProgramList)->Iterations(3)->Unit(benchmark::kMillisecond);

}  // namespace
