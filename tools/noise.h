// tools/noise.h
//
// The unevenness of everything that the builder paints or shapes. It follows from the seed by integer steps and plain
// float arithmetic, so the sample game is the same on every machine.
#pragma once

#include <cstdint>

// 0 to 1, with no likeness between neighbours.
float WhiteNoise(int x, int y, uint32_t seed);

// About -1 to 1, smooth, with features one unit wide. With a period it repeats after that many units, for pictures
// that must tile.
float SmoothNoise(float x, float y, uint32_t seed, int period = 0);

// Octaves of smooth noise, each twice as fine and half as strong as the last. About -1 to 1.
float FractalNoise(float x, float y, int octaves, uint32_t seed, int period = 0);
