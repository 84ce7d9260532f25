// render/models/waveforms.h
//
// The shapes that blinking lamps, sliding textures and shaking cameras follow: one period of each in 256 bytes.
#pragma once

#include <array>
#include <cstdint>

enum class Waveform {
    kNone,
    kSquare,
    kSine,
    kTriangle,
    kRisingRamp,
    kFallingRamp,
    kRandom,  // another value at every lookup
    kNoise,
    kHalfSine,
    kPulse,
    kBeats,        // seven cycles that swell and die away
    kCustom = 15,  // zeros, until its user fills it
};

// By Waveform.
using WaveTables = std::array<std::array<uint8_t, 256>, 16>;

// Each build has a noise of its own.
WaveTables wave_BuildTables();
const WaveTables& wave_SharedTables();

// 0 to 65,535. Only the low four bits of `type` count, and the low sixteen of `phase`, which make one period.
int32_t wave_Lookup(uint32_t type, const WaveTables& tables, uint32_t phase);
