#include "terrain/ground/tile_cache.h"

#include "code/items/itemdef.h"
#include "core/math/math_float.h"
#include "render/drawing/drawlist.h"
#include "render/models/gpm_model.h"
#include "terrain/draw.h"
#include "terrain/ground/scorches.h"
#include "terrain/ground/tile_shadows.h"
#include "terrain/patches/patch_selection.h"
#include "terrain/sky/env_def.h"
#include "terrain/sky/time_of_day.h"
#include "tests/support/drawn_ground.h"

namespace {

// The square of that size with its north-west corner at (column, -row) of the world.
PatchPlace Square(int row, int column, int depth = 4) {
    return {polytrn_PatchKey({row, column}), depth, row / kSectorSize * kSectorSize,
            column / kSectorSize * kSectorSize};
}

PatchPlace Nth(int n) { return Square(n / 16 * 64, n % 16 * 64); }

TEST(TileCache, PaintsOnceAndNeverTakesATileOfThisFrameOrTheLast) {
    DrawnGround ground;
    ground.LoadPlain();
    for (int n = 0; n < kTileSlots; ++n) EXPECT_TRUE(polytrn_RenderTile(Nth(n)));
    EXPECT_FALSE(polytrn_RenderTile(Nth(0)));
    EXPECT_FALSE(polytrn_RenderTile(Nth(100)));

    polytrn_NextTileFrame();
    polytrn_PatchTile(Nth(0));
    EXPECT_FALSE(polytrn_RenderTile(Nth(100)));

    polytrn_NextTileFrame();
    EXPECT_TRUE(polytrn_RenderTile(Nth(100)));
    EXPECT_TRUE(polytrn_PatchTile(Nth(0)));
    EXPECT_FALSE(polytrn_PatchTile(Nth(1)));

    EXPECT_TRUE(polytrn_RenderTile({kFlatPatch | 64, 4, -512, 0}));
    EXPECT_FALSE(polytrn_RenderTile({kFlatPatch, 1, 1024, 1536})) << "all flat ground shares a tile";
}

TEST(TileCache, AScorchHasTheTilesUnderItPaintedAgain) {
    DrawnGround ground;
    ground.LoadPlain();
    const struct {
        int type;
        double x, y;
        bool touches;
    } cases[] = {
        {8, 128 + 12, -100, true}, {8, 128 + 12.5, -100, false}, {8, 100, -64 + 20, true}, {8, 100, -64 + 20.5, false},
        {2, 60, -100, true},       {7, 59.5, -100, false},       {1, 100, -128.25, true},  {3, 100, -100, false},
    };
    for (const auto& c : cases) {
        polytrn_RenderTile(Square(64, 64));
        polytrn_AddScorchByType(math_FloatToFix(c.x), c.type, math_FloatToFix(c.y));
        EXPECT_EQ(polytrn_RenderTile(Square(64, 64)), c.touches) << c.type << " at " << c.x << ", " << c.y;
    }
    EXPECT_EQ(polytrn_Scorches().size(), 7u);

    for (int n = 0; n < kMaxScorches; ++n) polytrn_AddScorchByType(900 * kFixOne, 1, 0);
    polytrn_AddScorchByType(100 * kFixOne, 8, -100 * kFixOne);
    EXPECT_FALSE(polytrn_RenderTile(Square(64, 64))) << "the list is full";
    polytrn_InvalidateBox(Metres(90, -110, 0), Metres(95, -100, 5));
    EXPECT_TRUE(polytrn_RenderTile(Square(64, 64)));
}

// All at once would be a hitch; none would leave the morning's shadows lying until night.
TEST(TileCache, WhenTheSunHasMovedOneTileAFrameIsLitAnew) {
    DrawnGround ground;
    ground.LoadPlain();
    ground.LookFrom(Metres(500, -500, 12), {});
    const auto painted_in_a_frame = [] {
        TerrainFrame.counters.tiles_painted = 0;
        polytrn_PrepareFrame(false);
        return TerrainFrame.counters.tiles_painted;
    };
    const uint32_t in_view = painted_in_a_frame();
    EXPECT_EQ(painted_in_a_frame(), 0u);

    ++EnvDef.sun_moved;
    for (uint32_t frame = 0; frame < in_view; ++frame) ASSERT_EQ(painted_in_a_frame(), 1u);
    EXPECT_EQ(painted_in_a_frame(), 0u);

    env_JumpToTime(18 * kClockHour);
    EXPECT_EQ(painted_in_a_frame(), in_view) << "noon's light and the evening's, side by side";
}

TEST(TileCache, APointFindsTheFinestTileThatCoversIt) {
    DrawnGround ground;
    ground.LoadPlain();
    const PatchPlace fine = Square(576, 640), coarse = Square(512, 512, 2);
    for (const PatchPlace& place : {PatchPlace{kFlatPatch, 1, 0, 0}, fine, coarse}) polytrn_RenderTile(place);

    const GroundTile inside = polytrn_GetTileTexMatrix(592, 688);
    EXPECT_EQ(inside.texture, polytrn_PatchTile(fine));
    EXPECT_EQ(mtx_TransformPoint(inside.matrix, {592, 33, 688}), (Vec3{0.75f, 0.25f, 0}));
    EXPECT_EQ(polytrn_GetTileTexMatrix(592, 704).texture, polytrn_PatchTile(coarse)) << "next to the fine one";
    EXPECT_EQ(polytrn_GetTileTexMatrix(10, 10).texture, nullptr);
}

TEST(TileCache, ShadowsComeFromWhatStandsStillOnATileOrTowardsTheSun) {
    const ObjectPools pools;
    GpmModel model;
    model.radius = 5 * kFixOne;
    ItemDefS plain = {}, shadowless = {}, parked = {};
    shadowless.attrib.Set(ItemAttrib::kNoShadow);
    parked.attrib2.Set(ItemAttrib2::kStaticShadow);

    const struct {
        PoolId pool;
        ItemDefS* item;
        double x;
        bool hidden, casts;
    } cases[] = {
        {PoolId::kStatics, &plain, 100, false, true},
        {PoolId::kStatics, &plain, 100, true, false},
        {PoolId::kStatics, &shadowless, 100, false, false},
        {PoolId::kVehicles, &plain, 100, false, false},
        {PoolId::kVehicles, &parked, 100, false, true},
        {PoolId::kStatics, &plain, 45, false, true},    // the low sun in the west throws its top that far
        {PoolId::kStatics, &plain, 135, false, false},  // its shadow falls away from the tile
    };
    for (const auto& c : cases) {
        dcb_PoolsClear();
        DCB& object = pools.Add(c.pool, c.item);
        object.graphic = &model;
        object.loc.pos = Metres(c.x, -100, 0);
        if (c.hidden) object.flags.Set(DcbFlag::kHidden);
        EXPECT_EQ(polytrn_FindShadowCasters(Square(64, 64), {0, 0.1f, -0.99f}).size(), c.casts) << c.x;
    }
}

}  // namespace
