// The window without a display, fed with the events that a desktop would send.
#include "platform/window.h"

#include <SDL.h>
#include <gmock/gmock.h>

#include "core/sys.h"
#include "platform/keys.h"
#include "platform/message.h"
#include "platform/mouse.h"
#include "platform/sdl_window.h"
#include "program/main_window.h"

void PrintTo(const PlMessage& message, std::ostream* out) {
    *out << std::hex << "{" << static_cast<uint32_t>(message.id) << " " << message.word << " " << message.detail << "}";
}

namespace {

using enum PlMessageId;
using Messages = std::vector<PlMessage>;

class Window : public testing::Test {
protected:
    void SetUp() override {
        SDL_setenv("SDL_VIDEODRIVER", "dummy", 1);
        ASSERT_TRUE(sys_CreateMainWindow());
        Focus(true);
        sys_PumpMessages();
    }

    void TearDown() override {
        pl_ReleaseWindow();
        Waiting();
        SDL_setenv("SDL_VIDEODRIVER", "", 1);
        SysBlock.exit_hook = nullptr;
        sys_QuitFlag = false;
    }

    static Messages Waiting() {
        Messages messages;
        while (const auto message = pl_PeekMessage()) messages.push_back(*message);
        return messages;
    }

    static void Push(SDL_Event event) { SDL_PushEvent(&event); }

    static void Key(SDL_Scancode place, Uint16 held = 0, Uint32 type = SDL_KEYDOWN, Uint8 repeat = 0) {
        Push({.key = {.type = type, .repeat = repeat, .keysym = {place, SDL_GetKeyFromScancode(place), held}}});
    }

    static void Type(const char* utf8) {
        SDL_Event event = {.text = {.type = SDL_TEXTINPUT}};
        SDL_strlcpy(event.text.text, utf8, sizeof event.text.text);
        Push(event);
    }

    static void Focus(bool gained) {
        const Uint8 change = gained ? SDL_WINDOWEVENT_FOCUS_GAINED : SDL_WINDOWEVENT_FOCUS_LOST;
        Push({.window = {.type = SDL_WINDOWEVENT, .windowID = SDL_GetWindowID(pl_SdlWindow()), .event = change}});
    }

    static void Move(PlPoint to, PlPoint by = {}) {
        Push({.motion = {.type = SDL_MOUSEMOTION, .x = to.x, .y = to.y, .xrel = by.x, .yrel = by.y}});
    }

    static void Click(Uint32 type, Uint8 button, Uint8 clicks) {
        Push({.button = {.type = type, .button = button, .clicks = clicks, .x = 2, .y = 3}});
    }
};

TEST_F(Window, OpensAtItsFirstSizeAndTakesThePicturesLater) {
    const auto size = [] {
        PlSize size;
        SDL_GetWindowSize(pl_SdlWindow(), &size.width, &size.height);
        return size;
    };
    EXPECT_STREQ(SDL_GetWindowTitle(pl_SdlWindow()), "Ironmere: Galesworn V1.6.9.2");
    EXPECT_EQ(size(), (PlSize{639, 479}));
    pl_SetWindowMode({800, 600}, PlWindowStyle::kFramed);
    EXPECT_EQ(size(), (PlSize{800, 600}));
    EXPECT_FALSE(pl_HasDisplay());
}

// The browser that the game opens at its end must still find the player's editor.
TEST_F(Window, HidesTheInputMethodOnlyWhileItStarts) {
    pl_ReleaseWindow();
    setenv("XMODIFIERS", "@im=mine", 1);
    unsetenv("IBUS_ADDRESS");
    ASSERT_TRUE(sys_CreateMainWindow());
    EXPECT_STREQ(std::getenv("XMODIFIERS"), "@im=mine");
    EXPECT_EQ(std::getenv("IBUS_ADDRESS"), nullptr);
}

// Stored key bindings and edit fields rely on these numbers and this order.
TEST_F(Window, KeysArriveWithTheirNumbersAndEachCharacterAfterItsKey) {
    constexpr intptr_t kOnce = kKeyDetailOnce, kAgain = kOnce | kKeyDetailWasDown,
                       kExtended = kOnce | kKeyDetailExtended, kWithAlt = kOnce | kKeyDetailAltHeld;
    const struct {
        void (*press)();
        Messages expected;
    } cases[] = {
        {[] {
             Key(SDL_SCANCODE_W), Type("w"), Key(SDL_SCANCODE_W, 0, SDL_KEYDOWN, 1), Type("w"),
                 Key(SDL_SCANCODE_W, 0, SDL_KEYUP);
         },
         {{kKeyDown, 'W', kOnce},
          {kChar, 'w', kOnce},
          {kKeyDown, 'W', kAgain},
          {kChar, 'w', kAgain},
          {kKeyUp, 'W', kAgain}}},
        {[] { Key(SDL_SCANCODE_0), Type("é€日"); },
         {{kKeyDown, '0', kOnce}, {kChar, 0xE9, kOnce}, {kChar, 0x80, kOnce}}},
        {[] { Key(SDL_SCANCODE_RETURN), Key(SDL_SCANCODE_KP_ENTER); },
         {{kKeyDown, 13, kOnce}, {kChar, 13, kOnce}, {kKeyDown, 13, kExtended}, {kChar, 13, kExtended}}},
        {[] {
             Key(SDL_SCANCODE_KP_8), Key(SDL_SCANCODE_UP), Key(SDL_SCANCODE_F12), Key(SDL_SCANCODE_GRAVE),
                 Key(SDL_SCANCODE_MUTE);
         },
         {{kKeyDown, 104, kOnce},
          {kChar, '8', kOnce},
          {kKeyDown, 38, kExtended},
          {kKeyDown, 123, kOnce},
          {kKeyDown, 192, kOnce}}},
        {[] { Key(SDL_SCANCODE_KP_8, KMOD_NUM), Type("8"); }, {{kKeyDown, 104, kOnce}, {kChar, '8', kOnce}}},
        {[] { Key(SDL_SCANCODE_V, KMOD_LCTRL); }, {{kKeyDown, 'V', kOnce}, {kChar, 22, kOnce}}},
        // A Brazilian keyboard's own key.
        {[] { Key(SDL_SCANCODE_INTERNATIONAL1), Type("/"); }, {{kKeyDown, 193, kOnce}, {kChar, '/', kOnce}}},
        {[] { Key(SDL_SCANCODE_A, KMOD_LALT), Type("a"), Key(SDL_SCANCODE_F10); },
         {{kSysKeyDown, 'A', kWithAlt}, {kSysKeyDown, 121, kOnce}}},
        {[] { Key(SDL_SCANCODE_Q, KMOD_RALT), Type("@"); }, {{kSysKeyDown, 'Q', kWithAlt}, {kChar, '@', kWithAlt}}},
        // The key marked Z on a German keyboard, and the one in W's place on a Russian one.
        {[] {
             Push({.key = {.type = SDL_KEYDOWN, .keysym = {SDL_SCANCODE_Y, SDLK_z}}});
         },
         {{kKeyDown, 'Z', kOnce}}},
        {[] {
             Push({.key = {.type = SDL_KEYDOWN, .keysym = {SDL_SCANCODE_W, 0x446}}}), Type("ц");
         },
         {{kKeyDown, 'W', kOnce}, {kChar, 'w', kOnce}}},
        {[] { Key(SDL_SCANCODE_S, KMOD_RALT | KMOD_LSHIFT), Type("Ś"); },
         {{kSysKeyDown, 'S', kWithAlt}, {kChar, 'S', kWithAlt}}},
        {[] { Key(SDL_SCANCODE_SEMICOLON), Type("ş"); }, {{kKeyDown, 186, kOnce}, {kChar, 's', kOnce}}},
        // The layout becomes French while it is held.
        {[] {
             Key(SDL_SCANCODE_W), Push({.key = {.type = SDL_KEYUP, .keysym = {SDL_SCANCODE_W, SDLK_z}}});
             Push({.key = {.type = SDL_KEYDOWN, .keysym = {SDL_SCANCODE_W, SDLK_z}}});
         },
         {{kKeyDown, 'W', kOnce}, {kKeyUp, 'W', kAgain}, {kKeyDown, 'Z', kOnce}}},
    };
    for (const auto& c : cases) {
        c.press();
        EXPECT_EQ(Waiting(), c.expected);
    }
}

TEST_F(Window, MouseButtonsAndWheelCanBeTakenAheadOfTheKeys) {
    constexpr intptr_t kAt = 3 << 16 | 2;
    Key(SDL_SCANCODE_F1);
    Click(SDL_MOUSEBUTTONDOWN, SDL_BUTTON_RIGHT, 1);
    Click(SDL_MOUSEBUTTONDOWN, SDL_BUTTON_LEFT, 2);
    Click(SDL_MOUSEBUTTONUP, SDL_BUTTON_RIGHT, 1);
    Push({.wheel = {.type = SDL_MOUSEWHEEL, .y = -2}});
    Click(SDL_MOUSEBUTTONUP, SDL_BUTTON_LEFT, 2);

    EXPECT_EQ(pl_PeekMessage(kMouseMove, kMiddleDoubleClick), (PlMessage{kRightDown, 2, kAt}));
    EXPECT_EQ(Waiting(), (Messages{{kKeyDown, kKeyF1, 1},
                                   {kLeftDoubleClick, 3, kAt},
                                   {kRightUp, 1, kAt},
                                   {kMouseWheel, 0xFF10'0001, kAt},
                                   {kLeftUp, 0, kAt}}));
}

// In full screen a click must land on the button that the player sees under the pointer.
TEST_F(Window, MousePositionsAreScaledBackIntoThePicture) {
    pl_SetWindowMode({640, 480}, PlWindowStyle::kFullScreen);
    SDL_SetWindowSize(pl_SdlWindow(), 1920, 1080);
    const std::pair<PlPoint, PlPoint> cases[] = {
        {{240, 0}, {0, 0}},
        {{1679, 1079}, {639, 479}},
        {{960, 540}, {320, 240}},
        {{239, 9}, {-1, 4}},
    };
    for (const auto& [in_window, in_picture] : cases) {
        Move(in_window);
        EXPECT_EQ(pl_MousePosition(Waiting().back()), in_picture);
    }
    EXPECT_EQ(pl_FitPicture({1280, 720}, {1280, 1024}), (PlArea{{0, 152}, {1280, 720}}));
}

TEST_F(Window, AGrabbedMouseMovesByItsOwnCountsAndRestsWithoutTheFocus) {
    pl_GrabMouse(true);
    Waiting();
    pl_MoveMouse({320, 240});
    Move({}, {-900, 5});
    Move({}, {-100, 5});
    const Messages moves = Waiting();
    ASSERT_EQ(moves.size(), 1u);
    EXPECT_EQ(pl_MousePosition(moves[0]), (PlPoint{-680, 250}));

    Focus(false);
    Waiting();
    Move({}, {50, 50});
    EXPECT_EQ(pl_PeekMessage(kMouseMove, kMouseMove), std::nullopt);
    Focus(true);
    Waiting();
    Move({}, {1, 0});
    EXPECT_EQ(pl_MousePosition(Waiting().back()), (PlPoint{-679, 250}));
}

TEST_F(Window, TheGameKnowsWhenThePlayerIsAwayButIgnoresAnAbsenceThatIsOver) {
    Focus(false);
    sys_PumpMessages();
    EXPECT_FALSE(SysBlock.has_focus || SysBlock.active);
    Focus(true);
    sys_PumpMessages();
    EXPECT_TRUE(SysBlock.has_focus && SysBlock.active);

    Focus(false);
    Focus(true);
    EXPECT_THAT(Waiting(), testing::Not(testing::Contains(PlMessage{kActivateApp, 0})));
}

TEST_F(Window, AltF4ClosesItOnceAndLeavesItToTheDevice) {
    static int exits;
    exits = 0;
    SysBlock.exit_hook = [] { ++exits; };
    Key(SDL_SCANCODE_F4);
    Key(SDL_SCANCODE_SPACE, KMOD_LALT);
    EXPECT_FALSE(sys_PumpMessages() || sys_QuitFlag);

    Key(SDL_SCANCODE_F4, KMOD_LALT);
    Push({.type = SDL_QUIT});
    EXPECT_TRUE(sys_PumpMessages());
    EXPECT_FALSE(sys_PumpMessages());
    pl_DestroyWindow();
    EXPECT_EQ(exits, 1);
    EXPECT_TRUE(sys_QuitFlag && !pl_HasWindow());
    EXPECT_NE(pl_SdlWindow(), nullptr);
}

TEST_F(Window, RunsARoutineThatWasPostedToIt) {
    static intptr_t received;
    void (*routine)(intptr_t) = [](intptr_t argument) { received = argument; };
    pl_PostMessage({kUser, 0, 1});
    pl_PostMessage({kUser, reinterpret_cast<uintptr_t>(routine), 42});
    sys_PumpMessages();
    EXPECT_EQ(received, 42);
}

}  // namespace
