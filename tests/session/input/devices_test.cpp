// Keyboard, mouse and joystick, before any of it means something.
#include <gmock/gmock.h>

#include "platform/time.h"
#include "session/input/joystick.h"
#include "session/input/keyboard.h"
#include "session/input/mouse.h"
#include "session/input/mouse_shares.h"
#include "tests/support/virtual_joystick.h"

namespace {

using testing::ElementsAre;

void Down(int key, uint32_t detail = 0) { key_OnKeyDown({PlMessageId::kKeyDown, static_cast<uintptr_t>(key), detail}); }

TEST(Keyboard, AnEventKnowsItsModifiersAndItsCharacter) {
    key_InitQueue();
    Down(kKeyCtrl);
    Down(kKeyShift);
    key_ClearEvents();
    Down('A', kKeyDetailWasDown);
    key_ClearDownState();
    Down(kKeyEnter, kKeyDetailExtended);
    key_OnChar({PlMessageId::kChar, '\r'});

    EXPECT_EQ(key_GetEvent(), (KeyEvent{.key = 'A', .ctrl = true, .shift = true, .repeat = true}));
    EXPECT_EQ(key_GetEvent(), (KeyEvent{.key = kKeyEnter, .character = '\r', .extended = true}));
    EXPECT_EQ(key_GetEvent(), std::nullopt);
    EXPECT_TRUE(key_IsDown(kKeyPadEnter));
}

TEST(Keyboard, AFloodOfKeysIsLostAndTheNextOneCounts) {
    key_InitQueue();
    for (int count = 0; count < 128; ++count) Down('A');
    Down('B');
    EXPECT_EQ(key_GetEvent()->key, 'B');
    EXPECT_EQ(key_GetEvent(), std::nullopt);
}

// It is the key that keeps the soldier running: held down, it must not flicker.
TEST(Keyboard, ScrollLockFlipsOnceForEachPress) {
    key_ForceLockKeys();
    Down(kKeyScrollLock);
    Down(kKeyScrollLock, kKeyDetailWasDown);
    EXPECT_TRUE(key_IsScrollLockOn());
    Down(kKeyScrollLock);
    EXPECT_FALSE(key_IsScrollLockOn());
}

std::vector<MouseEvent> g_heard;
void Hear(MouseEvent event) { g_heard.push_back(event); }

TEST(Mouse, TheWheelCountsWholeNotchesAndKeepsTheRest) {
    using enum MouseEvent;
    Mouse_InitState();
    Mouse_SetCallback(Hear);
    const auto turn = [](int16_t amount) {
        g_heard.clear();
        Mouse_HandleMessage({PlMessageId::kMouseWheel, static_cast<uint32_t>(amount) << 16}, false);
        return g_heard;
    };
    EXPECT_THAT(turn(240), ElementsAre(kWheelForward, kWheelForward));
    EXPECT_THAT(turn(60), ElementsAre());
    EXPECT_THAT(turn(60), ElementsAre(kWheelForward));
    EXPECT_THAT(turn(-130), ElementsAre(kWheelBack));
    Mouse_FreeCallbacks();
}

// The options page's "accept" button does this from within its own click.
TEST(Mouse, ACallbackMayReplaceTheListAndFreedSlotsAreUsedAgain) {
    int first = 0, second = 0;
    Mouse_FreeCallbacks();
    SetCallbackEx([](MouseEvent) { Mouse_SetCallback(nullptr); }, first);
    SetCallbackEx(Hear, second);
    g_heard.clear();
    for (int clicks = 0; clicks < 2; ++clicks) Mouse_HandleMessage({PlMessageId::kLeftDown}, true);
    EXPECT_THAT(g_heard, ElementsAre(MouseEvent::kLeftDown));

    SetCallbackEx(Hear, first);
    SetCallbackEx(Hear, second);
    SetCallbackEx(nullptr, first);
    SetCallbackEx(Hear, first);
    EXPECT_EQ(std::pair(first, second), std::pair(0, 1));
    Mouse_FreeCallbacks();
}

// Whatever the frame rate, the same movement of the hand turns the view equally far.
TEST(Mouse, AFramesMovementIsSharedOutOverItsTicks) {
    MouseShares shares;
    std::vector<int32_t> handed_on;
    shares.BeginPass(10, 0, 3);
    for (int tick = 0; tick < 5; ++tick) {
        if (tick == 2) shares.BeginLastTick();
        if (tick > 2) shares.BeginPass(0, 0, 1);
        handed_on.push_back(shares.x.Deliver());
    }
    EXPECT_THAT(handed_on, ElementsAre(13, 26, 27, 14, 0));
}

TEST(Joystick, AxesHaveADeadZoneAndThoseThatItLacksRest) {
    VirtualJoystick stick(2);
    joy_Init();
    for (const auto& [position, expected] : {std::pair{0, 0}, {2048, 0}, {-2048, 0}, {32767, 1023}, {-32768, -1023}}) {
        stick.SetAxis(1, position);
        joy_Read();
        EXPECT_THAT(JoyState.axes, ElementsAre(0, expected, 0, 0, 0, 0, 0, 0)) << position;
    }
    joy_Shutdown();
}

uint32_t g_now = 10'000;

TEST(Joystick, TheHatIsFourButtonsAndAllRestsWhenItIsPulledOutAndTheNextOneWorks) {
    constexpr PlClock kClock = {[] { return g_now; }, [](uint32_t) {}};
    pl_SetClock(&kClock);
    VirtualJoystick stick(2);
    joy_Init();
    stick.SetHat(SDL_HAT_RIGHTUP);
    stick.SetButton(3, true);
    stick.SetAxis(0, 20000);
    joy_Read();
    EXPECT_TRUE(joy_IsDown(3) && joy_IsDown(kFirstHatButton) && joy_IsDown(kFirstHatButton + 3));
    EXPECT_EQ(JoyState.down.count(), 3u);

    stick.PullOut();
    joy_Read();
    EXPECT_TRUE(JoyState.down.none());
    EXPECT_EQ(JoyState.axes[kJoyAxisX], 0);

    const auto expect_use_of = [](VirtualJoystick& next) {
        g_now += 2000;
        joy_Read();
        next.SetButton(1, true);
        joy_Read();
        EXPECT_TRUE(joy_IsDown(1));
    };
    VirtualJoystick next(2);
    expect_use_of(next);

    // As many are there as when it last looked.
    next.PullOut();
    VirtualJoystick back(2);
    expect_use_of(back);
    VirtualJoystick second(2);
    joy_Read();
    back.PullOut();
    expect_use_of(second);
    joy_Shutdown();
    pl_SetClock(nullptr);
}

}  // namespace
