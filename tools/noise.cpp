// tools/noise.cpp
#include "tools/noise.h"

#include <cmath>

namespace {

uint32_t Hash(int x, int y, uint32_t seed) {
    uint32_t h = x * 0x9E3779B1u ^ y * 0x85EBCA77u ^ seed * 0xC2B2AE3Du;
    h = (h ^ h >> 15) * 0x2C1B3C6Du;
    h = (h ^ h >> 12) * 0x297A2D39u;
    return h ^ h >> 15;
}

int Wrap(int value, int period) { return period ? (value % period + period) % period : value; }

// The height, at an offset from a lattice point, of the random slope through that point.
float Slope(uint32_t hash, float dx, float dy) {
    return (static_cast<float>(hash & 0xFFFF) * dx + static_cast<float>(hash >> 16) * dy) / 32768 - dx - dy;
}

float Ease(float a, float b, float t) { return a + (b - a) * t * t * t * (t * (t * 6 - 15) + 10); }

}  // namespace

float WhiteNoise(int x, int y, uint32_t seed) { return static_cast<float>(Hash(x, y, seed) >> 8) / (1 << 24); }

float SmoothNoise(float x, float y, uint32_t seed, int period) {
    const int column = static_cast<int>(std::floor(x)), row = static_cast<int>(std::floor(y));
    const float dx = x - static_cast<float>(column), dy = y - static_cast<float>(row);
    const int x0 = Wrap(column, period), x1 = Wrap(column + 1, period);
    const int y0 = Wrap(row, period), y1 = Wrap(row + 1, period);
    const float upper = Ease(Slope(Hash(x0, y0, seed), dx, dy), Slope(Hash(x1, y0, seed), dx - 1, dy), dx);
    const float lower = Ease(Slope(Hash(x0, y1, seed), dx, dy - 1), Slope(Hash(x1, y1, seed), dx - 1, dy - 1), dx);
    return 1.8f * Ease(upper, lower, dy);
}

float FractalNoise(float x, float y, int octaves, uint32_t seed, int period) {
    float sum = 0;
    for (int octave = 0; octave < octaves; ++octave) {
        const auto fineness = static_cast<float>(1 << octave);
        sum += SmoothNoise(x * fineness, y * fineness, seed + octave * 7919, period << octave) / fineness;
    }
    return sum * 0.75f;
}
