// tools/island/maps.cpp
//
// What covers the island's ground. One judgement per spot feeds all four maps, so colour, grain, footsteps and plants
// agree with each other.
#include "render/models/surface_kind.h"
#include "terrain/ground/terrain_def.h"
#include "tools/island/island.h"
#include "tools/noise.h"

namespace {

// The day's light brightens these by about a third.
constexpr Vec3 kLushGrass = {62, 88, 42}, kDryGrass = {108, 112, 60}, kScrub = {44, 64, 38};
constexpr Vec3 kHeath = {92, 84, 58}, kEarth = {108, 94, 70}, kPaved = {99, 98, 94};
constexpr Vec3 kDarkRock = {78, 76, 74}, kPaleRock = {124, 119, 108};
constexpr Vec3 kDrySand = {172, 158, 120}, kWetSand = {122, 112, 86}, kSeaBed = {30, 58, 66}, kFoam = {214, 222, 218};

// The foliage map's values; "match" in isle1.trn names them.
enum Plants : uint8_t { kNoPlants, kGrassOnly, kGrassAndBushes };

// Shares from 0 to 1, each laid over those before it.
struct Cover {
    float height;
    float scrub, earth, sand, rock;
    Vec3 color;
};

float Noise(int x, int y, float feature_size, int octaves, uint32_t salt) {
    return FractalNoise(static_cast<float>(x) / feature_size, static_cast<float>(y) / feature_size, octaves,
                        kIslandSeed * 200 + salt);
}

// Where no tiles are drawn, the slabs must do with a metre for each pixel.
Vec3 PavedAt(int x, int y) {
    constexpr int kSlab = 4;
    const bool joint = x % kSlab == 0 || y % kSlab == 0;
    return kPaved * (0.96f + 0.08f * WhiteNoise(x / kSlab, y / kSlab, kIslandSeed) - (joint ? 0.09f : 0));
}

struct Relief {
    float steepness;  // metres of rise in a metre
    float hollow;     // metres below the land round it
};

Relief ReliefAt(const Grid<float>& heights, int x, int y) {
    const auto at = [&](int dx, int dy) { return heights.At((x + dx) & (kMapSize - 1), (y + dy) & (kMapSize - 1)); };
    return {Distance({}, {at(1, 0) - at(-1, 0), at(0, 1) - at(0, -1)}) / 2,
            (at(9, 0) + at(-9, 0) + at(0, 9) + at(0, -9)) / 4 - at(0, 0)};
}

Cover CoverAt(const IslandShape& island, int x, int y) {
    Cover cover = {island.heights.At(x, y), 0, 0, 1, 0, kSeaBed};
    if (cover.height < 0.5f) return cover;  // the same as the flat ground beyond the map

    const Place place = PlaceAt(x, y);
    const Relief relief = ReliefAt(island.heights, x, y);
    const float broad = Noise(x, y, 70, 3, 1), patchy = Noise(x, y, 17, 3, 2),
                speckle = WhiteNoise(x, y, kIslandSeed) - 0.5f;
    const float above_sea = cover.height - kSeaLevel;
    const float wild = SmoothStep(0, 30, kField.DistanceTo(place)) * SmoothStep(5, 14, island.road_distance.At(x, y));
    const float sand_line =
        Mix(0.9f, 2.3f, SmoothStep(190, 80, Distance(place, kBeach)) * SmoothStep(20, 70, kField.DistanceTo(place)));

    cover.scrub = wild * SmoothStep(0.2f, 0.45f, 0.5f * patchy - 0.55f * broad + 0.5f * relief.hollow);
    cover.earth = std::max({SmoothStep(6.5f, 3, island.road_distance.At(x, y) + 1.5f * patchy),
                            SmoothStep(9, 1, kQuay.DistanceTo(place) + 5 * patchy)});
    for (const Plot& yard : kBareYards)
        cover.earth = std::max(cover.earth, SmoothStep(7, 1, yard.DistanceTo(place) + 3 * patchy));
    cover.sand = SmoothStep(sand_line + 0.35f, sand_line - 0.25f, above_sea + 0.45f * patchy);
    cover.rock =
        SmoothStep(0.62f, 0.82f, relief.steepness + 0.2f * patchy + 0.0028f * above_sea - 0.1f * relief.hollow);

    Vec3 color = Mix(kLushGrass, kDryGrass, SmoothStep(-0.5f, 0.8f, broad + 0.35f * patchy - 0.4f * relief.hollow));
    color = Mix(color, kHeath, 0.75f * SmoothStep(32, 62, above_sea + 16 * broad + 10 * patchy));
    color = Mix(Mix(color, kScrub, 0.8f * cover.scrub), kEarth, cover.earth);
    color = Mix(color, Mix(kWetSand, kDrySand, SmoothStep(0.05f, 0.5f, above_sea)), cover.sand);
    const float from_water = above_sea / std::max(relief.steepness, 0.05f);  // metres
    const float foam = SmoothStep(1.6f, 0.4f, from_water + Noise(x, y, 5, 2, 4)) * SmoothStep(-5, -2, from_water);
    color = Mix(color, kFoam, 0.6f * foam * cover.sand);
    color = Mix(color, Mix(kDarkRock, kPaleRock, SmoothStep(-0.6f, 0.6f, patchy + speckle / 2)), cover.rock);
    color = color * (1 + 0.07f * speckle * (1 - 0.7f * cover.sand) - 0.08f * std::clamp(relief.hollow, -1.0f, 1.5f));
    color = Mix(color, PavedAt(x, y), SmoothStep(2, 0, kQuay.DistanceTo(place)));  // the maps show no tiles
    cover.color = Mix(color, kSeaBed, SmoothStep(kSeaLevel + 0.6f, 0.5f, cover.height));
    return cover;
}

// The weights of the three detail layers: grass, grit, rock.
Argb BlendWeights(const Cover& cover) {
    const float grit = std::max(cover.earth, cover.sand);
    return ToArgb(Vec3{(1 - grit) * (1 - cover.rock), grit * (1 - cover.rock), cover.rock} * 255);
}

SurfaceKind KindOf(const Cover& cover) {
    if (cover.height < kSeaLevel) return SurfaceKind::kUnderwater;
    if (cover.rock > 0.5f) return SurfaceKind::kStone;
    if (cover.sand > 0.5f) return SurfaceKind::kSand;
    return cover.earth > 0.5f ? SurfaceKind::kDirt : SurfaceKind::kGrass;
}

Plants PlantsOn(const Cover& cover) {
    if (std::max({cover.earth, cover.sand, cover.rock}) > 0.25f) return kNoPlants;
    return cover.scrub > 0.6f ? kGrassAndBushes : kGrassOnly;
}

// The maps other than the colours need only a cell for every two metres.
template <class Cell, class Judge>
Grid<Cell> HalfSizeMap(const Grid<Cover>& covers, Judge judge) {
    return Grid<Cell>(kMapSize / 2, kMapSize / 2).Paint([&](int x, int y) {
        return static_cast<Cell>(judge(covers.At(2 * x + 1, 2 * y + 1)));
    });
}

}  // namespace

Grid<uint8_t> PaintIslandMaps(const IslandShape& island, GameFiles& game) {
    Grid<Cover> covers(kMapSize, kMapSize);
    covers.Paint([&](int x, int y) { return CoverAt(island, x, y); });

    // Opaque. The alpha is shade painted in beforehand: the maps and the ground without pixel shaders are multiplied by
    // it, the ground with them is not, so only at 255 do all of them agree.
    game.packed["isle1c.tga"] =
        EncodeTga(Picture(kMapSize, kMapSize).Paint([&](int x, int y) { return ToArgb(covers.At(x, y).color); }));
    game.packed["isle1b.tga"] = EncodeTga(HalfSizeMap<Argb>(covers, BlendWeights));
    const Grid<uint8_t> kinds = HalfSizeMap<uint8_t>(covers, KindOf);
    game.packed["isle1m.pcx"] = EncodePcx(kinds, GreyPalette());
    game.packed["isle1f.pcx"] = EncodePcx(HalfSizeMap<uint8_t>(covers, PlantsOn), GreyPalette());
    return kinds;
}
