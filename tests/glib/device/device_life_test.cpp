// tests/glib/device/device_life_test.cpp
//
// When these fail, the game does not start, or does not come back from a change of resolution or a lost device.
#include <gmock/gmock.h>

#include <map>

#include "glib/buffers.h"
#include "glib/materials/material.h"
#include "glib/textures/env_cube.h"
#include "platform/gfx/adapters.h"
#include "tests/support/glib_session.h"

namespace {

using gfx::CallKind;
using gfx::DeviceStatus;
using gfx::RS;
using test::Drawing;
using test::GLibSession;
using testing::ElementsAre;
using testing::HasSubstr;

// The totals that must be the same after a device loss as before it, and zero after shutdown.
constexpr GMemoryQuery kLastingMemory[] = {GMemoryQuery::AllTextures, GMemoryQuery::RenderTargets,
                                           GMemoryQuery::VertexBuffers, GMemoryQuery::IndexBuffers,
                                           GMemoryQuery::EnvCubes};

std::vector<int64_t> MemoryInUse() {
    std::vector<int64_t> bytes;
    for (const GMemoryQuery query : kLastingMemory) bytes.push_back(GLib::GetMemoryUsage(query));
    return bytes;
}

// One of everything that a level holds.
struct Level {
    static constexpr Argb kGreen = 0xFF00FF00;

    // Needs a running GLib, since the member initialisers already create objects. The tests
    // therefore declare the session first, which also keeps it alive until the level is destroyed.
    Level() {
        dynamic_vertices.Init(24, 100);
        dynamic_indices.Init(200);
        static_vertices.Init(1000);
        static_indices.Init(500, {.software = true});
        cube->Create();
        const std::vector<uint8_t> layers(4 * 4 * 4, 0x80);
        horizon->InitFromPixels({layers, GFormatIndex::Alpha8, 4, 4}, 4);
    }
    // Frees the two objects that Ghw::DestroyAllObjects leaves to their owner. The plain texture,
    // the volume texture and the material go with that call.
    ~Level() {
        GLib::FreeTexture(target);
        GLib::FreeTexture(cube);
    }

    // The pointers are those of this moment: a reset replaces the objects, so the map must be
    // taken anew after it. An object with nothing on the device appears under the key nullptr,
    // which is what the tests look for.
    std::map<const gfx::Resource*, std::string> DeviceObjects() const {
        return {{dynamic_vertices.Native(), "dynamic vertices"},
                {dynamic_indices.Native(), "dynamic indices"},
                {static_vertices.Native(), "static vertices"},
                {static_indices.Native(), "static indices"},
                {target->Native(), "target"},
                {cube->Native(), "cube"}};
    }

    GDynamicVB dynamic_vertices;
    GDynamicIB dynamic_indices;
    GStaticVB static_vertices;
    GStaticIB static_indices;
    GTexRT* target = GLib::CreateRenderTargetWithDepth(16, 16);
    GEnvCube* cube = GLib::NewEnvCube(8, GFormatIndex::BackBuffer, GDepth::Own);
    GTexVolume* horizon = GLib::NewVolumeTexture("horizon");
    GTex2D* texture = GLib::CreateTextureFromMemory("green", std::array{kGreen}, GFormatIndex::Argb, 1, 1, 0);
    // Must stay below texture, because members are initialised in the order of their declaration.
    GMaterial* material = GLib::CreateMaterialStaged(texture, kMatColorTexture | kMatNoDepth);
};

// The names of the objects that a kind of call was made for, in the order of the calls.
std::vector<std::string> NamesIn(const gfx::CallLog& log, CallKind kind,
                                 const std::map<const gfx::Resource*, std::string>& objects) {
    std::vector<std::string> names;
    for (const gfx::Call& call : log.Of(kind))
        if (objects.contains(call.object)) names.push_back(objects.at(call.object));
    return names;
}

TEST(GLibStart, EachStepNeedsTheOneBeforeAndHappensOnce) {
    std::string log;
    // GLib is started by hand here, without a session, so its log is caught in a local string. The
    // diversion has to end before the string goes.
    Ghw::DivertLog(&log);
    EXPECT_EQ(GLib::CreateDevice(0, {}), GERR_NO_D3D);
    EXPECT_EQ(GLib::ReleaseD3D(), GERR_NOT_READY);
    EXPECT_EQ(GLib::GetAdapterName(0), nullptr);

    ASSERT_EQ(GLib::Init(), GERR_OK);
    const gfx::Adapters* first = GLib::GetD3D();
    EXPECT_EQ(GLib::Init(), GERR_ALREADY);
    EXPECT_EQ(GLib::GetD3D(), first);
    EXPECT_THAT(log, HasSubstr("Error: GLib has already been initted\n"));

    // With the adapters open but no device, these calls refuse or return an empty value.
    EXPECT_EQ(GLib::CheckDevice(), GERR_NOT_READY);
    EXPECT_EQ(GLib::ChangeMode({}), GERR_NOT_READY);
    EXPECT_EQ(GLib::BeginScene(), GERR_NOT_READY);
    EXPECT_EQ(GLib::GetViewportRect(), gfx::Rect{});
    EXPECT_EQ(GLib::CreateMaterial(nullptr, kMatColorDiffuse), nullptr);
    for (const int adapter : {-1, GLib::GetAdapterCount()}) {
        EXPECT_EQ(GLib::CreateDevice(adapter, {}), GERR_BAD_ARG);
        EXPECT_EQ(GLib::GetAdapterGuid(adapter), std::nullopt);
        EXPECT_EQ(GLib::GetAdapterCaps(adapter), GDisplayCaps{});
    }
    // A failed creation must leave no half-made device behind, or the next call would return
    // GERR_ALREADY.
    EXPECT_EQ(GLib::CreateDevice(0, {.width = 0}), GERR_FAIL);
    EXPECT_THAT(log, HasSubstr("Failed to initialize...  (FFFFFFFF)\n"));

    EXPECT_EQ(GLib::CreateDevice(0, {800, 600}), GERR_OK);
    EXPECT_EQ(GLib::CreateDevice(0, {}), GERR_ALREADY);
    EXPECT_EQ(GLib::GetViewportRect(), (gfx::Rect{0, 0, 800, 600}));

    // Shutdown ends the device only; the adapters stay until ReleaseD3D.
    GLib::Shutdown();
    EXPECT_EQ(GLib::CheckDevice(), GERR_NOT_READY);
    EXPECT_EQ(GLib::ReleaseD3D(), GERR_OK);
    Ghw::DivertLog(nullptr);
}

TEST(GLibDeviceLoss, FramesAreSkippedUntilTheFrameAfterTheReset) {
    GLibSession glib;
    ASSERT_EQ(GLib::BeginScene(), GERR_OK);
    // Must count as done once the device is lost, or a caller waiting for it would hang.
    Ghw::IssueFrameQuery();

    glib.Device().ProvokeStatus(DeviceStatus::Lost);
    EXPECT_EQ(GLib::CheckDevice(), GERR_DEVICE_LOST);
    EXPECT_EQ(GLib::CheckDevice(), GERR_DEVICE_LOST);
    EXPECT_EQ(GLib::Present(), GERR_FAIL);
    EXPECT_TRUE(Ghw::IsFrameQueryDone());
    EXPECT_TRUE(glib.calls.Of(CallKind::Reset).empty());

    // While the status is Lost, CheckDevice waits without a Reset. On NotReset it resets the
    // device but still returns GERR_FAIL, so the caller drops this frame and draws again from the
    // next.
    glib.Device().ProvokeStatus(DeviceStatus::NotReset);
    EXPECT_EQ(GLib::CheckDevice(), GERR_FAIL);
    EXPECT_EQ(GLib::CheckDevice(), GERR_OK);
    EXPECT_EQ(GLib::BeginScene(), GERR_OK);  // the scene that the loss broke off is forgotten
}

TEST(GLibDeviceLoss, ObjectsGoAndComeBackInTheirOrderBetweenTheTwoCallbacks) {
    GLibSession glib;
    const Level level;
    // The callbacks are lambdas without captures, so they can reach only statics.
    static const gfx::CallLog* calls;
    static size_t calls_before, creations_before_second;
    calls = &glib.calls;
    // The expected result is 0, so the start value has to be something else to prove that the
    // callback ran.
    calls_before = SIZE_MAX;
    GLib::SetResetCallback([] { calls_before = calls->calls.size(); },
                           [] { creations_before_second = calls->Of(CallKind::Create).size(); });

    // Releases are looked up by the old pointers and creations by the new ones, hence two maps.
    const auto old_objects = level.DeviceObjects();
    glib.calls.Clear();
    glib.LoseAndRecoverDevice();

    // Objects are released in exactly the reverse of the order in which they are created again
    // below.
    EXPECT_THAT(
        NamesIn(glib.calls, CallKind::Release, old_objects),
        ElementsAre("dynamic indices", "dynamic vertices", "static indices", "static vertices", "target", "cube"));
    EXPECT_THAT(
        NamesIn(glib.calls, CallKind::Create, level.DeviceObjects()),
        ElementsAre("cube", "target", "static vertices", "static indices", "dynamic vertices", "dynamic indices"));
    // No device call precedes the first callback, and no creation follows the second.
    EXPECT_EQ(calls_before, 0u);
    EXPECT_EQ(creations_before_second, glib.calls.Of(CallKind::Create).size());
}

TEST(GLibDeviceLoss, FiftyLossesLeaveNothingOverAndEveryFrameDraws) {
    GLibSession glib(Drawing::OpenGL, {16, 16});
    {
        // The block destroys the level before Shutdown, so that the log can report that no object
        // is left.
        Level level;
        GMaterial* shows_target = GLib::CreateMaterialStaged(level.target, kMatColorTexture | kMatNoDepth);
        const auto memory = MemoryInUse();
        const int objects = glib.Device().LiveObjectCount();
        const size_t bytes = glib.Device().LiveObjectBytes();

        // The number of the loss is also the colour of the target: in round 7 it is filled with
        // 0xFF000007 and the right half of the screen must read 7. A picture left from the round
        // before would read 6. The left half shows the plain texture, which nothing here loads
        // again.
        for (Argb loss = 1; loss <= 50; ++loss) {
            glib.LoseAndRecoverDevice();
            glib.BeginFrame();
            ASSERT_EQ(level.target->Select(0xFF000000 | loss, 1), GERR_OK);
            ASSERT_EQ(level.target->Deselect(), GERR_OK);
            GLib::SelectMaterial(level.material);
            GLib::DrawRect(kWholeTexture, {0, 0, 8, 16});
            GLib::SelectMaterial(shows_target);
            GLib::DrawRect(kWholeTexture, {8, 0, 16, 16});
            GLib::EndScene();

            ASSERT_EQ(glib.Pixel(4, 8), 0x00FF00u);
            ASSERT_EQ(glib.Pixel(12, 8), loss);
            ASSERT_EQ(GLib::Present(), GERR_OK);
            ASSERT_EQ(MemoryInUse(), memory);
            ASSERT_EQ(glib.Device().LiveObjectCount(), objects);
            ASSERT_EQ(glib.Device().LiveObjectBytes(), bytes);
        }
    }
    GLib::Shutdown();
    EXPECT_TRUE(glib.Logged("All objects have been deallocated\nDestroying device....\n")) << glib.log;
    EXPECT_THAT(MemoryInUse(), testing::Each(0));
}

TEST(GLibDeviceLoss, AResetThatSomebodyBlocksIsTriedAgainNextFrame) {
    GLibSession glib;
    const Level level;
    // Made on the device behind GLib's back, so GLib cannot release it, and the reset is refused
    // for as long as it lives.
    auto blocker = glib.Device().CreateVertexBuffer(64, 0, gfx::Pool::Default);
    glib.Device().ProvokeStatus(DeviceStatus::NotReset);
    EXPECT_EQ(GLib::CheckDevice(), GERR_FAIL);
    EXPECT_EQ(GLib::CheckDevice(), GERR_FAIL);

    blocker.reset();
    // This call carries out the reset and still costs a frame; the next one reports success.
    EXPECT_EQ(GLib::CheckDevice(), GERR_FAIL);
    EXPECT_EQ(GLib::CheckDevice(), GERR_OK);
    EXPECT_FALSE(level.DeviceObjects().contains(nullptr));
}

TEST(GLibModeChange, KeepsWhatTheGameHasSet) {
    GLibSession glib;
    const Level level;
    GLib::SetAlphaTest(-77);
    GLib::SetGamma(2);
    GLib::SetFogRange(100, 500, GFogCurve::Linear);
    GLib::SetFogMode(kFogNear + kFogWhite);
    level.material->SetStageModes(0, GTexGen::Position2D);
    GLib::SelectMaterial(level.material, kMatFog | kMatAlphaTest);
    const gfx::DeviceState before = glib.Device().State();

    glib.calls.Clear();
    ASSERT_EQ(GLib::ChangeMode({1280, 720}), GERR_OK);
    EXPECT_EQ(GLib::GetViewportRect(), (gfx::Rect{0, 0, 1280, 720}));
    EXPECT_EQ(glib.calls.Of(CallKind::SetGammaRamp).size(), 1u);

    // Selected again so that its states are on the device when the two are compared.
    GLib::SelectMaterial(level.material, kMatFog | kMatAlphaTest);
    const gfx::DeviceState& after = glib.Device().State();
    EXPECT_EQ(after.render, before.render);
    EXPECT_EQ(after.stages, before.stages);
    EXPECT_EQ(after.samplers, before.samplers);
    EXPECT_EQ(after.textures, before.textures);
    GLib::SetGamma(1);
}

TEST(GLibModeChange, AModeThatTheDeviceRefusesLeadsBackToTheOldOne) {
    GLibSession glib(Drawing::Recorded, {800, 600});
    const Level level;
    // The first CheckDevice below goes back to 800 by 600 and gives up its frame; only the second
    // reports success.
    EXPECT_EQ(GLib::ChangeMode({100000, 100000}), GERR_FAIL);
    EXPECT_TRUE(glib.Logged("Failed to reinitialize...  (FFFFFFFF)\n"));

    // Until the next frame there is no back buffer to take a picture of.
    uint32_t pixels[4];
    EXPECT_EQ(GLib::CaptureBackBuffer(nullptr, pixels), GERR_NOT_READY);
    EXPECT_EQ(GLib::TakeSnapshot("unwritten.jpg", GPictureFile::Jpeg), GERR_NOT_READY);

    EXPECT_EQ(GLib::CheckDevice(), GERR_FAIL);
    EXPECT_EQ(GLib::CheckDevice(), GERR_OK);
    EXPECT_EQ(GLib::GetViewportRect(), (gfx::Rect{0, 0, 800, 600}));
    EXPECT_FALSE(level.DeviceObjects().contains(nullptr));
}

TEST(GLibLevelEnd, FreesTexturesAndMaterialsButLeavesOwnedObjects) {
    GLibSession glib;
    const Level level;
    Ghw::DestroyAllObjects();

    EXPECT_TRUE(
        glib.Logged("Call to: Ghw.DestroyAllObjects\n1 GTexture objects remaining\n"
                    "7 GMaterial objects remaining\n1 GEnvCube objects remaining\n"
                    "1 GTarget objects remaining\n1 <Unknown> objects remaining\n"))
        << glib.log;
    EXPECT_EQ(GLib::FindTexture("green"), nullptr);
    EXPECT_EQ(GLib::FindVolumeTexture("horizon"), nullptr);
    // The log counted 7 before anything was freed. Only the level's own material has gone, and the
    // built-in ones can still be selected.
    EXPECT_EQ(GObject::LiveCount(GObjectKind::Material), 6);
    EXPECT_EQ(GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Added)), GERR_OK);
    EXPECT_FALSE(level.DeviceObjects().contains(nullptr));
    // The cube counts under both queries, so equal totals mean that no other texture memory is
    // left.
    EXPECT_EQ(GLib::GetMemoryUsage(GMemoryQuery::AllTextures), GLib::GetMemoryUsage(GMemoryQuery::EnvCubes));
}

TEST(GLibRestart, OwnedObjectsMoveToTheNewDevice) {
    GLibSession glib;
    const Level level;
    GLib::Shutdown();
    // Without a device the target object lives on but cannot be drawn into.
    EXPECT_EQ(level.target->Select(0, 1), GERR_FAIL);

    ASSERT_EQ(GLib::CreateDevice(0, {}), GERR_OK);
    EXPECT_FALSE(level.DeviceObjects().contains(nullptr));
    EXPECT_EQ(level.target->Select(0, 1), GERR_OK);
    // The new device must be given GLib's render states as well, not only its objects.
    EXPECT_EQ(glib.Device().GetRenderState(RS::Ambient), 0x88888888);
}

}  // namespace
