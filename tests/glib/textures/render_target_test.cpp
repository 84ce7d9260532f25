// tests/glib/textures/render_target_test.cpp
//
// When these fail, reflections, shadows or terrain tiles land on the screen, or the screen in one of them.
#include "glib/textures/render_target.h"

#include <gmock/gmock.h>

#include "glib/materials/material.h"
#include "tests/support/glib_session.h"

namespace {

using gfx::RS;
using test::GLibSession;
using testing::ElementsAre;

constexpr gfx::Viewport kWindow = {10, 20, 300, 200, 0.25f, 0.75f};

// Render targets outlast the device, so a test frees its own.
struct FreeTarget {
    void operator()(GTexRT* target) const { GLib::FreeRenderTarget(target); }
};
using Target = std::unique_ptr<GTexRT, FreeTarget>;

Target MakeTarget(GDepth depth = GDepth::Own, int side = 64) {
    return Target(GLib::CreateRenderTarget(side, side, depth));
}

void ExpectBackOnScreen(const gfx::Device& device) {
    EXPECT_EQ(device.GetTarget(), device.BackBuffer());
    EXPECT_EQ(device.GetDepth(), device.MainDepth());
    EXPECT_EQ(device.GetViewport(), kWindow);
    EXPECT_TRUE(device.GetRenderState(RS::ZEnable));
}

TEST(RenderTarget, SelectClearsWhatIsItsOwnAndDeselectGoesBack) {
    const struct {
        GDepth depth;
        bool shared;
        Argb color;
        uint32_t cleared;
        bool tests_depth;
    } cases[] = {
        {GDepth::Own, false, 0xFF808080, gfx::kClearTarget | gfx::kClearDepth, true},
        {GDepth::Own, false, kKeepTargetColor, gfx::kClearDepth, true},
        {GDepth::None, false, 0xFF808080, gfx::kClearTarget, false},
        {GDepth::None, false, kKeepTargetColor, 0, false},
        {GDepth::None, true, 0xFF808080, gfx::kClearTarget, true},
        {GDepth::Own, true, kKeepTargetColor, 0, true},
    };
    GLibSession glib;
    gfx::Device& device = glib.Device();
    device.SetViewport(kWindow);
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        const Target target = MakeTarget(c.depth);
        target->SetSharedDepth(c.shared);
        glib.calls.Clear();
        ASSERT_EQ(target->Select(c.color, 1), GERR_OK);

        const auto clears = glib.calls.Of(gfx::CallKind::Clear);
        EXPECT_EQ(clears.empty() ? 0 : clears.back().args[0], c.cleared);
        EXPECT_EQ(device.GetTarget(), target->Native()->Level(0));
        EXPECT_EQ(device.GetDepth() == device.MainDepth(), c.shared);
        EXPECT_EQ(device.GetViewport(), (gfx::Viewport{0, 0, 64, 64, 0.25f, 0.75f}));
        EXPECT_EQ(device.GetRenderState(RS::ZEnable), c.tests_depth);

        EXPECT_EQ(target->Deselect(), GERR_OK);
        ExpectBackOnScreen(device);
    }
}

TEST(RenderTarget, ASeriesGoesBackOnlyAtItsEnd) {
    GLibSession glib;
    const Target flat = MakeTarget(GDepth::None), deep = MakeTarget();
    glib.Device().SetViewport(kWindow);

    GLib::SaveRenderTarget();
    for (GTexRT* target : {flat.get(), deep.get()}) {
        EXPECT_EQ(target->Select(0, 1), GERR_OK);
        EXPECT_EQ(glib.Device().GetRenderState(RS::ZEnable), target == deep.get());
        EXPECT_EQ(target->Deselect(), GERR_OK);
        EXPECT_EQ(glib.Device().GetTarget(), target->Native()->Level(0));
    }
    GLib::RestoreRenderTarget();
    ExpectBackOnScreen(glib.Device());
}

TEST(RenderTarget, NestsButNeverGoesBackToWhatIsGone) {
    GLibSession glib;
    Target outer = MakeTarget();
    const Target inner = MakeTarget();
    EXPECT_EQ(inner->Deselect(), GERR_RESTORE_TARGET);

    outer->Select(0, 1);
    inner->Select(0, 1);
    EXPECT_EQ(inner->Deselect(), GERR_OK);
    EXPECT_EQ(glib.Device().GetTarget(), outer->Native()->Level(0));

    inner->Select(0, 1);
    outer.reset();
    EXPECT_EQ(inner->Deselect(), GERR_RESTORE_TARGET);

    GLib::SaveRenderTarget();
    glib.LoseAndRecoverDevice();  // ends the series
    glib.Device().SetViewport(kWindow);
    inner->Select(0, 1);
    EXPECT_EQ(inner->Deselect(), GERR_OK);
    ExpectBackOnScreen(glib.Device());
}

TEST(RenderTarget, OneThatTheCardRefusesCannotBeSelected) {
    const struct {
        int successes, failures;
        GResult result;
    } cases[] = {{0, 1, GERR_NO_TARGET_TEXTURE}, {1, 2, GERR_NO_DEPTH_FORMAT}, {1, 1, GERR_OK}};
    GLibSession glib;
    for (const auto& c : cases) {
        const Target target(GLib::NewRenderTarget(32, 16, GFormatIndex::Alpha8, GDepth::Own));
        EXPECT_EQ(GLib::GetMemoryUsage(GMemoryQuery::RenderTargets), 2 * 32 * 16);
        glib.Device().ProvokeCreationFailures(c.failures, c.successes);
        EXPECT_EQ(target->Create(), c.result);
        EXPECT_EQ(target->Select(0, 1), c.result == GERR_OK ? GERR_OK : GERR_FAIL);
    }
    EXPECT_TRUE(glib.Logged("GTexRT::Select()   m_pTex is NULL\n"));
    EXPECT_EQ(GLib::FreeRenderTarget(nullptr), GERR_FAIL);
}

TEST(RenderTarget, ASnapshotHoldsWhatWasDrawnWithItsAlpha) {
    GLibSession glib(test::Drawing::OpenGL, {8, 8});
    const Target target = MakeTarget(GDepth::Own, 4);
    glib.BeginFrame(0xFF0000FF);
    target->Select(0x10203040, 0.5f);
    GLib::SelectMaterial(GLib::CreateMaterial(nullptr, kMatColorDiffuse | kMatAlphaDiffuse));
    GLib::SetDrawColor(0x80FF0000);
    GLib::SetDrawDepth(0.25f);
    GLib::DrawRect(kWholeTexture, {2, 2, 4, 4});
    GLib::SetDrawDepth(0.75f);
    GLib::DrawRect(kWholeTexture, {0, 0, 4, 4});  // behind the cleared depth
    target->Deselect();

    const gfx::Rect area = {1, 1, 3, 4};
    std::array<Argb, 5> pixels;
    ASSERT_EQ(target->GetSnapshot(&area, pixels), GERR_OK);
    EXPECT_THAT(pixels, ElementsAre(0x10203040, 0x10203040, 0x10203040, 0x80FF0000, 0x10203040));
    EXPECT_THAT(glib.Pixels(), testing::Each(0x0000FF));

    const gfx::Rect too_wide = {0, 0, 5, 1};
    EXPECT_EQ(target->GetSnapshot(&too_wide, pixels), GERR_FAIL);
    EXPECT_EQ(target->GetSnapshot(nullptr, {}), GERR_FAIL);
}

}  // namespace
