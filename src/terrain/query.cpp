// terrain/query.cpp
//
// Inside, positions are (u, v) = (x, -y): along the map's columns and rows.
#include "terrain/query.h"

#include <algorithm>
#include <cstdlib>

#include "core/math/math.h"
#include "render/view.h"
#include "terrain/ground/tiles.h"
#include "terrain/sky/env_color.h"

namespace {

constexpr int32_t kFraction = kFixOne - 1;
constexpr int32_t kHalfUnit = kFixOne / 2;

// The coarse test and the ceiling read these levels of the pyramid.
constexpr int kCoarseCell = 4, kCoarseSide = kMapSize / kCoarseCell;
constexpr int kCeilingCell = 16, kCeilingSide = kMapSize / kCeilingCell;

int ImageAt(int32_t u, int32_t v) { return polytrn_SectorImage(v >> kSectorShift, u >> kSectorShift); }

MapPoint InImage(int image, int32_t u, int32_t v) {
    const MapPoint corner = polytrn_ImageCorner(image);
    return {corner.row + (v >> 16 & (kSectorSize - 1)), corner.column + (u >> 16 & (kSectorSize - 1))};
}

inline std::optional<MapPoint> Locate(int32_t u, int32_t v) {
    const int image = ImageAt(u, v);
    return image ? std::optional(InImage(image, u, v)) : std::nullopt;
}

// For many points close together: looks into the sector table only when a point lies in another sector than the last.
class SectorCursor {
public:
    int Image(int32_t u, int32_t v) {
        if (((u ^ u_) | (v ^ v_)) >> kSectorShift) image_ = ImageAt(u_ = u, v_ = v);
        return image_;
    }

private:
    int32_t u_ = 0, v_ = 0;
    int image_ = ImageAt(0, 0);
};

// Turns the world's y into v and back.
FixVec3 Mirrored(FixVec3 point) { return {point.x, -point.y, point.z}; }

// Walks a segment in steps of one length along the ground's axis that it follows most.
struct March {
    FixVec3 at, step;    // u, v, z
    int32_t step_share;  // of the whole segment, 16.16
    int32_t share_left = kFixOne;

    // False, and no step, when the next one would reach the end.
    bool Advance() {
        share_left -= step_share;
        if (share_left < 1) return false;
        at += step;
        return true;
    }
};

int64_t GroundLength(FixVec3 start, FixVec3 end) {
    return std::max(std::abs(int64_t{end.x - start.x}), std::abs(int64_t{end.y - start.y}));
}

March StartMarch(FixVec3 start, FixVec3 end, int step_units) {
    const FixVec3 way = Mirrored(end - start);
    const auto share = static_cast<int32_t>((int64_t{step_units} << 32) / GroundLength(start, end));
    return {Mirrored(start),
            {math_MulFixRound(way.x, share), math_MulFixRound(way.y, share), math_MulFixRound(way.z, share)},
            share};
}

bool IsUnderLowestGround(FixVec3 at, SectorCursor& sectors) {
    const int32_t u = at.x + kFixOne, v = at.y + kFixOne;  // a whole unit and not half of one, on purpose
    const int image = sectors.Image(u, v);
    if (image == 0) return at.z <= 0;
    const MapPoint point = InImage(image, u, v);
    const int cell = point.row / kCoarseCell * kCoarseSide + point.column / kCoarseCell;
    return at.z <= polytrn_PyramidLevel(kCoarseSide)[cell].low * kHalfUnit;
}

// The nearest sample rules most points out cheaply.
inline bool IsUnderSurface(FixVec3 at, SectorCursor& sectors) {
    const int32_t u = at.x + kHalfUnit, v = at.y + kHalfUnit;
    const int image = sectors.Image(u, v);
    if (image == 0) return at.z <= 0;
    return at.z <= polytrn_Sample(InImage(image, u, v)) << kSampleShift && at.z <= polytrn_GetHeightInterp(at.x, -at.y);
}

struct FineTrace {
    GroundTrace trace;
    FixVec3 last_step;  // in the world; what led to the point
};

FineTrace TraceFine(FixVec3 start, FixVec3 end) {
    if (!TerrainState.heights) return {{false, start}};
    if (GroundLength(start, end) < kFixOne / 16) {
        const int32_t height = polytrn_GetHeightInterp(start.x, start.y);
        if (height < std::min(start.z, end.z) || height > std::max(start.z, end.z)) return {{true, end}};
        return {{false, {start.x, start.y, height}}};
    }

    SectorCursor sectors;
    March march = StartMarch(start, end, 1);
    do {
        if (IsUnderSurface(march.at, sectors)) return {{false, Mirrored(march.at)}, Mirrored(march.step)};
    } while (march.Advance());

    // A steep segment can go into the ground within what is left of it.
    return {{!IsUnderSurface(Mirrored(end), sectors), end}, end - Mirrored(march.at)};
}

FixVec3 Shifted(FixVec3 vector, int bits) { return {vector.x >> bits, vector.y >> bits, vector.z >> bits}; }

FixVec3 OntoSurface(FixVec3 point, FixVec3 step) {
    const auto above_ground = [&point] { return int64_t{point.z} - polytrn_GetHeightInterp(point.x, point.y); };
    FixVec3 move = Mirrored(Shifted(Mirrored(step), 2));
    for (int i = 0; i < 9 && above_ground() < 0; ++i) point -= move;
    for (int i = 0; i < 9 && above_ground() > 0; ++i) point += move;
    for (int i = 0; i < 8; ++i, move = Shifted(move, 1)) point += above_ground() < 0 ? -move : move;
    return point;
}

const TileEntry* FirstTileTouching(int64_t u, int64_t v, int32_t reach) {
    for (const TileEntry& tile : polytrn_Tiles()) {
        const int64_t across = u - tile.x, down = v - tile.Row();
        if (across + reach >= 0 && across - reach <= kTileSize && down + reach >= 0 && down - reach <= kTileSize)
            return &tile;
    }
    return nullptr;
}

FixVec3 CameraAxis(int row, int32_t length) {
    const auto& axis = SceneCamera.view.m[row];
    return Shifted(
        {math_MulFixRound(axis[0], length), math_MulFixRound(axis[1], length), math_MulFixRound(axis[2], length)}, 6);
}

}  // namespace

int32_t polytrn_GetHeight(int32_t x, int32_t y) {
    const std::optional<MapPoint> point = Locate(x, -y);
    return point ? polytrn_Sample(*point) << kSampleShift : 0;
}

int32_t polytrn_GetHeightInterp(int32_t x, int32_t y) {
    const std::optional<MapPoint> point = Locate(x, -y);
    if (!point) return 0;
    const MapPoint next = polytrn_Neighbor(*point, 1, 1);
    const int32_t east = x & kFraction, west = kFixOne - east, south = -y & kFraction, north = kFixOne - south;
    const auto weighted = [](int row, int column, int32_t row_share, int32_t column_share) {
        return math_MulFixRound(polytrn_Sample({row, column}) << kSampleShift,
                                math_MulFixRound(row_share, column_share));
    };
    return weighted(point->row, point->column, north, west) + weighted(point->row, next.column, north, east) +
           weighted(next.row, point->column, south, west) + weighted(next.row, next.column, south, east);
}

int32_t polytrn_MapHeightInterp(int32_t column, int32_t row) {
    if (!TerrainState.heights) return 0;
    const auto twice_height_in = [row](int whole_column) {
        const int64_t north = polytrn_Sample({row >> 16 & (kMapSize - 1), whole_column & (kMapSize - 1)});
        const int64_t south = polytrn_Sample({((row >> 16) + 1) & (kMapSize - 1), whole_column & (kMapSize - 1)});
        return static_cast<int32_t>(2 * north + ((south - north) * (row & kFraction) >> 15));
    };
    const int32_t west = twice_height_in(column >> 16), east = twice_height_in((column >> 16) + 1);
    return (west + math_MulFix(east - west, column & kFraction)) << (kSampleShift - 1);
}

std::optional<GroundSlope> polytrn_GetSlope(int32_t x, int32_t y) {
    const std::optional<MapPoint> point = Locate(x, -y);
    return point ? std::optional(polytrn_SlopeAt(*point)) : std::nullopt;
}

int32_t polytrn_GetCeiling(int32_t x, int32_t y) {
    const int32_t u = x - kCeilingCell * kFixOne, v = -y - kCeilingCell * kFixOne;  // not half a cell, on purpose
    const std::optional<MapPoint> point = Locate(u, v);
    if (!point) return 0;
    const auto high = [&point](int rows, int columns) {
        const int row = (point->row / kCeilingCell + rows) % kCeilingSide;
        const int column = (point->column / kCeilingCell + columns) % kCeilingSide;
        return polytrn_PyramidLevel(kCeilingSide)[row * kCeilingSide + column].high;
    };
    const int east = u >> 12 & 255, west = 256 - east, south = v >> 12 & 255, north = 256 - south;
    return ((high(0, 0) * west + high(0, 1) * east) * north + (high(1, 0) * west + high(1, 1) * east) * south) / 2;
}

uint8_t polytrn_GetFoliageByte(int32_t x, int32_t y) {
    const std::optional<MapPoint> point = Locate(x, -y);
    return point && TerrainState.foliage_map.bytes ? TerrainState.foliage_map.At(point->row, point->column) : 0;
}

SurfaceKind polytrn_GetTileAttr(int32_t x, int32_t y) {
    if (!TerrainState.char_map.bytes) return SurfaceKind::kDirt;
    const std::optional<MapPoint> point = Locate(x, -y);
    if (!point) return SurfaceKind::kUnderwater;
    if (const TileEntry* tile = FirstTileTouching(x, -y, 0)) return polytrn_TileKind(*tile);
    return static_cast<SurfaceKind>(TerrainState.char_map.At(point->row, point->column));
}

bool polytrn_TilesInSquare(int32_t x, int32_t row, int32_t half_size) { return FirstTileTouching(x, row, half_size); }

Argb polytrn_GetLitColor(int32_t x, int32_t y) {
    if (!TerrainState.lit_colors) return 0;
    const Argb texel = TerrainState.lit_colors[(-y >> 16 & (kMapSize - 1)) * kMapSize + (x >> 16 & (kMapSize - 1))];
    return (texel & 0xFF000000) |
           env_PerChannel([](int light, int c) { return light * c >> 7; }, TerrainState.light_color, texel);
}

GroundTrace polytrn_RayHit(FixVec3 start, FixVec3 end) {
    if (end.z < polytrn_GetHeight(end.x, end.y)) return {false, start};
    if (GroundLength(start, end) < 2 * kFixOne) {
        const bool clear = polytrn_GetHeight(start.x, start.y) <= start.z;
        return {clear, clear ? end : start};
    }

    SectorCursor sectors;
    March march = StartMarch(start, end, kCoarseCell);
    do {
        if (IsUnderLowestGround(march.at, sectors)) return {false, Mirrored(march.at)};
    } while (march.Advance());
    return {true, end};
}

GroundTrace polytrn_SegmentHit(FixVec3 start, FixVec3 end) { return TraceFine(start, end).trace; }

GroundTrace polytrn_LineOfSight(FixVec3 start, FixVec3 end) {
    const FineTrace fine = TraceFine(start, end);
    if (fine.trace.clear || fine.last_step == FixVec3{}) return fine.trace;
    return {false, OntoSurface(fine.trace.point, fine.last_step)};
}

bool polytrn_VisibleFromCamera(FixVec3 position, int32_t size) {
    const FixVec3 eye = SceneCamera.position + FixVec3{0, 0, kFixOne};
    // Besides the top it tries two points, both on the same side, on purpose.
    const FixVec3 along = CameraAxis(0, size), aside = position + CameraAxis(1, size / 2);
    return polytrn_RayHit(eye, position + FixVec3{0, 0, size}).clear || polytrn_RayHit(eye, aside - along).clear ||
           polytrn_RayHit(eye, aside + along).clear;
}
