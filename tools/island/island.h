// tools/island/island.h
//
// The sample island "isle1", made from the numbers below. A ridge runs down its middle and hides the halves from each
// other; in the west lie a flat field and a beach, in the east a harbour, and a road joins them round the ridge's
// southern end. Places are (column, row) of the map in metres, which is the world's (x, -y).
#pragma once

#include <cmath>

#include "tools/game_files.h"
#include "tools/picture.h"

struct Place {
    float column, row;

    friend constexpr Place operator+(Place a, Place b) { return {a.column + b.column, a.row + b.row}; }
    friend constexpr Place operator-(Place a, Place b) { return {a.column - b.column, a.row - b.row}; }
    friend constexpr Place operator*(Place a, float k) { return {a.column * k, a.row * k}; }
};

constexpr Place PlaceAt(int column, int row) { return {static_cast<float>(column), static_cast<float>(row)}; }

inline float Distance(Place a, Place b) {
    const Place way = b - a;
    return std::sqrt(way.column * way.column + way.row * way.row);
}

struct Plot {
    Place north_west, south_east;

    // 0 inside.
    float DistanceTo(Place p) const {
        return Distance(p, {std::clamp(p.column, north_west.column, south_east.column),
                            std::clamp(p.row, north_west.row, south_east.row)});
    }
};

inline constexpr uint32_t kIslandSeed = 41;
inline constexpr float kSeaLevel = 8;  // "water_height" in isle1.trn says the same in half metres
inline constexpr float kFieldHeight = 10;
inline constexpr Plot kField = {{208, 448}, {368, 640}};
inline constexpr Place kSummit = {528, 400};
inline constexpr Place kBeach = {290, 790};
inline constexpr Plot kQuay = {{752, 576}, {800, 672}};  // paved, at the field's height; on the tiles' grid
inline constexpr float kQuayWallWidth = 6;               // east of the quay, from its edge down to the basin's floor

// Grass would grow through the floors of their buildings, and through a wall.
inline constexpr Plot kBareYards[] = {
    {{214, 550}, {234, 574}},                            // the relay station's
    {{282, 478}, {290, 486}},                            // the farmhouse's
    {{245, 625}, {255, 627}},                            // the Depot's gate
    {{257, 632}, {261, 636}},                            // under what lies flat on the grass: the Depot's ...
    {{280, 628}, {288, 636}}, {{268, 562}, {276, 570}},  // ... the South Road's ...
    {{274, 544}, {278, 548}}, {{419, 811}, {421, 813}},  // ... and the Cape's
    {{599, 811}, {601, 813}},
};

inline constexpr Plot kBasin = {{806, 590}, {1000, 660}};
inline constexpr float kRoadHalfWidth = 3.2f;

// The road's middle line, as points a few metres apart.
using Road = std::vector<Place>;

struct RoadFoot {
    float distance;
    float along;  // in points of the road, with a fraction
};

// The nearest point of the road's stretch from point `first` to the next.
RoadFoot FootOnStretch(const Road& road, size_t first, Place place);

struct IslandShape {
    Grid<float> heights;        // metres, one sample a metre
    Grid<float> road_distance;  // exact only near the road
    Road road;
};

IslandShape ShapeIsland();

// The colour, blend, char and foliage maps. Answers the char map: a SurfaceKind for every two metres.
Grid<uint8_t> PaintIslandMaps(const IslandShape& island, GameFiles& game);

// The tiles of the road and the quay, with their strip picture and its kinds.
void PaveIsland(const Road& road, GameFiles& game);

// The ground seen from close by, and the marks that blasts leave on it.
void PaintGroundTextures(GameFiles& game);

// The builder's step: all of the above, and the storage.
void BuildIsland(GameFiles& game);

// A later step: the same island in the expansion "dry". It needs the plants' pictures too.
void DryIslandOut(GameFiles& game);
