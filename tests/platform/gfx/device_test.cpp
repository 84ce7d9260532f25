// The rules that the device keeps whatever stands behind it. When these fail, a bad draw reads past its buffer,
// a freed texture is used, or the game does not come back from a change of mode.
#include <gtest/gtest.h>

#include <cstring>

#include "platform/gfx/call_log.h"
#include "platform/gfx/frame_pacer.h"
#include "platform/gfx/opengl/gl_context.h"
#include "platform/gfx/vertex_layout.h"
#include "tests/support/test_device.h"

namespace {

using namespace gfx;

// Each test runs on the null backend and on OpenGL, so these rules hold whether or not anything is
// really drawn.
class GfxDevice : public testing::TestWithParam<BackendChoice> {
protected:
    static constexpr PresentParams kParams = {64, 48};
    test::TestDevice device{GetParam(), kParams};
};

INSTANTIATE_TEST_SUITE_P(Both, GfxDevice, testing::Values(BackendChoice::Null, BackendChoice::OpenGL),
                         [](const auto& of) { return of.param == BackendChoice::Null ? "Null" : "OpenGL"; });

TEST_P(GfxDevice, ResetWaitsForTheLossToEndAndForDefaultPoolObjectsToGo) {
    const auto managed = device->CreateTexture(1, 1, 1, 0, Format::A8R8G8B8, Pool::Managed);
    managed->Level(0)->WriteArgb(std::vector<Argb>{0x12345678});
    for (int round = 0; round < 20; ++round) {
        // Four kinds of object that forbid a reset while they live. The managed texture above is
        // not among them.
        Ref<Resource> blockers[] = {device->CreateTexture(8, 8, 1, kUsageRenderTarget, Format::X8R8G8B8, Pool::Default),
                                    device->CreateDepthSurface(8, 8, Format::D24S8), device->CreateEventQuery(),
                                    device->CreateVertexBuffer(64, kUsageDynamic, Pool::Default)};
        device->SetRenderState(RS::CullMode, Cull::None);
        device->SetTexture(0, managed.get());
        device->ProvokeStatus(DeviceStatus::Lost);
        EXPECT_FALSE(device->BeginScene() || device->Present() || device->Reset(kParams));
        EXPECT_EQ(device->TestStatus(), DeviceStatus::Lost);

        // The loss is over and a reset is permitted, but it must still fail with four, three, two
        // and one blocker left.
        device->ProvokeStatus(DeviceStatus::NotReset);
        for (int n = 0; n < 4; ++n) {
            EXPECT_FALSE(device->Reset(kParams));
            // The starting point moves with the round, so over 20 rounds each kind is the last one
            // left five times. A kind that did not block would be caught then.
            blockers[(round + n) % 4].reset();
        }
        // The size differs in each round, so a viewport kept from before the reset would show.
        ASSERT_TRUE(device->Reset({100 + round, 50}));
        EXPECT_EQ(device->GetViewport(), (Viewport{0, 0, 100 + round, 50}));
        EXPECT_EQ(device->GetRenderState(RS::CullMode), uint32_t(Cull::Ccw));
        EXPECT_EQ(device->State().textures[0], nullptr);
        EXPECT_TRUE(device->Present());
    }
    // Only the managed texture is left, one pixel of four bytes, and its contents have come
    // through all the resets.
    EXPECT_EQ(device->LiveObjectCount(), 1);
    EXPECT_EQ(device->LiveObjectBytes(), 4u);
    EXPECT_EQ(managed->Level(0)->ReadArgb()[0], 0x12345678u);
}

TEST_P(GfxDevice, FailedResetLeavesADeviceThatCanBeResetAgain) {
    // A width of 0 makes the reset fail. The device then waits for another one: clearing does no
    // harm, presenting fails, and good sizes bring it back.
    EXPECT_FALSE(device->Reset({0, 48}));
    EXPECT_EQ(device->TestStatus(), DeviceStatus::NotReset);
    device->Clear(kClearTarget, 0);
    EXPECT_FALSE(device->Present());
    EXPECT_TRUE(device->Reset(kParams));
}

TEST_P(GfxDevice, ObjectsThatDieAreUnboundAndThoseThatOutliveTheDeviceAreHarmless) {
    auto target = device->CreateTexture(8, 8, 1, kUsageRenderTarget, Format::A8R8G8B8, Pool::Default);
    auto shader = device->CreateShader("ps.1.1\nmov r0, v0");
    device->SetTexture(5, target.get());
    device->SetPixelShader(shader.get());
    ASSERT_TRUE(device->SetTarget(target->Level(0)));
    EXPECT_EQ(device->GetViewport(), (Viewport{0, 0, 8, 8}));
    // Dropping the last reference must also take the object out of the device's state. The target
    // falls back to the back buffer, and no pointer to a dead texture remains.
    target.reset();
    shader.reset();
    EXPECT_EQ(device->State().textures[5], nullptr);
    EXPECT_EQ(device->State().pixel_shader, nullptr);
    EXPECT_EQ(device->GetTarget(), device->BackBuffer());

    const auto texture = device->CreateCube(2, 0, 0, Format::A8R8G8B8, Pool::Managed);
    const auto buffer = device->CreateIndexBuffer(8, 0, Pool::Managed);
    const auto query = device->CreateEventQuery();
    query->Issue();
    // The old device goes while three of its objects live on. They must work without it, and the
    // query must report that it is done, or a loop waiting for it would never end.
    device = test::TestDevice(BackendChoice::Null);
    EXPECT_TRUE(texture->Level(1, 5)->WriteArgb(std::vector<Argb>{1}));
    EXPECT_NE(buffer->Lock(0, 0), nullptr);
    buffer->Unlock();
    EXPECT_TRUE(query->IsDone());
}

TEST_P(GfxDevice, RefusesObjectsThatMakeNoSense) {
    EXPECT_FALSE(device->CreateTexture(0, 4, 1, 0, Format::A8R8G8B8, Pool::Managed));
    // 2^60 pixels of four bytes: the size would wrap to 0 in 32 bits and look harmless.
    EXPECT_FALSE(device->CreateTexture(1 << 30, 1 << 30, 1, 0, Format::A8R8G8B8, Pool::Managed));
    EXPECT_FALSE(device->CreateTexture(4, 4, 1, 0, Format::Dxt2, Pool::Managed));
    EXPECT_FALSE(device->CreateTexture(4, 4, 1, kUsageRenderTarget, Format::A8, Pool::Default));
    EXPECT_FALSE(device->CreateColorSurface(4, 4, Format::A8R8G8B8, 3));
    EXPECT_FALSE(device->CreateDepthSurface(4, 4, Format::D16));
    EXPECT_FALSE(device->CreateVertexBuffer(0, 0, Pool::Managed));
    // A depth surface is no colour target, and the back buffer no depth surface.
    EXPECT_FALSE(device->SetTarget(device->MainDepth()) || device->SetDepth(device->BackBuffer()));
    EXPECT_EQ(device->LiveObjectCount(), 0);
}

TEST_P(GfxDevice, DrawsThatLeaveTheirBuffersAreRefused) {
    const auto vertices = device->CreateVertexBuffer(5 * sizeof(Vec3), 0, Pool::Managed);
    const uint16_t list[] = {0, 1, 2, 2, 1, 3};
    const auto indices = device->CreateIndexBuffer(sizeof list, 0, Pool::Managed);
    EXPECT_EQ(indices->Lock(2, sizeof list), nullptr);
    std::memcpy(indices->Lock(0, 0), list, sizeof list);
    indices->Unlock();
    // The stream begins one vertex into a buffer of five, so vertices 0 to 3 can be drawn. The
    // refusals below count on that.
    device->SetStream(vertices.get(), sizeof(Vec3), sizeof(Vec3));
    EXPECT_FALSE(device->Draw(Prim::TriangleStrip, 0, 2)) << "no layout";
    device->SetVertexFormat(kVertexXyz | kVertexNormal);
    EXPECT_FALSE(device->Draw(Prim::TriangleStrip, 0, 2)) << "a layout longer than the stride";
    device->SetVertexFormat(kVertexXyz);
    EXPECT_FALSE(device->DrawIndexed(Prim::TriangleList, 0, 0, 4, 0, 2)) << "no indices";
    device->SetIndices(indices.get());

    EXPECT_TRUE(device->Draw(Prim::TriangleStrip, 0, 2));
    // Two triangles in a strip take four vertices. From 0 they just fit, from 1 the last would lie
    // behind the buffer.
    EXPECT_FALSE(device->Draw(Prim::TriangleStrip, 1, 2));
    EXPECT_FALSE(device->Draw(Prim::TriangleStrip, -1, 2));
    // Three times 0x55555556 is 0x100000002, which in 32 bits becomes 2 and would pass a careless
    // check.
    EXPECT_FALSE(device->Draw(Prim::TriangleList, 0, 0x55555556));
    // The stated 1000 vertices do not matter, since the indices themselves are looked at and the
    // highest is 3.
    EXPECT_TRUE(device->DrawIndexed(Prim::TriangleList, 0, 0, 1000, 0, 2)) << "only the stated range is too long";
    // A base of 1 turns index 3 into vertex 4, one too far. The next call starts one index late
    // and runs out of indices instead.
    EXPECT_FALSE(device->DrawIndexed(Prim::TriangleList, 1, 0, 4, 0, 2));
    EXPECT_FALSE(device->DrawIndexed(Prim::TriangleList, 0, 0, 4, 1, 2));
    const Vec3 three[3] = {};
    EXPECT_FALSE(device->DrawIndexedUp(Prim::TriangleList, 3, 2, list, three, sizeof(Vec3)));
    EXPECT_EQ(device->Stats().draws, 2u);
    // Refused draws are counted apart from the two that went through, including the one that
    // brought its own vertices.
    EXPECT_EQ(device->Stats().refused_draws, 9u);
}

TEST_P(GfxDevice, PixelsKeepTheirPlaceThroughLocks) {
    const auto volume = device->CreateVolume(3, 2, 2, 0, Format::A8, Pool::Managed);
    std::vector<Argb> pixels;
    for (Argb n = 0; n < 12; ++n) pixels.push_back(n << 24);
    // One pixel short of 3 x 2 x 2, so nothing may be written.
    EXPECT_FALSE(volume->Level(0)->WriteArgb(std::span(pixels).first(11)));
    EXPECT_TRUE(volume->Level(0)->WriteArgb(pixels));

    const LockedPixels locked = volume->Level(0)->Lock();
    // A level that is locked cannot be locked again until Unlock.
    EXPECT_EQ(volume->Level(0)->Lock().bits, nullptr);
    // Row 3 is the second row of the second slice, so this is pixel 2 * 3 + 3 + 1 = 10. Rows may
    // be padded, so the step is the pitch and not the width.
    locked.bits[3 * locked.pitch + 1] = 0x77;
    volume->Level(0)->Unlock();
    pixels[10] = 0x77000000;
    EXPECT_EQ(volume->Level(0)->ReadArgb(), pixels);
}

TEST(GfxCallLog, KeepsTheVerticesAndTheStateOfEachDraw) {
    test::TestDevice device(BackendChoice::Null);
    CallLog log;
    device->Record(&log);
    const Vec3 vertices[] = {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}};
    const uint16_t indices[] = {2, 0};
    device->SetVertexFormat(kVertexXyz);
    device->SetRenderState(RS::AlphaRef, 8);
    device->DrawIndexedUp(Prim::LineList, 3, 1, indices, vertices, sizeof(Vec3));
    // Changed after the draw: the logged draw must keep the 8 that it was made with, while the
    // list of sent values shows both.
    device->SetRenderState(RS::AlphaRef, 9);

    ASSERT_EQ(log.draws.size(), 1u);
    // The vertices are logged in the order of the indices, 2 and then 0, without vertex 1, which
    // was not drawn.
    EXPECT_EQ(log.draws[0].Vertices<Vec3>(), (std::vector{vertices[2], vertices[0]}));
    EXPECT_EQ(log.draws[0].state.Get(RS::AlphaRef), 8u);
    EXPECT_EQ(log.Sent(RS::AlphaRef), (std::vector{8u, 9u}));
}

TEST(GfxVertexFormat, CodesHaveTheSizesOfTheGamesVertices) {
    const std::pair<uint32_t, uint32_t> cases[] = {{0x2C4, 40}, {0x444, 52}, {0x1404C4, 64}, {0x142, 24}, {0x2C2, 36},
                                                   {0x212, 40}, {0x252, 44}, {0x10112, 36},  {0x140, 0}};
    for (const auto& [code, size] : cases) EXPECT_EQ(VertexFormatSize(code), size) << std::hex << code;
    // The sixth element starts at byte 44 and takes 12 of the 64 bytes in the table above.
    EXPECT_EQ(DecodeVertexFormat(0x1404C4)[5], (VertexElement{44, DeclType::Float3, DeclUsage::TexCoord, 2}));
}

TEST(GfxAdapter, NameStaysTheSameOverDriverUpdates) {
    // The bracket with driver and compiler versions goes, while (R) and the model number stay.
    EXPECT_EQ(RendererWithoutVersions("Rex(R) 900 XT (gen3, compiler 15.0.6, 6.1.0-13)"), "Rex(R) 900 XT");
    EXPECT_EQ(RendererWithoutVersions("Rex 1060/PCIe"), "Rex 1060/PCIe");
}

// A player without a graphics card who picks the finest texture filter must still get his frames.
TEST(GfxAdapter, OffersNoAnisotropyOnTheProcessor) {
    const test::UseOpenGL open_gl;
    const std::unique_ptr<Adapters> adapters = Adapters::Open();
    ASSERT_NE(adapters, nullptr);
    if (adapters->Id().description != "llvmpipe") GTEST_SKIP() << "this machine has a card";
    EXPECT_EQ(adapters->GetCaps().max_anisotropy, 1);
}

TEST(GfxFramePacer, ShowsSixtiethsOnAFasterDisplayAndDoesNotRushAfterAStall) {
    using namespace std::chrono_literals;
    // About 6.94 ms, which is not a whole fraction of a sixtieth, so frames cannot simply be shown
    // at each nth refresh.
    constexpr auto kRefresh = 1000000000ns / 144;
    for (const int sixtieths : {1, 2}) {
        FramePacer pacer;
        // The clock is a plain variable that starts at an arbitrary hour, so twenty simulated
        // seconds take no real waiting.
        FramePacer::Clock::time_point now(1h);
        const auto frames_in_ten_seconds = [&] {
            int frames = 0;
            for (const auto end = now + 10s; now < end; ++frames) {
                // A frame takes 1 ms to make, waits for as long as the pacer says and is then
                // shown at the next refresh.
                const auto ready = std::max(now + 1ms, pacer.Next(now + 1ms, sixtieths));
                now = ready + (kRefresh - ready.time_since_epoch() % kRefresh);
            }
            return frames;
        };
        EXPECT_NEAR(frames_in_ten_seconds(), 600 / sixtieths, 2);
        // A pacer that made up for the stall would show about 900 frames in the next ten seconds
        // at one sixtieth each, instead of 600.
        now += 5s;
        EXPECT_NEAR(frames_in_ten_seconds(), 600 / sixtieths, 2);
    }
}

}  // namespace
