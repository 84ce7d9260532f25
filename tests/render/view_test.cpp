// tests/render/view_test.cpp
#include "render/view.h"

#include <gtest/gtest.h>

#include "core/math/math_float.h"
#include "platform/gfx/matrix.h"
#include "render/context.h"
#include "render/models/gpm_model.h"
#include "render/models/lod.h"
#include "tests/support/model_scene.h"

namespace {

TerrainCamera Camera(const ViewParams& request) {
    RenderContext.view_distance = 500 * kFixOne;
    TerrainCamera camera;
    view_SetupFrustum(request, camera);
    return camera;
}

TerrainCamera Camera(int width, double fov) {
    return Camera(view_WholeScreen({}, width, width * 3 / 4, math_FloatToFix(fov)));
}

TEST(View, TheFocalLengthFollowsWidthAndFieldOfView) {
    EXPECT_EQ(Camera(640, 60).focal_length, 554);
    EXPECT_EQ(Camera(1024, 80).focal_length, 610);
    EXPECT_EQ(Camera(1024, 20).focal_length, 2904);
}

// At 90 degrees and 10 m the view reaches 10 m to each side, and 7.5 m up and down.
TEST(View, SpheresAreCulledOrNameThePlanesTheyCross) {
    const struct {
        Vec3 centre;
        float radius;
        uint32_t flags;
    } cases[] = {
        {{10, 0, 0}, 1, 0},
        {{10, 10, 0}, 1, kViewClipLeft},
        {{10, 8.5f, 0}, 1, kViewClipLeft},  // inside, but within an eighth of its radius
        {{10, -10, 7.5f}, 1, kViewClipRight | kViewClipTop},
        {{10, 0, -7.5f}, 1, kViewClipBottom},
        {{10, 11.5f, 0}, 1, kViewCulled},
        {{10, 0, -9}, 1, kViewCulled},
        {{-2, 0, 0}, 1, kViewCulled},
        {{500.9f, 0, 0}, 1, 0},
        {{501.1f, 0, 0}, 1, kViewCulled},
        {{0, 0, 0}, 0, kViewCulled},
        {{5, 0, 0}, 10, kViewClipAll},
    };
    const TerrainCamera camera = Camera(640, 90);
    for (const auto& c : cases) {
        EXPECT_EQ(view_SphereClipFlags(camera, Metres(c.centre), math_FloatToFix(c.radius)).flags, c.flags)
            << c.centre.x << " " << c.centre.y << " " << c.centre.z;
    }
    EXPECT_EQ(view_SphereClipFlags(camera, Metres({5, 0, 0}), 10 * kFixOne).radius, 0x10000000);
}

// Else labels would stand beside their objects, and things at the rim would be culled while in sight.
TEST(View, CullingAndTheDeviceSeeTheSamePicture) {
    const Placement eye = {Metres({900, -350, 40}), 0x2A000000, -0x09000000, 0x05000000};
    const TerrainCamera camera = Camera({eye, 1024, 768, {100, 60, 739, 539}, 60 * kFixOne});
    const FixVec3 point = math_TransformPoint(math_MatFromPlacement(eye), Metres({16, 4, -2}));

    const ProjectedSphere seen = view_SphereClipFlags(camera, math_TransformPoint(camera.view, point), kFixOne);
    EXPECT_NEAR(math_FixToFloat(seen.centre.x), 420 - 554 * 4 / 16.0, 0.3);
    EXPECT_NEAR(math_FixToFloat(seen.centre.y), 300 + 554 * 2 / 16.0, 0.3);
    EXPECT_NEAR(math_FixToFloat(seen.radius), 554 / 16.0, 0.1);

    RenderContext = {};
    view_Apply(camera);
    const Vec3 drawn = mtx_Project(RenderContext.view_projection, RenderContext.viewport, math_VecToD3D(point));
    EXPECT_NEAR(drawn.x, math_FixToFloat(seen.centre.x), 0.3);
    EXPECT_NEAR(drawn.y, math_FixToFloat(seen.centre.y), 0.3);

    const float inside_by[] = {4.536f, 11.464f, 8.192f, 4.522f, 16};
    for (size_t i = 0; i < camera.world_planes.size(); ++i)
        EXPECT_NEAR(plane_DistanceF(camera.world_planes[i], math_VecToD3D(point)), inside_by[i], 0.01) << i;
}

TEST(View, NearThingsDoNotVanishThroughAStrongScope) {
    const ProjectedSphere seen = view_SphereClipFlags(Camera(1024, 4), Metres({0.4f, 0, 0}), math_FloatToFix(0.39));
    EXPECT_NEAR(math_FixToFloat(seen.radius), 14662 * 0.39 / 0.4, 2);
    EXPECT_EQ(view_SphereClipFlags(Camera(4096, 2), Metres({0.4f, 0, 0}), math_FloatToFix(0.39)).radius, INT32_MAX);
}

TEST(LevelOfDetail, FollowsTheSizeOnScreen) {
    const struct {
        std::vector<int> switch_sizes;
        float scale, radius;
        int level;
        float blend;
    } cases[] = {
        {{40, 10, 0}, 1, 41, 0, 0},
        {{40, 10, 0}, 1, 40, 1, 1},
        {{40, 10, 0}, 1, 25, 1, 0.5f},
        {{40, 10, 0}, 1, 5, 2, 0.5f},
        {{40, 10, 0}, 2, 21, 0, 0},
        {{40, 10, 0}, 0.5f, 17, 1, -1.5f / 70},  // too large for the coarsest level, however low the detail
        {{40, 0}, 0.5f, 41, 0, 0},
        {{10, 10}, 1, 5, 1, 0},
        {{0}, 1, 0, 0, 0},
        {{40, 10, 0}, 16, 4096, 0, 0},  // scaled beyond 16.16
    };
    for (const auto& c : cases) {
        GpmModel model;
        for (const int size : c.switch_sizes) model.switch_sizes[model.level_count++] = size * kFixOne;
        LodScale = c.scale;
        const LodChoice choice = render_SelectLod(model, math_FloatToFix(c.radius));
        EXPECT_EQ(choice.level, c.level) << &c - cases;
        EXPECT_NEAR(math_FixToFloat(choice.blend), c.blend, 0.001) << &c - cases;
    }
    EXPECT_FLOAT_EQ(render_LodScaleFor(1, 1280), 0.335f);
    EXPECT_FLOAT_EQ(render_LodScaleFor(3, 640), 2);
}

}  // namespace
