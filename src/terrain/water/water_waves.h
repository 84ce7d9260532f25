// terrain/water/water_waves.h
//
// The waves: a square of points that each bob at a phase of their own, and the two pictures made of them every frame.
#pragma once

#include <array>

#include "core/types.h"

inline constexpr int kWaveSide = 128;

template <class Texel>
using WaveField = std::array<Texel, kWaveSide * kWaveSide>;

struct WavePictures {
    WaveField<Argb> waves;  // grey up to 128, darker where the water stands high or low
    WaveField<Argb> bumps;  // the slopes of that grey in red and green, about 128
};

// Takes one number of the main random stream for each point.
WaveField<uint8_t> water_InitWaves();

void water_Animate(const WaveField<uint8_t>& phases, uint32_t tick, WavePictures& pictures);
