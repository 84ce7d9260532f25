// tools/island/paving.cpp
//
// The road bends freely, so each of its tiles gets a cell of the strip to itself. The quay's share one, and those of
// its wall another.
#include <stdexcept>

#include "terrain/ground/terrain_def.h"
#include "terrain/ground/tiles.h"
#include "tools/island/island.h"
#include "tools/noise.h"

namespace {

constexpr int kTileMetres = kTileSize / kFixOne;
constexpr int kCellPixels = 64;
constexpr int kPixelsPerMetre = kCellPixels / kTileMetres;
constexpr int kCellsPerRow = 8, kCellRows = 16;

constexpr Vec3 kGravel = {126, 116, 98}, kWheelTrack = {146, 136, 116}, kConcrete = {104, 103, 98};
constexpr Vec3 kCoping = {150, 148, 140}, kWallStone = {112, 112, 110}, kSeaweed = {48, 60, 46};

// The wall's tiles lie this far over the quay, so that they do not make stone of the water before it.
constexpr int kWallOverlap = 9;

struct Paving {
    Picture strip{kCellsPerRow * kCellPixels, kCellRows* kCellPixels, ToArgb(kGravel, 0)};
    std::vector<TileEntry> tiles;
    std::string kinds;
    int cells = 0;

    template <class Painter>
    uint8_t AddCell(const char* kind, Painter paint) {
        if (cells == kCellsPerRow * kCellRows) throw std::runtime_error("the island's road needs a larger tile strip");
        for (int y = 0; y < kCellPixels; ++y) {
            for (int x = 0; x < kCellPixels; ++x) {
                strip.At(cells % kCellsPerRow * kCellPixels + x, cells / kCellsPerRow * kCellPixels + y) = paint(x, y);
            }
        }
        kinds += "INDEX_" + std::to_string(cells) + " " + kind + "\n";
        return static_cast<uint8_t>(cells++);
    }

    void AddTile(int column, int row, uint8_t cell) { tiles.push_back({column * kFixOne, -row * kFixOne, cell}); }
};

// Laid like bricks, two metres by one. `seed` tells the cells apart.
Argb ConcreteSlabs(int x, int y, uint32_t seed) {
    constexpr int kDeep = kPixelsPerMetre, kLong = 2 * kDeep;
    const int row = y / kDeep, along = (x + row % 2 * kDeep) % kCellPixels;
    const bool joint = along % kLong == 0 || y % kDeep == 0;
    const float stains = FractalNoise(static_cast<float>(x) / 16, static_cast<float>(y) / 16, 3, seed, 4);
    return ToArgb(kConcrete *
                  (0.93f + 0.12f * WhiteNoise(along / kLong, row, seed) + 0.1f * stains - (joint ? 0.05f : 0)));
}

// Courses of dressed stone under a coping, overgrown from the water line down.
Argb QuayWall(int x, int y) {
    constexpr int kCoursePixels = 3, kBlockPixels = 8;
    const int from_top = x - kWallOverlap * kPixelsPerMetre + kCoursePixels;
    const float down = static_cast<float>(from_top - kCoursePixels) / kPixelsPerMetre;
    if (from_top < 0 || down >= kQuayWallWidth) return ToArgb(kWallStone, 0);

    const int course = from_top / kCoursePixels;
    const int along = (y + course * kBlockPixels / 2) % kCellPixels;
    const bool joint = along % kBlockPixels == 0 || from_top % kCoursePixels == kCoursePixels - 1;
    const float shade = joint ? 0.66f : 0.88f + 0.24f * WhiteNoise(course, along / kBlockPixels, kIslandSeed);
    return ToArgb(Mix(course == 0 ? kCoping : kWallStone, kSeaweed, 0.85f * SmoothStep(1, 2, down)) * shade);
}

Argb GravelRoad(Place place, float off_middle) {
    const float worn = FractalNoise(place.column / 2.5f, place.row / 2.5f, 3, kIslandSeed + 1);
    const float in_track = SmoothStep(0.75f, 0.15f, std::abs(off_middle - 1.15f + 0.15f * worn));
    const float opacity = SmoothStep(kRoadHalfWidth + 0.4f, kRoadHalfWidth - 0.7f, off_middle + 0.5f * worn);
    return ToArgb(Mix(kGravel, kWheelTrack, in_track) * (1 + 0.06f * worn), 255 * opacity);
}

void PaveRoadTile(Paving& paving, const Road& road, int column, int row) {
    const Place corner = PlaceAt(column, row);
    const Plot plot = {corner, corner + PlaceAt(kTileMetres, kTileMetres)};
    std::vector<size_t> stretches;
    for (size_t i = 0; i + 1 < road.size(); ++i) {
        if (plot.DistanceTo(road[i]) < kTileMetres) stretches.push_back(i);
    }
    if (stretches.empty()) return;

    Picture cell(kCellPixels, kCellPixels);
    cell.Paint([&](int x, int y) {
        const Place place = corner + (PlaceAt(x, y) + Place{0.5f, 0.5f}) * (1.0f / kPixelsPerMetre);
        float distance = kTileMetres;
        for (const size_t i : stretches) distance = std::min(distance, FootOnStretch(road, i, place).distance);
        return GravelRoad(place, distance);
    });
    if (std::ranges::none_of(cell.cells, [](Argb pixel) { return pixel >> 24 > 32; })) return;
    paving.AddTile(column, row, paving.AddCell("DAV_PACKEDDIRT", [&](int x, int y) { return cell.At(x, y); }));
}

void PaveQuayWall(Paving& paving) {
    const uint8_t stones = paving.AddCell("DAV_STONE", QuayWall);
    const int column = static_cast<int>(kQuay.south_east.column) - kWallOverlap;
    for (float row = kQuay.north_west.row; row < kQuay.south_east.row; row += kTileMetres)
        paving.AddTile(column, static_cast<int>(row), stones);
}

}  // namespace

void PaveIsland(const Road& road, GameFiles& game) {
    Paving paving;
    constexpr int kSlabCells = 4;
    for (uint32_t seed = kIslandSeed; seed < kIslandSeed + kSlabCells; ++seed)
        paving.AddCell("DAV_CEMENT", [=](int x, int y) { return ConcreteSlabs(x, y, seed); });
    for (int row = 0; row < kMapSize; row += kTileMetres) {
        for (int column = 0; column < kMapSize; column += kTileMetres) {
            if (kQuay.DistanceTo(PlaceAt(column + kTileMetres / 2, row + kTileMetres / 2)) == 0) {
                paving.AddTile(column, row, static_cast<uint8_t>(kSlabCells * WhiteNoise(column, row, kIslandSeed)));
            } else {
                PaveRoadTile(paving, road, column, row);
            }
        }
    }

    PaveQuayWall(paving);

    ByteWriter block;
    block.Write(TileInfoHeader::For(paving.tiles.size()));
    for (const TileEntry& tile : paving.tiles) block.Write(tile);
    game.packed["isle1.til"] = block.bytes;
    game.packed["isle1t.tga"] = EncodeTga(paving.strip);
    game.packed["isle1t.dav"] = WithCrLf(paving.kinds);
}
