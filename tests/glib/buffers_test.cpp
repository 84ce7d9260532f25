// tests/glib/buffers_test.cpp
//
// When these fail, geometry overwrites what the card has yet to draw, or is missing after a reset.
#include "glib/buffers.h"

#include <gmock/gmock.h>

#include "platform/gfx/adapters.h"
#include "tests/support/glib_session.h"

namespace {

using test::GLibSession;

constexpr uint32_t kStride = 40;
// The flags expected of a lock: kAppend when the run goes behind the one before it, kStartOver
// when it begins at 0 again.
constexpr uint32_t kAppend = 0x1800, kStartOver = 0x2800;

// At least one lock must have been recorded, because back() on an empty list is undefined.
uint32_t LastLockFlags(const GLibSession& glib) { return glib.calls.Of(gfx::CallKind::LockBuffer).back().args[2]; }

// The steps share one ring, so each start follows from what the steps before used. 100 and 1480
// put the third run at 1580 with 20 left; using 4 and then 1 moves the start to 1585.
// LockRemaining still accepted 16, but the 15 left now are too few and it starts over with all
// 1600. The last step would fit behind the 800 used, but a new frame starts over too.
TEST(DynamicBuffer, AppendsUntilARunNoLongerFitsOrAFrameBegins) {
    constexpr uint32_t kRemainder = 0;
    const struct {
        bool new_frame;
        // What is used may differ from what was asked for: 9999 counts as no more than the 1595
        // locked, so the ring is then exactly full and even one vertex starts over.
        uint32_t ask, use, first, count, flags;
    } steps[] = {
        {false, 100, 100, 0, 100, kStartOver},       {false, 1480, 1480, 100, 1480, kAppend},
        {false, kRemainder, 4, 1580, 20, kAppend},   {false, kRemainder, 1, 1584, 16, kAppend},
        {false, kRemainder, 5, 0, 1600, kStartOver},  // 15 were left
        {false, 1595, 9999, 5, 1595, kAppend},       {false, 1, 1, 0, 1, kStartOver},
        {false, 1600, 800, 0, 1600, kStartOver},     {true, 4, 4, 0, 4, kStartOver},
    };
    GLibSession glib;
    GDynamicVB ring;
    ASSERT_EQ(ring.Init(kStride, 1600), GERR_OK);
    for (const auto& step : steps) {
        SCOPED_TRACE(&step - steps);
        if (step.new_frame) GLib::BeginScene();
        const GLockedRun run = step.ask == kRemainder ? ring.LockRemaining() : ring.Lock(step.ask);
        EXPECT_EQ(run.first, step.first);
        EXPECT_EQ(run.count, step.count);
        EXPECT_EQ(run.data, ring.Native()->Bytes().data() + step.first * kStride);
        EXPECT_EQ(LastLockFlags(glib), step.flags);
        EXPECT_EQ(ring.UnlockUsed(step.use), GERR_OK);
    }
}

// A refused lock must not move the ring. Only Lock(10) counts, so after all the failures the next
// run starts at 10.
TEST(DynamicBuffer, ALockThatFailsChangesNothing) {
    GLibSession glib;
    GDynamicIB ring;
    EXPECT_FALSE(ring.LockRemaining());
    ASSERT_EQ(ring.Init(100), GERR_OK);
    EXPECT_EQ(ring.Size(), 200u);

    ASSERT_TRUE(ring.Lock(10));
    EXPECT_FALSE(ring.Lock(20));
    EXPECT_FALSE(ring.LockRemaining());
    EXPECT_EQ(ring.Unlock(), GERR_OK);
    EXPECT_EQ(ring.UnlockUsed(0), GERR_FAIL);
    EXPECT_FALSE(ring.Lock(101));
    EXPECT_EQ(ring.Lock(1).first, 10u);
}

TEST(StaticBuffer, LocksOnlyWithinItselfAndOneAtATime) {
    GLibSession glib;
    GStaticVB buffer;
    EXPECT_EQ(buffer.Lock(0, 0), nullptr);
    ASSERT_EQ(buffer.Init(100), GERR_OK);
    EXPECT_EQ(buffer.Lock(60, 41), nullptr);
    // The sum wraps to 1 in 32 bits, so a check of offset plus size alone would let it through.
    EXPECT_EQ(buffer.Lock(UINT32_MAX, 2), nullptr);
    EXPECT_EQ(buffer.Unlock(), GERR_FAIL);
    EXPECT_EQ(buffer.Lock(60, 40), buffer.Native()->Bytes().data() + 60);
    EXPECT_EQ(buffer.Lock(0, 4), nullptr);
    EXPECT_EQ(buffer.Unlock(), GERR_OK);
}

TEST(StaticBuffer, OptionsChooseUsagePoolAndBooking) {
    const struct {
        uint32_t device_id;
        GStaticOptions options;
        uint32_t usage, lock_flags;
        gfx::Pool pool;
        int64_t booked;
    } cases[] = {
        {0x0300, {}, 0x8, 0, gfx::Pool::Default, 64},
        {0x0300, {.software = true}, 0x18, 0, gfx::Pool::System, 0},
        {0x0300, {.dynamic = true}, 0x8, 0, gfx::Pool::Default, 64},
        {0x0110, {.dynamic = true}, 0x208, 0x1000, gfx::Pool::Default, 64},  // a card with the workaround
    };
    for (const auto& c : cases) {
        // Set before the session starts, so that GLib comes up on this card.
        gfx::SetNullAdapterProfile({.id = {.vendor_id = 0x10DE, .device_id = c.device_id}});
        GLibSession glib;
        const int64_t before = GLib::GetMemoryUsage(GMemoryQuery::IndexBuffers);
        GStaticIB buffer;
        ASSERT_EQ(buffer.Init(64, c.options), GERR_OK);
        buffer.Lock(0, 64);
        EXPECT_EQ(buffer.Native()->Usage(), c.usage);
        EXPECT_EQ(buffer.Native()->GetPool(), c.pool);
        EXPECT_EQ(LastLockFlags(glib), c.lock_flags);
        EXPECT_EQ(GLib::GetMemoryUsage(GMemoryQuery::IndexBuffers) - before, c.booked);
    }
    // The profile outlives the sessions, so the default goes back for the tests that follow.
    gfx::SetNullAdapterProfile({});
}

TEST(BufferReset, OnlyBuffersThatTheirOwnerStillWantsComeBack) {
    GLibSession glib;
    const int64_t before = GLib::GetMemoryUsage(GMemoryQuery::VertexBuffers);
    GStaticVB made_twice, released;
    GDynamicVB left_locked;
    made_twice.Init(100);
    made_twice.Init(300);
    released.Init(50);
    left_locked.Init(kStride, 10);
    left_locked.Lock(5);
    EXPECT_EQ(released.Release(), GERR_OK);
    EXPECT_EQ(released.Release(), GERR_FAIL);
    GStaticVB().Init(70);

    glib.LoseAndRecoverDevice();
    EXPECT_EQ(made_twice.Native()->Size(), 300u);
    EXPECT_FALSE(released.Exists());
    EXPECT_TRUE(left_locked.Lock(5));
    // 300 bytes of made_twice plus 10 * 40 of left_locked. The replaced 100, the released 50 and
    // the 70 of the temporary no longer count.
    EXPECT_EQ(GLib::GetMemoryUsage(GMemoryQuery::VertexBuffers) - before, 700);
}

TEST(BufferFailure, IsLoggedAndLeavesTheBufferUsableAndTheBooksRight) {
    GLibSession glib;
    const int64_t before = GLib::GetMemoryUsage(GMemoryQuery::VertexBuffers);
    GDynamicVB ring;
    GStaticVB fixed;
    // Used up by the next two Init calls, so the third fails on its own account: its product,
    // 0x100010000, would be cut to 0x10000 in 32 bits and look like a modest size.
    glib.Device().ProvokeCreationFailures(2);
    EXPECT_EQ(ring.Init(kStride, 10), GERR_FAIL);
    EXPECT_EQ(fixed.Init(64, {.dynamic = true}), GERR_FAIL);
    EXPECT_EQ(ring.Init(0x10000, 0x10001), GERR_FAIL);  // more bytes than 32 bits hold
    EXPECT_TRUE(
        glib.Logged("GDynamicVB::Init() failed!  (10,40)  [ffffffff]\n"
                    "GStaticVB::Init() failed!  (64,FALSE,TRUE)  [ffffffff]\n"));

    ASSERT_EQ(fixed.Init(64), GERR_OK);
    GStaticVB::PreResetCB();
    glib.Device().ProvokeCreationFailures(1);
    GStaticVB::PostResetCB();
    EXPECT_TRUE(glib.Logged("GStaticVB::PostResetCB() failed!  (64,FALSE,FALSE)  [ffffffff]\n"));
    EXPECT_EQ(fixed.Lock(0, 4), nullptr);
    // The buffer gave up its memory in PreResetCB and got none back, so Release must not subtract
    // the 64 bytes a second time.
    fixed.Release();
    EXPECT_EQ(GLib::GetMemoryUsage(GMemoryQuery::VertexBuffers), before);
}

}  // namespace
