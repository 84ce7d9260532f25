// terrain/water/water_waves.cpp
#include "terrain/water/water_waves.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "core/random.h"

namespace {

const std::array<uint8_t, 256> kBob = [] {
    std::array<uint8_t, 256> heights;
    for (int i = 0; i < 256; ++i)
        heights[i] = static_cast<uint8_t>(128 + static_cast<int>(64 * std::sin(2 * std::numbers::pi * i / 256)));
    return heights;
}();

constexpr int At(int x, int y) { return (y & (kWaveSide - 1)) * kWaveSide + (x & (kWaveSide - 1)); }

Argb WavePixel(const WaveField<uint8_t>& heights, int x, int y) {
    const auto h = [&](int dx, int dy) { return heights[At(x + dx, y + dy)]; };
    const int smoothed =
        (3 * (h(-1, -1) + h(1, -1) + h(-1, 1) + h(1, 1)) + 4 * (h(0, 0) + h(-1, 0) + h(1, 0) + h(0, -1) + h(0, 1))) >>
        5;
    const Argb grey = 128 - std::abs(smoothed - 128);
    return (255 - (grey * grey >> 9)) << 24 | grey * 0x010101;
}

Argb BumpPixel(const WaveField<Argb>& waves, int x, int y) {
    const auto grey = [&](int dx, int dy) { return static_cast<int>(waves[At(x + dx, y + dy)] & 255); };
    const auto slope = [&](int dx, int dy) -> Argb {
        return std::clamp(128 + 2 * (grey(0, 0) - grey(dx, dy)), 0, 255);
    };
    return slope(-1, 0) << 16 | slope(0, -1) << 8 | 255;
}

}  // namespace

WaveField<uint8_t> water_InitWaves() {
    std::vector<int32_t> values(kWaveSide * kWaveSide);
    for (int32_t& value : values) value = 2 * math_Rand16();
    const auto [least, most] = std::ranges::minmax(values);
    const int32_t range = std::max(most - least + ((most - least) >> 8), 1);

    WaveField<uint8_t> phases;
    std::ranges::transform(values, phases.begin(),
                           [&](int32_t value) { return static_cast<uint8_t>((value - least) * 256 / range); });
    return phases;
}

void water_Animate(const WaveField<uint8_t>& phases, uint32_t tick, WavePictures& pictures) {
    // Half of the points bob twice as fast, so that no pattern stands still.
    WaveField<uint8_t> heights;
    std::ranges::transform(phases, heights.begin(),
                           [tick](uint8_t phase) { return kBob[(phase + (tick << (phase & 1))) & 255]; });
    for (int y = 0; y < kWaveSide; ++y) {
        for (int x = 0; x < kWaveSide; ++x) pictures.waves[At(x, y)] = WavePixel(heights, x, y);
    }
    for (int y = 0; y < kWaveSide; ++y) {
        for (int x = 0; x < kWaveSide; ++x) pictures.bumps[At(x, y)] = BumpPixel(pictures.waves, x, y);
    }
}
