// render/models/waveforms.cpp
#include "render/models/waveforms.h"

#include <cmath>
#include <cstdlib>

namespace {

constexpr int kSamples = 256;
constexpr int kRandomRange = 4096;

// The angles from one sample to the next.
constexpr double kSineStep = 0.024543692606171875;
constexpr double kPulseStep = 0.04908738521234375;
constexpr double kEnvelopeStep = 0.012271846303085938;
constexpr double kBeatStep = 0.17180584824320314;

constexpr struct {
    Waveform type;
    double (*sample)(int i);
} kShapes[] = {
    {Waveform::kSquare, [](int i) { return i < 128 ? 255.0 : 0; }},
    {Waveform::kSine, [](int i) { return (std::sin(i * kSineStep) + 1) * 127.5; }},
    {Waveform::kTriangle, [](int i) { return 2.0 * (i < 128 ? i : 255 - i); }},
    {Waveform::kRisingRamp, [](int i) { return 1.0 * i; }},
    {Waveform::kFallingRamp, [](int i) { return 255.0 - i; }},
    {Waveform::kHalfSine, [](int i) { return i < 128 ? std::sin(i * kSineStep) * 255 : 0; }},
    {Waveform::kPulse, [](int i) { return i < 64 ? std::sin(i * kPulseStep) * 255 : 0; }},
    {Waveform::kBeats, [](int i) { return (std::sin(i * kEnvelopeStep) * std::sin(i * kBeatStep) + 1) * 127.5; }},
};

using Ring = std::array<int, kSamples>;

int Neighbours(const Ring& ring, int i) { return ring[(i + kSamples - 1) % kSamples] + ring[(i + 1) % kSamples]; }

// Also four times as large.
Ring Smoothed(const Ring& ring) {
    Ring smooth;
    for (int i = 0; i < kSamples; ++i) smooth[i] = 2 * ring[i] + Neighbours(ring, i);
    return smooth;
}

Ring Noise() {
    Ring ring;
    for (int& sample : ring) sample = std::rand() % kRandomRange;
    for (int i = 0; i < kSamples; i += 2) ring[i] = Neighbours(ring, i) / 2;
    return Smoothed(Smoothed(ring));
}

}  // namespace

WaveTables wave_BuildTables() {
    WaveTables tables = {};
    const Ring noise = Noise();
    for (int i = 0; i < kSamples; ++i) {
        for (const auto& shape : kShapes)
            tables[static_cast<int>(shape.type)][i] = static_cast<uint8_t>(shape.sample(i));
        tables[static_cast<int>(Waveform::kNoise)][i] = static_cast<uint8_t>(noise[i] >> 8);
    }
    return tables;
}

const WaveTables& wave_SharedTables() {
    static const WaveTables tables = wave_BuildTables();
    return tables;
}

int32_t wave_Lookup(uint32_t type, const WaveTables& tables, uint32_t phase) {
    const auto waveform = static_cast<Waveform>(type % tables.size());
    if (waveform == Waveform::kRandom) return std::rand() % kRandomRange * 16;

    const auto& samples = tables[static_cast<int>(waveform)];
    const uint32_t index = (phase >> 8) % kSamples;
    const bool interpolates = waveform == Waveform::kNoise || waveform == Waveform::kBeats;
    const int32_t fraction = interpolates ? phase & 0xFF : 0;
    return samples[index] * 256 + fraction * (samples[(index + 1) % kSamples] - samples[index]);
}
