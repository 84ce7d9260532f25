#include "terrain/patches/patch_selection.h"

#include <algorithm>
#include <random>

#include "core/math/math_float.h"
#include "render/context.h"
#include "render/drawing/drawlist.h"
#include "render/view.h"
#include "terrain/draw.h"
#include "terrain/ground/tile_cache.h"
#include "terrain/load.h"
#include "terrain/patches/patch_cache.h"
#include "terrain/patches/patch_walk.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "tests/support/drawn_ground.h"

namespace {

double Between(std::mt19937& random, double low, double high) { return low + (high - low) * random() / random.max(); }

FixVec3 OnTheGround(double x, double y, double above = 0) {
    const FixVec3 point = Metres(x, y, above);
    return point + FixVec3{0, 0, polytrn_GetHeightInterp(point.x, point.y)};
}

bool IsOnScreen(FixVec3 point) {
    const Vec4 clip = math_TransformPoint4F(RenderContext.view_projection, math_VecToD3D(point));
    return clip.w > 0 && clip.w < 1000 && std::abs(clip.x) < clip.w && std::abs(clip.y) < clip.w;
}

std::vector<SelectedPatch> PatchesUnder(FixVec3 point) {
    std::vector<SelectedPatch> found;
    for (const SelectedPatch& patch : polytrn_DrawList()) {
        const int row = (-point.y >> 16) - patch.place.Row(), column = (point.x >> 16) - patch.place.Column();
        if (std::min(row, column) >= 0 && std::max(row, column) < patch.place.Size()) found.push_back(patch);
    }
    return found;
}

int PatchesBuilt() {
    int built = 0;
    for (int depth = 0; depth < kLodLevels; ++depth) built += patchcache_Stats(depth).builds;
    return built;
}

// Otherwise the sky shows through the ground, or a square of it is black.
TEST(PatchSelection, EveryPointInViewHasOnePatchWithItsGeometryAndItsTile) {
    DrawnGround ground;
    ground.LoadIsland();
    ground.glib.Device().Record(nullptr);
    std::mt19937 random(7);
    for (const float detail : {0.25f, 0.5f, 1.0f}) {
        polytrn_SetDetail(detail, 0, 3);
        patchcache_SetDetail(detail);
        for (int view = 0; view < 8; ++view) {
            const double height = view % 2 ? 2 : Between(random, 10, 200);
            const FixVec3 eye = OnTheGround(Between(random, -200, 1200), Between(random, -1200, 200), height);
            ground.LookFrom(eye, {Between(random, 0, 360), Between(random, -40, 5)});
            view_Apply(SceneCamera);
            // A cut to another place: the tiles of the last one are held for a frame more.
            ground.Prepare();
            ground.Prepare();
            view_Apply(SceneCamera);  // drawing the environment cube leaves the view of its last face

            for (int probe = 0; probe < 1500; ++probe) {
                const double reach = probe % 2 ? 100 : 1000;
                const FixVec3 point = OnTheGround(math_FixToFloat(eye.x) + Between(random, -reach, reach),
                                                  math_FixToFloat(eye.y) + Between(random, -reach, reach));
                if (!IsOnScreen(point)) continue;
                const std::vector<SelectedPatch> patches = PatchesUnder(point);
                ASSERT_EQ(patches.size(), 1u) << "detail " << detail << ", view " << view;
                ASSERT_TRUE(patchcache_Find(patches[0].place.key, patches[0].place.depth, 0));
                ASSERT_TRUE(polytrn_PatchTile(patches[0].place));
            }
        }
    }
}

// Otherwise soldiers wade through the ground that one sees, or float above it.
TEST(PatchSelection, TheDrawnGroundIsTheGroundThatThingsStandOn) {
    DrawnGround ground;
    ground.LoadIsland();
    std::mt19937 random(11);
    // The summit, its flank, the corner of the four sectors, the road, the beach.
    for (const FixVec3 eye : {OnTheGround(528, -400, 2), OnTheGround(440, -430, 2), OnTheGround(490, -530, 2),
                              OnTheGround(480, -760, 2), OnTheGround(290, -790, 2)}) {
        ground.LookFrom(eye, {0, -10});
        ground.DrawFrame();

        std::vector<Vec3> corners;
        for (const gfx::RecordedDraw& draw : ground.glib.calls.draws) {
            if (draw.stride != sizeof(PatchVertex)) continue;
            for (const PatchVertex& vertex : draw.Vertices<PatchVertex>())
                corners.push_back(vertex.position + Vec3{draw.state.world.m[3][0], 0, draw.state.world.m[3][2]});
        }
        ASSERT_FALSE(corners.empty());

        for (int checked = 0; checked < 200; ++checked) {
            const FixVec3 vertex = math_VecFromD3D(corners[random() % corners.size()]);
            ASSERT_EQ(vertex.z, polytrn_GetHeight(vertex.x, vertex.y));
        }
        for (int checked = 0; checked < 200;) {
            const Vec3* triangle = &corners[random() % (corners.size() / 3) * 3];
            const auto a = static_cast<float>(Between(random, 0, 1)), b = static_cast<float>(Between(random, 0, 1));
            const Vec3 point = triangle[0] + (triangle[1] - triangle[0]) * a + (triangle[2] - triangle[0]) * b;
            if (a + b > 1 || vec_Length(point - math_VecToD3D(eye)) > 100) continue;
            const FixVec3 at = math_VecFromD3D(point);
            ASSERT_NEAR(point.y, math_FixToFloat(polytrn_GetHeightInterp(at.x, at.y)), 0.1);
            ++checked;
        }
    }
}

TEST(PatchSelection, PatchesGrowWithTheirDistanceAndMorphOnTheWay) {
    DrawnGround ground;
    ground.LoadPlain();
    ground.LookFrom(Metres(52, -544, DrawnGround::kPlainHeight), {0, 0});
    ground.Prepare();
    const struct {
        double x;
        int size, morph_step;
    } cases[] = {
        {60, 64, 0},   // the eye is in it
        {130, 64, 5},  // 76 away, less the 16 that do not count
        {200, 64, 15}, {260, 256, 0}, {600, 512, 3},
    };
    for (const auto& c : cases) {
        const SelectedPatch patch = PatchesUnder(Metres(c.x, -544, 0)).at(0);
        EXPECT_EQ(patch.place.Size(), c.size) << c.x;
        EXPECT_EQ(patch.morph_step, c.morph_step) << c.x;
    }
    EXPECT_TRUE(std::ranges::is_sorted(polytrn_DrawList(), std::greater(), &SelectedPatch::distance));
    EXPECT_TRUE(PatchesUnder(Metres(-200, -544, 0)).empty()) << "behind the eye";

    polytrn_PrepareFrame(true);
    EXPECT_EQ(PatchesUnder(Metres(600, -544, 0)).at(0).place.Size(), 256) << "a scope keeps the distance finer";
}

TEST(PatchSelection, OfAMapTooDenseForItsBuffersTheNearestGroundIsDrawn) {
    DrawnGround ground;
    ground.LoadPlain();
    patchcache_SetDetail(0);
    ground.LookFrom(Metres(500, -500, 200), {.heading = 0, .pitch = -60, .fov = 120});
    polytrn_PrepareFrame(true);
    const auto is_built = [](const SelectedPatch& patch) {
        return patchcache_Find(patch.place.key, patch.place.depth, 0).has_value();
    };
    EXPECT_FALSE(std::ranges::all_of(polytrn_DrawList(), is_built));
    EXPECT_TRUE(std::ranges::all_of(polytrn_DrawList().last(5), is_built));
}

TEST(PatchSelection, WhereTheMapEndsTheGroundGoesOnFlatExceptInAMirror) {
    DrawnGround ground;
    ground.LoadPlain();
    EnvDef.water_level = 8 * kFixOne;
    ground.LookDownOn(512, -512, 60);
    polytrn_UpdateCamera();
    EXPECT_FALSE(TerrainFrame.reaches_water) << "no reflection is drawn for water that cannot be seen";

    ground.LookFrom(Metres(30, -512, 20), {180, -10});
    ground.Prepare();
    EXPECT_TRUE(TerrainFrame.reaches_water);
    EXPECT_EQ(TerrainFrame.lowest, 0);
    EXPECT_TRUE(PatchesUnder(Metres(-300, -500, 0)).at(0).place.IsFlat());

    TerrainView mirror = polytrn_CameraView();
    mirror.clipped = true;
    polytrn_UpdateTiles(mirror);
    EXPECT_TRUE(PatchesUnder(Metres(-300, -500, 0)).empty());
    EXPECT_EQ(PatchesUnder(Metres(10, -512, 0)).size(), 1u);
}

// A patch that is built in the frame in which it appears makes that frame late.
TEST(PatchSelection, ASlowTurnFindsItsPatchesBuiltAhead) {
    DrawnGround ground;
    ground.LoadPlain();
    ground.glib.Device().Record(nullptr);
    const auto late_patches = [&](bool no_prefetch) {
        patchcache_InvalidateAll();
        int late = 0;
        for (int frame = 0; frame < 60; ++frame) {
            ground.LookFrom(Metres(500, -500, 12), {frame * 1.5, 0});
            TerrainView view = polytrn_CameraView();
            view.no_prefetch = no_prefetch;
            PatchChoice coming;
            polytrn_SelectPatches(view, coming);
            for (const SelectedPatch& patch : coming.patches)
                late += frame > 10 && !patchcache_Find(patch.place.key, patch.place.depth, 0);
            polytrn_UpdateTiles(view);
        }
        return late;
    };
    const int without = late_patches(true);
    EXPECT_GT(without, 15);
    EXPECT_LT(late_patches(false), without / 4);
}

TEST(PatchSelection, ACinematicViewIsPreparedBitByBitAndNotDrawn) {
    DrawnGround ground;
    ground.LoadPlain();
    ground.LookFrom(Metres(500, -500, 12), {});
    polytrn_UpdateCameraCine();
    EXPECT_EQ(PatchesBuilt(), 1);
    EXPECT_TRUE(polytrn_DrawList().empty());
    EXPECT_TRUE(polytrn_GetTileTexMatrix(500, 510).texture);
}

}  // namespace
