#include "render/context.h"

#include <gmock/gmock.h>

#include "core/math/math_float.h"
#include "glib/device/ghw.h"
#include "glib/materials/material.h"
#include "glib/textures/env_cube.h"
#include "platform/gfx/matrix.h"
#include "tests/support/dds_file.h"
#include "tests/support/glib_session.h"
#include "tests/support/scratch_folder.h"

namespace {

using testing::FieldsAre;
using testing::FloatNear;

auto IsNear(Vec3 v) { return FieldsAre(FloatNear(v.x, 1e-4f), FloatNear(v.y, 1e-4f), FloatNear(v.z, 1e-4f)); }

// Through the device's own transforms, which the context's copies must agree with.
Vec3 OnScreen(const gfx::Device& device, Vec3 point) {
    const Mat4 product = math_Mat4MulF(device.GetTransform(gfx::Xf::View), device.GetTransform(gfx::Xf::Projection));
    EXPECT_EQ(product, RenderContext.view_projection);
    return mtx_TransformCoord(product, point);
}

TEST(RenderContext, ThePictureKeepsItsShapeWhateverTheViewport) {
    const test::GLibSession glib(test::Drawing::Recorded, {1280, 720});
    render_ResetTransforms(100);
    render_SetViewport(0, 0, 1280, 720);
    EXPECT_EQ(std::bit_cast<uint32_t>(glib.Device().GetViewport().max_z), 0x3F7FFE00);

    const Mat4 view = mat4_LookAtLH({5, 0, 0}, {5, 0, -1}, {0, 1, 0});
    for (const auto& [wide, shape] : {std::pair{false, 0.75f}, {true, 0.5625f}}) {
        render_SetAspect(wide);
        RenderContext.view_changed = false;
        render_SetViewProjDefault(view, 90);
        EXPECT_TRUE(RenderContext.view_changed);
        EXPECT_THAT(OnScreen(glib.Device(), {-95, 100 * shape, -100}), IsNear({1, 1, 1}));
        EXPECT_THAT(OnScreen(glib.Device(), {5, 0, -0.2f}), IsNear({0, 0, 0}));
    }
    EXPECT_THAT(mtx_TransformPoint(RenderContext.inverse_view, {0, 0, 1}), IsNear({5, 0, -1}));
    EXPECT_THAT(mtx_TransformPoint(RenderContext.camera_rotation, {0, 0, 1}), IsNear({0, 0, -1}));

    render_ResetTransforms(0);
    EXPECT_EQ(RenderContext.far_plane, 1);
}

TEST(RenderContext, TheTileViewSlidesThingsDownTheLightOntoTheGround) {
    const test::GLibSession glib;
    render_SetTileViewProj({0, 2, 0}, 10);
    EXPECT_THAT(OnScreen(glib.Device(), {1, 5, 3}), IsNear({0.3f, -0.1f, 0.0025f}));
    render_SetTileViewProj({1, -2, 4}, 10);
    EXPECT_THAT(OnScreen(glib.Device(), {1, 5, 3}), IsNear({-0.7f, 0.15f, 0.0025f}));
}

TEST(RenderContext, FogKindsMoveTheStartAndReachTheDeviceWithTheNextMode) {
    const test::GLibSession glib;
    const struct {
        int kind;
        float fade, start;
    } cases[] = {{2, 0.5f, 250}, {2, 1.5f, 0}, {3, -1, 250}, {1, 0.5f, 10}};
    for (const auto& c : cases) {
        render_SetFog(c.kind, 10, 1000, c.fade);
        GLib::SetFogMode(kFogNear);
        EXPECT_EQ(glib.Device().State().GetFloat(gfx::RS::FogStart), c.start);
        EXPECT_EQ(RenderContext.fog_start, c.start);
    }
    render_SetFog(kFogExponential, 10, 1000, 0);
    render_ResetFogState();
    EXPECT_EQ(glib.Device().GetRenderState(gfx::RS::FogVertexMode), static_cast<uint32_t>(gfx::Fog::Exp));
}

TEST(RenderContext, CubesAndTexturesAreFilledComeBackAfterAResetAndLeaveNothing) {
    const ScratchFolder folder;
    test::GLibSession glib;
    const int objects_before = glib.Device().LiveObjectCount();
    const auto texel = [](const GTexture* texture, int x, int y, int face = 0) {
        return texture->Native()->Level(0, face)->ReadArgb()[y * texture->Width() + x];
    };
    render_ResetTransforms(1000);
    RenderContext.cube_detail = 0;
    render_CreateCubeMaps();
    render_CreateCubeMaps();
    render_LoadGsys();
    EXPECT_EQ(texel(RenderContext.clip_texture.Get(), 1, 3), 0x007F7F7F);
    EXPECT_EQ(texel(RenderContext.clip_texture.Get(), 2, 0), 0xFF7F7F7F);
    EXPECT_EQ(texel(RenderContext.phong_texture.Get(), 250, 7), 0x07EBB947);
    EXPECT_EQ(texel(RenderContext.phong_texture.Get(), 255, 255), 0xFFFFFFFF);

    render_LoadEnvCubeFile("sky.dds");
    EXPECT_FALSE(RenderContext.reflection_cube->IsLoaded());
    folder.Put("sky.dds", DdsFile({.width = 1, .height = 1, .cube = true}, Bytes(24, 0xFF)));
    render_LoadEnvCubeFile("sky.dds");

    glib.LoseAndRecoverDevice();
    render_InitCubeLighting();
    EXPECT_EQ(texel(RenderContext.reflection_cube, 0, 0, 5), 0xFFFFFFFF);
    EXPECT_EQ(texel(RenderContext.normalize_cube, 32, 32), 0xFFFF8080);
    EXPECT_EQ(texel(RenderContext.highlight_cube, 64, 64, 4), 0xFFFFFFFF);
    EXPECT_EQ(texel(RenderContext.highlight_cube, 64, 64, 5), 0xFF000000);

    render_ReleaseCubeMaps();
    render_ReleaseGlibObjects();
    EXPECT_EQ(glib.Device().LiveObjectCount(), objects_before);
}

// A menu page loads them, and the start of a mission sweeps all textures away without a word to the context.
TEST(RenderContext, ItsTexturesGoWithTheSweepBetweenLevels) {
    test::GLibSession glib;
    render_LoadGsys();
    Ghw::DestroyAllObjects();
    EXPECT_EQ(RenderContext.clip_texture.Get(), nullptr);
    EXPECT_EQ(RenderContext.gray_texture.Get(), nullptr);
    EXPECT_EQ(RenderContext.phong_texture.Get(), nullptr);
}

TEST(RenderContext, ACubeFaceIsDarkenedAndBlendingIsLeftAsItsMaterialHasIt) {
    test::GLibSession glib(test::Drawing::OpenGL, {16, 16});
    glib.BeginFrame(0xFFFF8000);
    render_DrawCubeFaceBackground(16, 16);
    EXPECT_EQ(glib.Pixel(0, 0), 0x603000);
    EXPECT_EQ(glib.Pixel(15, 15), 0x603000);

    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Blended), kMatNoDepth);
    GLib::SetDrawColor(0xFF0000FF);
    GLib::DrawRect(kWholeTexture, {0, 0, 16, 16});
    EXPECT_EQ(glib.Pixel(8, 8), 0x0000FF);
}

}  // namespace
