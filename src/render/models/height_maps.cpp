// render/models/height_maps.cpp
#include "render/models/height_maps.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/math/math.h"
#include "core/math/math_float.h"

namespace {

// Derives two pictures from a wrapping field of heights. Normals come from the differences between
// each point's neighbours. Horizons come from walks outward from every fourth point: the steps of
// a direction are worked out once and shared by the whole layer, and the map's highest point tells
// each walk when it can stop.
constexpr int kHorizonSteps = 256;
constexpr double kHorizonSlopeScale = 0.1;

// Where a look along one direction has got to.
struct Step {
    int dx, dy;
    float distance;
};

// The remainder takes the sign of the value, so -1 in a size of 64 gives -1 and is lifted to 63.
// The size must not be zero.
int Wrap(int value, int size) {
    const int rest = value % size;
    return rest < 0 ? rest + size : rest;
}

Argb Channel(float minus_one_to_one) { return std::clamp(math_Trunc((minus_one_to_one + 1) * 127.5f), 0, 255); }

// One pixel along the major axis at a time.
std::vector<Step> StepsAlong(int layer) {
    const double angle = layer * 2 * std::numbers::pi / kHorizonLayers;
    // Dividing by the larger component makes it 1. Layer 2 looks along 45 degrees, so step i lands
    // on (i, i), at a distance of 1.414 i.
    const double major = std::max(std::abs(std::cos(angle)), std::abs(std::sin(angle)));
    const double x = std::cos(angle) / major, y = std::sin(angle) / major;
    std::vector<Step> steps;
    for (int i = 1; i <= kHorizonSteps; ++i) {
        steps.push_back({static_cast<int>(std::lround(i * x)), static_cast<int>(std::lround(i * y)),
                         static_cast<float>(i * std::hypot(x, y))});
    }
    return steps;
}

float SteepestSlope(const HeightMap& map, int x, int y, const std::vector<Step>& steps, int highest) {
    const int start = map.At(x, y);
    float steepest = 0;
    for (const Step& step : steps) {
        // With a start of 100, a highest point of 160 and a slope of 3 so far, the walk ends at
        // distance 20.
        if (highest - start <= steepest * step.distance) break;  // nothing farther away can stand above it
        steepest = std::max(steepest, (map.At(x + step.dx, y + step.dy) - start) / step.distance);
    }
    return steepest;
}

}  // namespace

uint8_t HeightMap::At(int x, int y) const { return heights[Wrap(y, height) * width + Wrap(x, width)]; }

void heightmap_WriteNormals(const HeightMap& map, float scale, std::span<Argb> pixels) {
    for (int y = 0; y < map.height; ++y) {
        for (int x = 0; x < map.width; ++x) {
            const float dx = (map.At(x + 1, y) - map.At(x - 1, y)) * scale;
            const float dy = (map.At(x, y - 1) - map.At(x, y + 1)) * scale;
            // The differences span two pixels, hence the 2. Here y points up the picture, and the
            // green channel turns it round.
            const Vec3 normal = vec_Normalize({-dx, -dy, 2});
            Argb& pixel = pixels[y * map.width + x];
            pixel = (pixel & 0xFF000000) | Channel(normal.x) << 16 | Channel(-normal.y) << 8 | Channel(normal.z);
        }
    }
}

std::vector<Argb> heightmap_Horizons(const HeightMap& map) {
    std::vector<Argb> texels;
    if (map.heights.empty()) return texels;
    // The maximum of an empty range is undefined, so the check above must come first.
    const int highest = std::ranges::max(map.heights);
    for (int layer = 0; layer < kHorizonLayers; ++layer) {
        const std::vector<Step> steps = StepsAlong(layer);
        for (int y = 0; y + kHorizonSpacing <= map.height; y += kHorizonSpacing) {
            for (int x = 0; x + kHorizonSpacing <= map.width; x += kHorizonSpacing) {
                const double slope = kHorizonSlopeScale * SteepestSlope(map, x, y, steps, highest);
                // A rise of 10 per pixel is a slope of 1, whose sine gives 180, and the product
                // repeats that byte as 0xB4B4B4B4.
                texels.push_back(static_cast<Argb>(255 * std::sin(std::atan(slope))) * 0x01010101);
            }
        }
    }
    return texels;
}
