// tools/island/shape.cpp
//
// The island's heights: nature first, then what people have levelled and dug.
#include "terrain/ground/terrain_def.h"
#include "tools/island/island.h"
#include "tools/noise.h"

namespace {

// Heights are made on the grid of the finest patches and filled in evenly, so the ground drawn is the ground felt.
constexpr int kGridStep = 2;
constexpr int kGridSize = kMapSize / kGridStep;

constexpr float kRoadBank = 20;  // how far to the side its cuttings and dams reach

constexpr Place kRoadThrough[] = {{264, 488}, {296, 540}, {316, 610}, {356, 684}, {430, 738}, {520, 762},
                                  {604, 748}, {660, 700}, {696, 644}, {730, 624}, {760, 624}};

struct Hill {
    Place top;
    float height;                  // above the land round it
    float east_west, north_south;  // to its foot
};

constexpr Hill kHills[] = {
    // The ridge, which ends in the cliffs of the north coast.
    {{548, 590}, 42, 130, 165},
    {kSummit, 72, 165, 200},
    {{480, 225}, 38, 150, 125},
    // Those that stand alone.
    {{745, 330}, 22, 130, 130},
    {{270, 300}, 13, 110, 100},
    {{730, 800}, 15, 90, 80},
    {{150, 170}, 24, 90, 90},
};

struct Islet {
    Place middle;
    float radius;
};

// The first two grow onto the coast and shelter the harbour.
constexpr Islet kIslets[] = {{{856, 512}, 62}, {{830, 726}, 58}, {{150, 170}, 40}, {{850, 165}, 30}};

float Noise(Place p, float feature_size, int octaves, uint32_t salt) {
    return FractalNoise(p.column / feature_size, p.row / feature_size, octaves, kIslandSeed * 100 + salt);
}

// Metres inland from the coast; negative at sea.
float Inland(Place p) {
    const float coast = 385 + 88 * Noise(p, 165, 4, 1);
    const float cove = 60 * SmoothStep(170, 20, Distance(p, kBeach + Place{-50, 70}));
    const float bay = 70 * SmoothStep(150, 0, kBasin.DistanceTo(p));
    const float headland = 45 * SmoothStep(130, 0, kField.DistanceTo(p));
    float inland = coast + headland - cove - bay - Distance(p, {512, 512});
    for (const Islet& islet : kIslets) {
        inland = std::max(inland, islet.radius + 22 * Noise(p, 55, 3, 8) - Distance(p, islet.middle));
    }
    return inland;
}

float Hills(Place p) {
    const Place bent = p + Place{Noise(p, 150, 2, 2), Noise(p, 150, 2, 3)} * 34;
    float sum = 0;
    for (const Hill& hill : kHills) {
        const Place off = bent - hill.top;
        sum += hill.height *
               SmoothStep(1, -0.12f, Distance({}, {off.column / hill.east_west, off.row / hill.north_south}));
    }

    // Spurs and gullies, their crests rounded so that triangles can follow them.
    const auto crests = [&](float size, uint32_t salt) {
        const float n = Noise(bent, size, 1, salt);
        return 0.3f - std::sqrt(n * n + 0.006f);
    };
    return sum * (1 + 0.34f * crests(105, 4)) +
           std::min(sum, 30.0f) * (0.2f * crests(43, 5) + 0.025f * Noise(p, 15, 1, 6));
}

float NaturalHeight(Place p) {
    const float inland = Inland(p);
    const float shore_width = Mix(42.0f, 85.0f, SmoothStep(230, 70, Distance(p, kBeach)));
    if (inland < 0) {
        const float to_map_edge = std::min({p.column, p.row, kMapSize - p.column, kMapSize - p.row});
        const float shelf = 1 - std::min(-inland / (2.2f * shore_width), 1.0f);
        return kSeaLevel * shelf * shelf * SmoothStep(8, 70, to_map_edge);
    }
    const float ashore = std::min(inland / shore_width, 1.0f);
    const float lowland = 3.2f * ashore * (2 - ashore) + SmoothStep(20, 130, inland) * (3.5f + 4 * Noise(p, 85, 4, 7));
    return kSeaLevel + lowland + Hills(p) * SmoothStep(0, 75, inland);
}

float LevelledHeight(Place p) {
    float height = Mix(NaturalHeight(p), kFieldHeight, SmoothStep(60, 0, kField.DistanceTo(p)));
    height = Mix(height, std::min(height, 3.0f), SmoothStep(34, 0, kBasin.DistanceTo(p)));

    // Towards the basin the quay ends in a sloping wall, which runs out into a beach at both ends; towards the land it
    // runs out gently.
    const float beyond = std::max({kQuay.north_west.row - p.row, p.row - kQuay.south_east.row, 0.0f});
    const float beach = std::min(1.5f * beyond, 24.0f);
    const float down_the_wall =
        std::clamp((p.column - kQuay.south_east.column + beach) / (kQuayWallWidth + beach), 0.0f, 1.0f);
    return Mix(height, kFieldHeight, SmoothStep(34, 0, kQuay.DistanceTo(p)) * (1 - down_the_wall));
}

// Cuts every corner again and again, which leaves a smooth curve between the same ends.
Road LayRoad() {
    Road road(std::begin(kRoadThrough), std::end(kRoadThrough));
    for (int round = 0; round < 4; ++round) {
        Road finer = {road.front()};
        for (size_t i = 0; i + 1 < road.size(); ++i) {
            if (i > 0) finer.push_back(Mix(road[i], road[i + 1], 0.25f));
            if (i + 2 < road.size()) finer.push_back(Mix(road[i], road[i + 1], 0.75f));
        }
        finer.push_back(road.back());
        road = finer;
    }
    return road;
}

// The road follows the land without its bumps.
std::vector<float> RoadHeights(const Road& road) {
    std::vector<float> heights;
    for (const Place place : road) heights.push_back(std::max(LevelledHeight(place), kFieldHeight));
    for (int round = 0; round < 60; ++round) {
        for (size_t i = 1; i + 1 < heights.size(); ++i) {
            const bool on_level_ground =
                kField.DistanceTo(road[i]) < kRoadBank || kQuay.DistanceTo(road[i]) < kRoadBank;
            heights[i] = on_level_ground ? kFieldHeight : (heights[i - 1] + heights[i] + heights[i + 1]) / 3;
        }
    }
    return heights;
}

Grid<RoadFoot> FeetOnRoad(const Road& road) {
    Grid<RoadFoot> feet(kMapSize, kMapSize, {kRoadBank, 0});
    for (size_t i = 0; i + 1 < road.size(); ++i) {
        const int reach = static_cast<int>(kRoadBank + Distance(road[i], road[i + 1])) + 1;
        const int column = static_cast<int>(road[i].column), row = static_cast<int>(road[i].row);
        for (int y = row - reach; y <= row + reach; ++y) {
            for (int x = column - reach; x <= column + reach; ++x) {
                const RoadFoot foot = FootOnStretch(road, i, PlaceAt(x, y));
                if (foot.distance < feet.At(x, y).distance) feet.At(x, y) = foot;
            }
        }
    }
    return feet;
}

float WithRoad(float height, RoadFoot foot, const std::vector<float>& road_heights) {
    const size_t point = std::min(static_cast<size_t>(foot.along), road_heights.size() - 2);
    const float road = Mix(road_heights[point], road_heights[point + 1], foot.along - static_cast<float>(point));
    return Mix(height, road, SmoothStep(kRoadBank, kRoadHalfWidth + 1, foot.distance));
}

// The game walks on a cell's curved surface and draws it as two flat triangles. They differ by a quarter of the cell's
// twist, which must stay too little to be seen under a boot.
void LimitTwist(Grid<float>& grid) {
    constexpr float kMostTwist = 0.3f;
    for (int round = 0; round < 8; ++round) {
        for (int y = 0; y + 1 < grid.height; ++y) {
            for (int x = 0; x + 1 < grid.width; ++x) {
                float &a = grid.At(x, y), &b = grid.At(x + 1, y), &c = grid.At(x, y + 1), &d = grid.At(x + 1, y + 1);
                const float twist = a + d - b - c;
                const float excess = (twist - std::clamp(twist, -kMostTwist, kMostTwist)) / 4;
                a -= excess;
                d -= excess;
                b += excess;
                c += excess;
            }
        }
    }
}

float Between(const Grid<float>& grid, int x, int y) {
    const int west = x / kGridStep, east = (x + 1) / kGridStep % kGridSize;
    const int north = y / kGridStep, south = (y + 1) / kGridStep % kGridSize;
    return (grid.At(west, north) + grid.At(east, north) + grid.At(west, south) + grid.At(east, south)) / 4;
}

}  // namespace

RoadFoot FootOnStretch(const Road& road, size_t first, Place place) {
    const Place way = road[first + 1] - road[first], off = place - road[first];
    const float share = std::clamp(
        (off.column * way.column + off.row * way.row) / (way.column * way.column + way.row * way.row), 0.0f, 1.0f);
    return {Distance(off, way * share), static_cast<float>(first) + share};
}

IslandShape ShapeIsland() {
    IslandShape island = {{kMapSize, kMapSize}, {kMapSize, kMapSize}, LayRoad()};
    const Grid<RoadFoot> feet = FeetOnRoad(island.road);
    const std::vector<float> road_heights = RoadHeights(island.road);

    Grid<float> coarse(kGridSize, kGridSize);
    coarse.Paint([&](int x, int y) {
        return WithRoad(LevelledHeight(PlaceAt(x, y) * kGridStep), feet.At(x * kGridStep, y * kGridStep), road_heights);
    });
    LimitTwist(coarse);
    island.heights.Paint([&](int x, int y) { return Between(coarse, x, y); });
    island.road_distance.Paint([&](int x, int y) { return feet.At(x, y).distance; });
    return island;
}
