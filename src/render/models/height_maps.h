// render/models/height_maps.h
//
// What can be computed from a picture of heights that repeats in both directions: its normals, and how high its
// horizon stands. Rows run from the top down.
#pragma once

#include <span>
#include <vector>

#include "core/types.h"

struct HeightMap {
    int width = 0;
    int height = 0;
    std::vector<uint8_t> heights;

    uint8_t At(int x, int y) const;  // anywhere: it wraps
};

// Writes each point's normal into the red, green and blue of its pixel, whose alpha stays. `scale` turns a step of
// height into a slope.
void heightmap_WriteNormals(const HeightMap& map, float scale, std::span<Argb> pixels);

inline constexpr int kHorizonLayers = 16;  // directions, all the way round from the picture's +x towards its +y
inline constexpr int kHorizonSpacing = 4;  // a layer has one texel for so many points along each side

// Layer after layer: the sine of the horizon's elevation, 0 to 255, in all four bytes of a texel.
std::vector<Argb> heightmap_Horizons(const HeightMap& map);
