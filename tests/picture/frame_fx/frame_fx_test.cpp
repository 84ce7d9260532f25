#include "picture/frame_fx/frame_fx.h"

#include <gmock/gmock.h>

#include <set>

#include "glib/materials/material.h"
#include "glib/textures/render_target.h"
#include "picture/frame_fx/frame_fx_quads.h"
#include "picture/frame_fx/frame_fx_state.h"
#include "platform/gfx/matrix.h"
#include "render/context.h"
#include "tests/support/glib_session.h"
#include "tests/support/test_device.h"

namespace {

using testing::ElementsAre;
using testing::FieldsAre;

TEST(FrameFxQuads, TapsLieWhereEachKindOfQuadPutsThem) {
    const FrameFxArea area{{10, 20, 522, 148}, 0.25f};
    const FrameFxStep step{4, 1, 2, true};  // one step is (6, 2); across it, (1.5, -8)
    const auto tap = [](float u, float v) { return FrameFxTap{u, v}; };

    const FrameFxVertexFFP top_right = framefx_TapQuadsFFP(area, step, 300, 0x11223344)[1];
    EXPECT_THAT(top_right,
                FieldsAre(522, 20, 0.5f, 0.5f, 0xFF223344, ElementsAre(tap(7.25f, 2.25f), tap(-4.75f, -1.75f))));
    EXPECT_THAT(
        framefx_TapQuadPS11(area, step, true, 0.75f)[2],
        FieldsAre(10, 148, 0.75f, 0.5f, 0,
                  ElementsAre(tap(16.25f, 150.25f), tap(11.75f, 140.25f), tap(4.25f, 146.25f), tap(8.75f, 156.25f))));

    EXPECT_THAT(framefx_BlurQuadsFFP(area, {1, 0, 2})[0].taps, ElementsAre(tap(1.25f, 0.25f), tap(3.25f, 0.25f)));
    EXPECT_EQ(framefx_BlurQuadPS11(area, step)[3].taps[3], tap(40.25f, 14.25f));

    EXPECT_THAT(framefx_OffsetQuadPS11(area, {256, 64, 128, 16}, 7)[3].taps, testing::Each(tap(2.75f, 2.5f)));

    const auto fan = framefx_CrossQuadPS11(area, step);
    EXPECT_THAT(fan[0], FieldsAre(266, 84, 0.5f, 0.5f, 0, testing::Each(tap(0.5f, 0.5f))));
    EXPECT_THAT(fan[3], FieldsAre(522, 148, 0.5f, 0.5f, 0xFF000000, testing::Contains(tap(-19.75f, -5.75f))));
    EXPECT_EQ(fan[4].taps[0], tap(3.25f, 0.25f));
    EXPECT_EQ(fan[5].taps, fan[1].taps);
}

// A level's FrameFX, made and released as the video system does it.
class Level {
public:
    explicit Level(int level = 3) {
        framefx_SetLevel(level);
        framefx_PrepareLevel();
        framefx_CreateQuadVB();
        framefx_CreateMaterials();
    }
    ~Level() {
        framefx_ReleaseShaders();
        framefx_ReleaseQuadVB();
        framefx_FreeTargets();
        Ghw::DestroyAllObjects();
    }
};

void StartUp(bool pixel_shaders) {
    GLib::SetShaderLimits(kShader11, pixel_shaders ? kShader11 : kShaderNone);
    framefx_ResetState();
}

// Each draw as its source and its target: F the frame's copy, A and B the small targets, S the screen.
std::string Route(const gfx::CallLog& log) {
    const auto letter = [](const gfx::Texture* texture) {
        if (!texture) return 'S';
        return texture == FrameFx.target_a->Native() ? 'A' : texture == FrameFx.target_b->Native() ? 'B' : 'F';
    };
    std::string route;
    for (const gfx::RecordedDraw& draw : log.draws) {
        route += {letter(draw.state.textures[0]), letter(draw.state.target->GetPlace().texture), ' '};
    }
    return route;
}

TEST(FrameFx, EffectsGoFromTargetToTargetAndEndOnTheScreen) {
    test::GLibSession glib(test::Drawing::Recorded, {1280, 1024});
    StartUp(false);
    GLib::SetShaderLimits(kShader11, kShader11);  // the player has allowed them since
    const int objects_before = glib.Device().LiveObjectCount();
    {
        const Level level;
        EXPECT_EQ(FrameFx.alt_texture->GetSize(), (GSize{1024, 512}));
        const struct {
            void (*effect)();
            const char* route;
        } cases[] = {
            {[] { framefx_CopyBackBuffer(false); }, ""},
            {[] { framefx_CopyBackBuffer(true); }, "FA "},
            {[] { framefx_TimedBlurPS(1.9f); }, "AS "},
            {[] { framefx_TimedBlurPS(2); }, "AB BS "},
            {[] { framefx_TimedBlurPS(8); }, "AB BA AS "},
            {framefx_Bloom, "FA AB AB BA BA AS "},
            {framefx_DistortParticles, "AB "},
        };
        for (const auto& c : cases) {
            glib.calls.Clear();
            c.effect();
            EXPECT_EQ(Route(glib.calls), c.route);
            EXPECT_EQ(glib.Device().GetTarget(), glib.Device().BackBuffer());
        }
    }
    EXPECT_EQ(glib.Device().LiveObjectCount(), objects_before);
}

TEST(FrameFx, DistortionOffersTheWayFromCameraSpaceToTheScreensCopy) {
    const test::GLibSession glib;
    StartUp(true);
    const Level level;
    render_SetViewport(0, 0, 640, 480);
    render_SetViewProj(kMat4Identity, 90, 1, 1);
    framefx_DistortParticles();
    const Vec3 top_right = mtx_TransformCoord(TexTransforms[kMatrixA], {8, 6, 8});
    EXPECT_NEAR(top_right.x, 1 + 1 / 512.0f, 1e-5f);
    EXPECT_NEAR(top_right.y, 1 / 512.0f, 1e-5f);
    EXPECT_EQ(top_right.z, 1);
}

TEST(FrameFx, TheSeventeenthFailureOfAKindSwitchesOffForGood) {
    test::GLibSession glib;
    StartUp(true);
    {
        const Level without_alt_buffer(2);
        framefx_SetLevel(3);
        for (int i = 0; i < 16; ++i) framefx_Bloom();
        EXPECT_TRUE(framefx_HasBloom());
        framefx_Bloom();
        EXPECT_TRUE(!framefx_HasBloom() && glib.Logged("FrameFX: Bloom Disabled\n"));
        EXPECT_TRUE(glib.calls.Of(gfx::CallKind::Clear).empty()) << "the frame itself was wiped";
    }
    for (int i = 0; i < 17; ++i) {
        EXPECT_FALSE(framefx_IsDisabled());
        glib.Device().ProvokeCreationFailures(1);
        const Level without_alt_texture(1);
        EXPECT_EQ(framefx_CopyBackBuffer(true), FrameCopy::kNoSurface);
    }
    const Level sound;
    EXPECT_TRUE(framefx_IsDisabled() && glib.Logged("could not get surface!") && glib.Logged("System Disabled\n"));
}

// On a real device, over a picture that is black on the left and orange on the right.
class FrameFxPicture : public testing::Test {
protected:
    static constexpr int kWidth = 320, kHeight = 240, kEdge = kWidth / 2;
    static constexpr Argb kOrange = 0xC86432;

    void PaintRightHalf() {
        const gfx::Rect right{kEdge, 0, kWidth, kHeight};
        glib.Device().Clear(gfx::kClearTarget, kOrange, 1, 0, {&right, 1});
    }

    void Copy(bool reduce) {
        GLib::EndScene();
        glib.BeginFrame();
        PaintRightHalf();
        ASSERT_EQ(framefx_CopyBackBuffer(reduce), FrameCopy::kDone);
    }

    int Off(int x, int y, Argb expected) const { return test::ColorDistance(glib.Pixel(x, y), expected); }

    test::GLibSession glib{test::Drawing::OpenGL, {kWidth, kHeight}};
};

TEST_F(FrameFxPicture, TheFadeBlurFadesInThenWidensOnBothPaths) {
    for (const bool shaders : {true, false}) {
        StartUp(shaders);
        const Level level;
        const auto fade = shaders ? framefx_Type1PS : framefx_Type1FFP;
        Copy(true);
        glib.Device().Clear(gfx::kClearTarget, 0);
        fade(0.25f);
        EXPECT_LE(Off(240, 100, 0x643219), 2) << shaders;

        Copy(true);
        fade(3);
        EXPECT_LE(Off(kEdge + 6, 100, kOrange) + Off(kEdge - 6, 100, 0), 2) << shaders;
        const int left = Off(kEdge - 1, 100, 0), right = Off(kEdge, 100, kOrange);
        EXPECT_GT(left, 50) << shaders;
        // The reduction's half texel is that of a copy 1,024 wide, which shifts this small one a little.
        EXPECT_NEAR(left, right, 35) << "the blur leans to one side; shaders " << shaders;
    }
}

TEST_F(FrameFxPicture, TheTunnelBlurSparesTheCentreAndSurvivesADeviceReset) {
    StartUp(true);
    const Level level;
    GLib::SetResetCallback(framefx_ReleaseAltSurface, framefx_CreateAltBuffer);
    glib.LoseAndRecoverDevice();
    GLib::SetResetCallback(nullptr, nullptr);

    Copy(true);
    glib.Device().Clear(gfx::kClearTarget, 0);
    framefx_TimedBlurPS(10);
    EXPECT_LE(Off(kEdge + 2, kHeight / 2, 0), 3);
    EXPECT_LE(Off(kEdge + 80, kHeight / 2, 0x643219), 3);
    EXPECT_LE(Off(kWidth - 1, kHeight - 1, kOrange), 3);

    // The way of the bloom's glow sources.
    ASSERT_TRUE(framefx_SelectAltBuffer());
    PaintRightHalf();
    glib.Device().SetTarget(glib.Device().BackBuffer());
    glib.Device().Clear(gfx::kClearTarget, 0);
    ASSERT_EQ(framefx_ResolveAltBuffer(), FrameCopy::kDone);
    framefx_Type1PS(0.5f);
    EXPECT_LE(Off(kEdge + 2, 100, kOrange) + Off(kEdge - 3, 100, 0), 2);
}

TEST_F(FrameFxPicture, SightViewsHaveStandingDarkLinesAndMovingNoise) {
    // On a dark line the picture is multiplied by 2 x 96/255 x the pass's colour doubled.
    const struct {
        bool shaders;
        void (*view)();
        Argb dark_line_on_orange;
    } cases[] = {
        {true, framefx_OpticTintPS, 0x974C26},
        {false, framefx_OpticTintFFP, 0x974C26},
        {true, framefx_GreenTintPS, 0x326C32},    // the inverted brightness is 0.51
        {false, framefx_GreenTintFFP, 0x358D35},  // the dot product is 0.73
    };
    for (const auto& c : cases) {
        StartUp(c.shaders);
        const Level level;
        std::set<Argb> noise;
        for (int frame = 0; frame < 6; ++frame) {
            Copy(false);
            c.view();
            EXPECT_LE(Off(240, 100, c.dark_line_on_orange), 3) << &c - cases << std::hex << " " << glib.Pixel(240, 100);
            noise.insert(glib.Pixel(240, 101));
        }
        EXPECT_GT(noise.size(), 1);
        EXPECT_GT(*noise.begin(), c.dark_line_on_orange);
    }
}

}  // namespace
