#include "terrain/plants/foliage.h"

#include <set>

#include "core/math/geometry.h"
#include "core/math/math_float.h"
#include "core/random.h"
#include "glib/textures/texture.h"
#include "render/view.h"
#include "terrain/draw.h"
#include "terrain/plants/foliage_near.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "tests/support/drawn_ground.h"

namespace {

// Grass grows west of x = 96 and, with the bushes, east of x = 512.
void LoadMeadow(DrawnGround& ground, std::string_view grass_keys = "") {
    const auto plants = IndexedPicture(64, 64).Paint([](int x, int) { return x < 6 ? 1 : x >= 32 ? 2 : 0; });
    ground.folder.Put("f.pcx", EncodePcx(plants, GreyPalette()));
    ground.LoadPlain("polytrn_foliagemap f.pcx\nfoliage\ngraphic grass\nmatch 1 2\n" + std::string(grass_keys) +
                     "end\nfoliage\ngraphic bush\nmatch 2\nend\nfoliage\ngraphic nothing\nmatch 1\nend\n");
}

std::vector<gfx::RecordedDraw> PlantDraws(const DrawnGround& ground) {
    std::vector<gfx::RecordedDraw> draws;
    for (const gfx::RecordedDraw& draw : ground.glib.calls.draws)
        if (draw.stride == sizeof(FoliageVertex)) draws.push_back(draw);
    return draws;
}

// Where the first vertex of each plant was drawn, as (x, y) of the world.
std::set<std::pair<float, float>> DrawnPlants(const DrawnGround& ground, int type) {
    std::set<std::pair<float, float>> plants;
    for (const gfx::RecordedDraw& draw : PlantDraws(ground)) {
        if (draw.state.textures[0] != Foliage.types[type].Texture()->Native()) continue;
        const std::vector<FoliageVertex> vertices = draw.Vertices<FoliageVertex>();
        const auto& sector = draw.state.vertex_constants;
        for (size_t first = 0; first < vertices.size(); first += Foliage.types[type].indices.size())
            plants.insert({vertices[first].position.z + sector[14][3], -(vertices[first].position.x + sector[12][3])});
    }
    return plants;
}

TEST(Foliage, GrowsWhereTheMapSaysAndAlwaysAlike) {
    DrawnGround ground;
    ErrorsOf([&] { LoadMeadow(ground); });
    EXPECT_FALSE(Foliage.types[2].Grows()) << "its model is missing";
    ground.LookDownOn(96, -600, 35);
    ground.DrawFrame();
    const auto grass = DrawnPlants(ground, 0);
    EXPECT_GT(grass.size(), 100u);
    for (const auto& [x, y] : grass) ASSERT_LT(x, 96 + 2);
    EXPECT_TRUE(DrawnPlants(ground, 1).empty());

    const int built = foliage_GetBufferStats().cells_built;
    ground.DrawFrame();
    EXPECT_EQ(foliage_GetBufferStats().cells_built, built) << "cells are kept";

    ground.LookDownOn(700, -100, 35);
    ground.DrawFrame();
    EXPECT_FALSE(DrawnPlants(ground, 1).empty());

    foliage_ResetCellCache();
    ground.LookDownOn(96, -600, 35);
    ground.DrawFrame();
    EXPECT_EQ(DrawnPlants(ground, 0), grass) << "a player who comes back finds his hiding place";
}

TEST(Foliage, CellsBeyondSixtyFourOrWithoutABufferWaitForTheNextFrame) {
    DrawnGround ground;
    ErrorsOf([&] { LoadMeadow(ground); });
    std::vector<SelectedPatch> leaves;
    for (int leaf = 0; leaf < 70; ++leaf)
        leaves.push_back({{polytrn_PatchKey({leaf / 4 * kLeafSize, leaf % 4 * kLeafSize}), kQuadTreeDepth}});
    const auto build = [&] {
        const int before = foliage_CellsBuilt();
        foliage_BuildCellsFor(0, leaves);
        return foliage_CellsBuilt() - before;
    };
    GStaticVB::PreResetCB();
    EXPECT_EQ(build(), 0);
    GStaticVB::PostResetCB();
    for (const int expected : {64, 6, 0}) EXPECT_EQ(build(), expected);
}

TEST(Foliage, KeepsOffTheRoadsUnlessForcedOn) {
    DrawnGround ground;
    for (const bool forced : {false, true}) {
        ErrorsOf([&] { LoadMeadow(ground, forced ? "attrib forceon\n" : ""); });
        LayTiles({{48 * kFixOne, -592 * kFixOne, 0, 0, 0}});
        ground.LookDownOn(56, -600, 35);
        ground.DrawFrame();
        const auto on_road = [](std::pair<float, float> at) {
            return std::abs(at.first - 56) < 8 && std::abs(at.second + 600) < 8;
        };
        EXPECT_EQ(std::ranges::any_of(DrawnPlants(ground, 0), on_road), forced);
    }
}

TEST(Foliage, FadesWithDistanceAndIsDrawnOnItsSideOfTheWater) {
    DrawnGround ground;
    ErrorsOf([&] { LoadMeadow(ground); });
    const struct {
        double distance;
        bool heat_sight;
        float opacity;
        size_t passes;
    } cases[] = {{15, false, 1, 2}, {31, false, 0.5f, 2}, {40, false, 0.0909f, 1}, {15, true, 0.1f, 1}};
    for (const auto& c : cases) {
        ground.LookFrom(Metres(40, -40, DrawnGround::kPlainHeight + c.distance), {90, -90});
        ground.DrawFrame();
        ground.glib.calls.Clear();
        polytrn_DrawNearFoliage({.side = WaterSide::kCamera, .heat_sight = c.heat_sight});

        // The cell under the eye is the nearest, and so the last.
        const std::vector<gfx::RecordedDraw> draws = PlantDraws(ground);
        ASSERT_FALSE(draws.empty());
        EXPECT_NEAR(draws.back().state.vertex_constants[6][3], c.opacity, 0.001);
        EXPECT_EQ(std::ranges::count(draws, draws.back().vertex_bytes, &gfx::RecordedDraw::vertex_bytes), c.passes);
    }

    EnvDef.water_level = (DrawnGround::kPlainHeight + 2) * kFixOne;
    for (const bool under_water : {false, true}) {
        for (const WaterSide side : {WaterSide::kFar, WaterSide::kCamera}) {
            ground.glib.calls.Clear();
            polytrn_DrawNearFoliage({side, under_water});
            EXPECT_EQ(PlantDraws(ground).empty(), (side == WaterSide::kCamera) != under_water);
        }
    }
}

TEST(Foliage, TheSpotsOfACellFollowFromItsPlaceInTheSector) {
    const auto spots = foliage_Spots(0x00300040);
    // The stream starts at 0x00300040 + 0xA55B1EED and first gives this.
    uint32_t stream = 0xA58B1F2D;
    EXPECT_NEAR(spots[0].column, 1 + math_RandStep(stream) * 1.8 / 65536, 1e-4);
    EXPECT_NEAR(spots[0].row, 1 + math_RandStep(stream) * 1.8 / 65536, 1e-4);
    EXPECT_EQ(foliage_Spots(0x02300240)[35].angle, spots[35].angle);
    for (const PlantSpot& spot : spots) EXPECT_LT(std::max(spot.row, spot.column), kLeafSize);
}

// The middles of the plants that were drawn round an object.
std::vector<FixVec3> CoverAround(DrawnGround& ground, FixVec3 object, int32_t radius) {
    ground.glib.calls.Clear();
    foliage_DrawType(0, object, radius, 64);
    std::vector<FixVec3> plants;
    for (const gfx::RecordedDraw& draw : ground.glib.calls.draws) {
        const int count = draw.prim_count * 3 / Foliage.types[0].IndexCount();
        EXPECT_LE(count, 21);
        for (int plant = 0; plant < count; ++plant) {
            const auto mean = [&](int row) {
                const float* corners = draw.state.vertex_constants[12 + 4 * plant + row];
                return (corners[0] + corners[1] + corners[2] + corners[3]) / 4;
            };
            plants.push_back(math_VecFromD3D({mean(0), mean(1), mean(2)}));
        }
    }
    return plants;
}

bool GrowsInTheLeaf(FixVec3 plant) {
    const int column = (plant.x >> 16) & -kLeafSize, row = (-plant.y >> 16) & -kLeafSize;
    return std::ranges::any_of(foliage_Spots(column << 16 | row), [&](const PlantSpot& spot) {
        const FixVec3 way = plant - FixVec3{math_FloatToFix(column + spot.column), -math_FloatToFix(row + spot.row), 0};
        return math_FlatLength(way) < kFixOne / 50;
    });
}

TEST(Foliage, CoverStandsRoundDistantObjectsAndFollowsThemEveryEighthFrame) {
    DrawnGround ground;
    ErrorsOf([&] { LoadMeadow(ground); });
    ground.LookFrom(Metres(560, -96, 12), {});
    view_Apply(SceneCamera);
    EXPECT_TRUE(CoverAround(ground, Metres(597, -96, 10), 4 * kFixOne).empty()) << "the real plants stand there";

    TerrainFrame.number = 1;
    const FixVec3 soldier = Metres(640, -96, 10);
    const std::vector<FixVec3> plants = CoverAround(ground, soldier, 4 * kFixOne);
    EXPECT_GE(plants.size(), 4u);
    for (const FixVec3 plant : plants) {
        EXPECT_LE(std::max(std::abs(plant.x - soldier.x), std::abs(plant.y - soldier.y)), 4 * kFixOne);
        EXPECT_EQ(plant.z, soldier.z);
        EXPECT_TRUE(GrowsInTheLeaf(plant)) << "near by, other plants stand there";
    }

    EXPECT_EQ(CoverAround(ground, soldier, 20 * kFixOne), plants);
    TerrainFrame.number = 8;
    EXPECT_EQ(CoverAround(ground, soldier, 20 * kFixOne).size(), 4u * 21);
    EXPECT_TRUE(CoverAround(ground, Metres(640, 96, 0), 20 * kFixOne).empty()) << "off the map";
}

}  // namespace
