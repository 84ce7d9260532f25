// tests/terrain/query_test.cpp
//
// When these fail, soldiers sink or float, and rounds and glances go through hills.
#include "terrain/query.h"

#include <gmock/gmock.h>

#include "code/dcb.h"
#include "loop/mission_world.h"
#include "mission/mission_header.h"
#include "netgame/net_game.h"
#include "render/view.h"
#include "terrain/ground/tiles.h"
#include "terrain/load.h"
#include "terrain/sky/env_def.h"
#include "tests/support/test_terrain.h"
#include "tools/island/island.h"
#include "weapons/line_of_sight.h"

namespace {

constexpr int32_t M(double metres) { return math_FloatToFix(metres); }

// Every sample tells where it is.
Grid<uint16_t> Numbered() {
    return Grid<uint16_t>(kMapSize, kMapSize).Paint([](int column, int row) { return 16 * row + 4 * column; });
}

// A cone of 40 m on a plain at 10 m.
Grid<uint16_t> Cone(Place top) {
    return Grid<uint16_t>(kMapSize, kMapSize).Paint([=](int column, int row) {
        return static_cast<uint16_t>(256 * (10 + std::max(0.0f, 40 - Distance(PlaceAt(column, row), top))));
    });
}

TEST(TerrainQuery, HeightsAndSlopesComeFromTheRightSamples) {
    const TestTerrain terrain;
    terrain.Load(Numbered(), "lock_topleft 1 0\n");
    EXPECT_EQ(polytrn_GetHeight(M(600.5), M(-700.25)), (16 * 700 + 4 * 600) << 8);
    EXPECT_EQ(polytrn_GetHeightInterp(M(600.5), M(-700.25)), (16 * 700 + 4 * 600 + 2 + 4) << 8);
    EXPECT_EQ(polytrn_MapHeightInterp(M(600.5 - 1024), M(700.25)), (16 * 700 + 4 * 600 + 2 + 4) << 8);
    EXPECT_EQ(polytrn_GetSlope(M(600), M(-700)), (GroundSlope{8, 32}));
    EXPECT_EQ(polytrn_GetCeiling(M(16), M(-16)), M(1.5));  // the first 16 units reach 1.25 m

    // The locked quadrant goes on with its own first column, the one below it with its neighbour's.
    EXPECT_EQ(polytrn_GetHeightInterp(M(511.5), 0), (4 * 511 / 2) << 8);
    EXPECT_EQ(polytrn_GetHeightInterp(M(511.5), M(-512)), (16 * 512 + 4 * 511 + 2) << 8);

    for (const FixVec3 off : {Metres(10, 0.5, 0), Metres(1024, -5, 0), FixVec3{INT32_MIN, INT32_MIN}}) {
        EXPECT_EQ(polytrn_GetHeightInterp(off.x, off.y), 0);
        EXPECT_EQ(polytrn_GetSlope(off.x, off.y), std::nullopt);
    }
}

TEST(TerrainQuery, WithoutATerrainEverythingIsOffIt) {
    polytrn_FreeMaps();
    EXPECT_EQ(polytrn_GetHeight(M(5), M(-5)), 0);
    EXPECT_EQ(polytrn_GetCeiling(M(50), M(-50)), 0);
    EXPECT_EQ(polytrn_GetTileAttr(0, 0), SurfaceKind::kDirt);
    EXPECT_EQ(polytrn_GetLitColor(0, 0), 0u);
    EXPECT_TRUE(polytrn_RayHit(Metres(0, 0, 1), Metres(99, -99, 1)).clear);
}

TEST(TerrainQuery, TilesLieOnTheCharMapAndAreLoadedForNetworkGames) {
    const TestTerrain terrain;
    IndexedPicture kinds(4, 4, static_cast<uint8_t>(SurfaceKind::kSand));
    kinds.At(3, 1) = static_cast<uint8_t>(SurfaceKind::kMud);
    terrain.Put("kinds.pcx", EncodePcx(kinds, GreyPalette()));
    terrain.Put("short.pcx", EncodePcx(IndexedPicture(8, 4, 1), GreyPalette()));
    terrain.PutText("strip.dav", "index_12 dav_grass\nINDEX_256 DAV_ICE\nINDEX_-1 DAV_ICE\n");
    ByteWriter block;
    block.Write(TileInfoHeader::For(1));
    block.Write(TileEntry{M(16), M(-16), 12});
    terrain.Put("roads.til", block.bytes);

    NetGame.networked = true;
    const std::string errors = ErrorsOf([&] {
        terrain.Load(Numbered(),
                     "polytrn_charmap kinds.pcx\npolytrn_tilestrip strip.tga\npolytrn_tileinfo "
                     "roads\npolytrn_foliagemap short.pcx\n");
    });
    NetGame.networked = false;

    const std::pair<FixVec3, SurfaceKind> cases[] = {
        {Metres(20, -20, 0), SurfaceKind::kGrass}, {Metres(32, -32, 0), SurfaceKind::kGrass},
        {Metres(20, -40, 0), SurfaceKind::kSand},  {Metres(20, -15, 0), SurfaceKind::kSand},
        {Metres(800, -300, 0), SurfaceKind::kMud}, {Metres(20, 20, 0), SurfaceKind::kUnderwater},
    };
    for (const auto& [at, kind] : cases)
        EXPECT_EQ(polytrn_GetTileAttr(at.x, at.y), kind) << at.x / kFixOne << ", " << at.y / kFixOne;
    EXPECT_TRUE(polytrn_TilesInSquare(M(14), M(34), M(2)));
    EXPECT_FALSE(polytrn_TilesInSquare(M(13), M(20), M(2)));
    EXPECT_THAT(errors, testing::HasSubstr("short.pcx"));
    EXPECT_EQ(polytrn_GetFoliageByte(M(1000), M(-1000)), 0);
}

TEST(TerrainQuery, AMissionsOwnTilesComeBeforeTheTerrainsIfTheyCanBeRead) {
    const TestTerrain terrain;
    terrain.Load(Numbered(), "polytrn_tileinfo roads\n");
    for (const auto& [file, count] :
         {std::pair{"roads.til", 1}, {"raid.til", 2}, {"bare.til", 0}, {"sub/raid.til", 2}}) {
        ByteWriter block;
        block.Write(TileInfoHeader::For(count));
        block.Zeros(count * sizeof(TileEntry));
        terrain.Put(file, block.bytes);
    }
    terrain.Put("spoilt.til", Bytes(40, 7));

    NetGame.networked = true;
    const std::pair<const char*, size_t> cases[] = {
        {"raid.bms", 2}, {"bare.bms", 0}, {"spoilt.bms", 1}, {"sub/raid", 1}};
    for (const auto& [mission, tiles] : cases) {
        MissionFileName = mission;
        polytrn_Load(0);
        EXPECT_EQ(polytrn_Tiles().size(), tiles) << mission;
    }
    MissionFileName.clear();
    NetGame.networked = false;
}

TEST(TerrainQuery, ASurfaceMapOfAnyShapeIsReadWithinItsBytesOrNotAtAll) {
    const TestTerrain terrain;
    const struct {
        int width, height;
        SurfaceKind kind;
    } cases[] = {{1, 1, SurfaceKind::kMud}, {7, 4, SurfaceKind::kMud}, {2048, 2048, SurfaceKind::kDirt}};
    terrain.Load(Numbered(), "polytrn_charmap kinds.pcx\n");
    for (const auto& c : cases) {
        const IndexedPicture kinds(c.width, c.height, static_cast<uint8_t>(SurfaceKind::kMud));
        terrain.Put("kinds.pcx", EncodePcx(kinds, GreyPalette()));
        ErrorsOf([] { polytrn_Load(0); });
        EXPECT_EQ(polytrn_GetTileAttr(M(1023.9), M(-1023.9)), c.kind) << c.width;
    }
}

TEST(TerrainQuery, AHillBlocksFromEveryDirectionAndAcrossTheMapsEdges) {
    // Where the four sectors meet, and in a corner, so that the segments begin or end off the map.
    for (const Place top : {Place{512, 512}, Place{60, 964}}) {
        const TestTerrain terrain;
        terrain.Load(Cone(top));
        for (int degrees = 0; degrees < 360; degrees += 15) {
            const double dx = std::cos(degrees * M_PI / 180), dy = std::sin(degrees * M_PI / 180);
            const auto at = [&](double along, double aside) {
                return Metres(top.column + along * dx - aside * dy, -top.row + along * dy + aside * dx, 20);
            };
            SCOPED_TRACE(degrees);
            for (const auto trace : {polytrn_RayHit, polytrn_SegmentHit, polytrn_LineOfSight}) {
                EXPECT_FALSE(trace(at(-250, 0), at(250, 0)).clear);
                EXPECT_TRUE(trace(at(-250, 33), at(250, 33)).clear);
            }
            const FixVec3 miss = polytrn_LineOfSight(at(-250, 0), at(250, 0)).point - at(-30, 0);
            EXPECT_LT(std::hypot(miss.x, miss.y), M(0.03));
        }
    }
}

TEST(TerrainQuery, SteepAndShortSegmentsMeetTheGroundWhereItIs) {
    const TestTerrain terrain;
    terrain.Load(Cone({512, 512}));
    const FixVec3 above = Metres(100, -100, 60);
    for (const FixVec3 below :
         {Metres(100, -100, 5), Metres(100.2, -100, -40), Metres(100, -102.5, 5), Metres(130, -100, 9.9)}) {
        const GroundTrace trace = polytrn_LineOfSight(above, below);
        EXPECT_FALSE(trace.clear);
        EXPECT_NEAR(trace.point.z, M(10), M(0.25));
        EXPECT_EQ(polytrn_RayHit(above, below).point, above);
    }
    EXPECT_TRUE(polytrn_SegmentHit(Metres(100, -100, 5), Metres(100, -100, 2)).clear);
    EXPECT_FALSE(polytrn_RayHit(Metres(100, -100, 5), Metres(101.5, -100, 20)).clear);
    EXPECT_TRUE(polytrn_SegmentHit({INT32_MIN, 0, M(99)}, {0, 0, M(99)}).clear);
}

TEST(TerrainQuery, TheHillHidesSmallThingsButNotThoseIndoorsFromEachOther) {
    const TestTerrain terrain;
    terrain.Load(Cone({512, 512}));
    const FixVec3 west = Metres(400, -512, 11), east = Metres(600, -512, 11);
    SceneCamera.position = west;
    SceneCamera.view = math_MatIdentityAt({});
    EXPECT_FALSE(polytrn_VisibleFromCamera(east, M(2)));
    EXPECT_TRUE(polytrn_VisibleFromCamera(east, M(90)));

    DCB indoors{}, outdoors{};
    indoors.flags.Set(DcbFlag::kIndoors);
    EXPECT_TRUE(los_TerrainClear({west, &indoors}, {east, &indoors}, 0));
    EXPECT_FALSE(los_CheckPair({west, &indoors}, {east, &outdoors}, 0));
    EXPECT_TRUE(los_TerrainClear({west}, {Metres(600, -512, 9)}, 0));
    EXPECT_FALSE(los_TerrainClear({west}, {Metres(400, -400, 11)}, M(2)));
}

TEST(SampleIslandGround, HasItsFieldHillBeachRoadAndHarbour) {
    const size_t heap_before = HeapBytesInUse();
    {
        const SampleIsland island;
        EXPECT_EQ(EnvDef.water_level, M(kSeaLevel));
        for (int x = 210; x < 368; x += 7) {
            for (int y = -450; y > -640; y -= 7) ASSERT_EQ(polytrn_GetHeight(M(x), M(y)), M(10)) << x << ", " << y;
        }
        EXPECT_FALSE(polytrn_LineOfSight(Metres(290, -540, 12), Metres(776, -620, 12)).clear);

        const std::pair<Place, SurfaceKind> cases[] = {
            {{240, 600}, SurfaceKind::kGrass},      {{215, 765}, SurfaceKind::kSand},
            {{520, 756}, SurfaceKind::kPackedDirt}, {{776, 600}, SurfaceKind::kCement},
            {{801, 624}, SurfaceKind::kStone},      {{810, 624}, SurfaceKind::kUnderwater},
        };
        for (const auto& [place, kind] : cases)
            EXPECT_EQ(polytrn_GetTileAttr(M(place.column), M(-place.row)), kind) << place.column;
        EXPECT_EQ(polytrn_GetFoliageByte(M(240), M(-600)), 1);

        // The map wraps, so its rim must be as low as the sea bed beyond it.
        for (int i = 0; i < kMapSize; ++i) ASSERT_EQ(polytrn_GetHeight(M(i), 0) + polytrn_GetHeight(M(1023), M(-i)), 0);
    }
    EXPECT_EQ(HeapBytesInUse(), heap_before);
}

TEST(SampleIslandGround, AMissionMayLowerTheSeaBelowZero) {
    const SampleGame game;
    BmsHeader.terrain = "isle1";
    BmsHeader.flags = MissionFlag::kWaterLevel;
    BmsHeader.water_level = -7;
    EXPECT_TRUE(game_LoadTerrain(StartKind::kFirst));
    EXPECT_EQ(EnvDef.water_level, M(-3.5));
    BmsHeader = {};
    polytrn_FreeMaps();
}

}  // namespace
