#include <gtest/gtest.h>

#include "platform/gfx/device.h"
#include "platform/gfx/matrix.h"
#include "render/context.h"
#include "render/view.h"
#include "terrain/sky/env_def.h"
#include "tests/effects/particles/particle_stage.h"
#include "tests/support/glib_session.h"
#include "tests/support/metres.h"
#include "tests/support/scratch_folder.h"
#include "tests/support/test_device.h"
#include "tools/picture.h"

namespace {

std::string Square(const std::string& name, const std::string& color, const std::string& more = "") {
    return Emitter(name, "emit_dur = 1;emit_rate = 1;gravity = 0;scale = 3;color1 = " + color +
                             ";color2 =;color3 =;color4 =;graphic1 = white.tga, blend;" + more);
}

// The camera stands at the origin and looks along x.
class ParticleDrawing : public testing::Test {
protected:
    ParticleDrawing() {
        folder_.Put("tga/white.tga", EncodeTga(Picture(32, 32, 0xFFFFFFFF)));
        folder_.Put("tga/wide.tga", EncodeTga(Picture(256, 4, 0xFFFFFFFF)));
        stage_.Library().textures.folder = "tga\\";
        EnvDef.fog_distance.current = 1000 * kFixOne;
        view_SetupFrustum(view_WholeScreen({}, 64, 48, 90 * kFixOne), SceneCamera);
        glib_.Device().SetTransform(gfx::Xf::View, kMat4Identity);
        glib_.Device().SetTransform(gfx::Xf::Projection, mat4_PerspectiveFovLH(1.3f, 4 / 3.0f, 0.1f, 1000));
        GLib::SetFogRange(500, 1000, GFogCurve::Linear);
        ptl_InitGfx();
        errors_ = ErrorsOf(ptl_LoadResources);
        ptl_SetWaterLevel(-100 * kFixOne, true);
    }
    ~ParticleDrawing() override {
        ptl_ReleaseGfx();
        EnvDef.fog_distance.current = 0;
    }

    // Answers how many were drawn.
    uint64_t Draw(bool under_water = false, Argb background = 0) {
        const uint64_t before = glib_.Device().Stats().primitives;
        glib_.BeginFrame(background);
        ptl_DrawWaterPass(under_water, true, false);
        return (glib_.Device().Stats().primitives - before) / 2;
    }

    ScratchFolder folder_;
    test::GLibSession glib_{test::Drawing::OpenGL, {64, 48}};
    ParticleStage stage_{Square("red", "255, 0, 0") + Square("green", "0, 255, 0") +
                         Square("glow", "0, 0, 255", "graphic1 = white.tga, additive") +
                         Square("wide", "0, 0, 0", "graphic1 = wide.tga, mod") +
                         Square("once", "9, 9, 9", "flags = ONEFRAME") +
                         Square("crowd", "9, 9, 9", "emit_burst = 12000;emit_maxoverride = 12000;g1_scale = 0.01")};
    std::string errors_;
};

TEST_F(ParticleDrawing, TheNearerCoversTheFartherAndLightAddsToIt) {
    for (const auto& [name, distance] : {std::pair("green", 8), {"glow", 6}, {"red", 10}})
        stage_.Start(name, Metres(distance, 0, 0));
    stage_.Run(1);
    EXPECT_EQ(Draw(), 3u);
    EXPECT_EQ(glib_.Pixel(32, 24), 0x00FFFFu);
    EXPECT_NE(errors_.find("wide.tga"), std::string::npos);
}

TEST_F(ParticleDrawing, FiresFadeInFogAndAreNoBlackPatchesInIt) {
    render_SetFog(kFogLinear, 1, 10, 0);
    stage_.Start("glow", Metres(9.5, 0, 0));
    stage_.Run(1);
    Draw(false, 0xFFFFFF);
    EXPECT_LT(test::ColorDistance(glib_.Pixel(32, 24), 0xFFFFFF), 20);
    RenderContext = {};
}

TEST_F(ParticleDrawing, OnlyWhatShowsOnThisSideOfTheWaterIsDrawn) {
    stage_.Start("red", Metres(-10, 0, 0));
    stage_.Start("red", Metres(10, 11, 0));  // its middle is beside the picture
    stage_.Start("red", Metres(300, 0, -101));
    stage_.Start("once", Metres(10, 0, 0));
    stage_.Run(1);
    EXPECT_EQ(Draw(), 2u);
    EXPECT_EQ(Draw(true), 1u);
    stage_.Run(1);
    EXPECT_EQ(Draw(), 1u);
}

TEST_F(ParticleDrawing, ACrowdLargerThanTheBufferIsDrawnWholeOrThinned) {
    stage_.Start("crowd", Metres(10, 0, 0));
    stage_.Run(1);
    EXPECT_EQ(Draw(), 12000u);
    ptl_SetDetailScale(0.25f);
    EXPECT_EQ(Draw(), 3000u);
    EXPECT_EQ(glib_.Device().Stats().refused_draws, 0u);
}

}  // namespace
