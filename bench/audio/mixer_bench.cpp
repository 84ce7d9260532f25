// A second of sound with every channel busy. A hundredth of a core is 10 ms.
#include <benchmark/benchmark.h>

#include "tests/support/ear.h"

namespace {

void MixOneSecond(benchmark::State& state) {
    const Ear ear(static_cast<int>(state.range(0)));
    const LoadedSample tone(Tone(882, 30000));
    for (int channel = 0; channel < kMixerChannels; ++channel)
        snd_LoopOnChannel(channel, tone.sample, channel * 10, 100, 0xC000 + channel * 0x800);
    for (auto _ : state) benchmark::DoNotOptimize(ear.Hear(44100));
}
BENCHMARK(MixOneSecond)->ArgName("speakers")->Arg(2)->Arg(8)->Unit(benchmark::kMillisecond);

}  // namespace
