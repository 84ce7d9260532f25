// tests/render/lights/light_mapping_test.cpp
#include "render/lights/light_mapping.h"

#include <gmock/gmock.h>

#include "core/math/math_float.h"
#include "glib/materials/material.h"
#include "render/context.h"
#include "tests/support/glib_session.h"

namespace {

TEST(LightMapping, TheFalloffStaysOnTheLampWhereverTheCameraIs) {
    const test::GLibSession glib;
    const Mat4 view = math_Mat4MulF(mat4_Translation({5, -3, 20}), mat4_RotationY(0.7f));
    render_SetViewProjMatrices(view, kMat4Identity);
    mdltex_SetTexMatrices({30 << 16, -10 << 16, 2 << 16}, 4 << 16);  // at (10, 2, 30) for the device
    mdltex_SetTexMatrices({}, 0);

    const Vec3 in_camera = mtx_TransformPoint(view, {14, 4, 26});
    const Vec3 across = mtx_TransformPoint(TexTransforms[17], in_camera),
               up = mtx_TransformPoint(TexTransforms[18], in_camera);
    EXPECT_THAT((std::array{across.x, across.y, up.x, up.y}),
                testing::Pointwise(testing::FloatNear(1e-4f), std::array{1.0f, 0.0f, 0.75f, 0.5f}));
}

TEST(LightMapping, TheReflectionCubeIsRenderedOrFilled) {
    static std::vector<int> faces;
    const auto note_face = [](const Mat4&, int face, int) { faces.push_back(face); };
    const test::GLibSession glib;
    render_UpdateEnvCube(note_face);  // there is no cube yet
    render_CreateCubeMaps();
    for (int i = 0; i < 6; ++i) render_UpdateEnvCube(note_face, {1, 2, 3});
    EXPECT_THAT(faces, testing::ElementsAre(0, 1, 2, 3, 4, 5));

    render_UpdateEnvCube(nullptr);
    const auto middle_of = [](int face) {
        const int edge = RenderContext.reflection_cube->Width();
        return RenderContext.reflection_cube->Native()->Level(0, face)->ReadArgb()[edge * edge / 2 + edge / 2];
    };
    const Argb above = middle_of(2), below = middle_of(3);
    EXPECT_GT(above & 0xFF, 70u);  // the blue of the sky
    EXPECT_EQ(below & 0xFF, 0u);
    EXPECT_NEAR(below >> 16 & 0xFF, 63, 2);  // a quarter of the ground's red
    render_ReleaseCubeMaps();
}

}  // namespace
