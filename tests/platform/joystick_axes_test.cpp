#include "platform/joystick_axes.h"

#include <gmock/gmock.h>
#include <linux/input.h>

#include "tests/support/virtual_joystick.h"

namespace {

// With the throttle taken for the twist, the soldier spins for as long as the lever lies at one end.
TEST(JoystickAxes, ThrottleAndTwistAreFoundOnEveryKindOfStick) {
    const struct {
        std::vector<int> codes;
        std::array<int, kPadAxes> expected;
    } cases[] = {
        {{ABS_X, ABS_Y}, {0, 1, -1, -1, -1, -1, -1, -1}},
        {{ABS_X, ABS_Y, ABS_RZ, ABS_THROTTLE}, {0, 1, 3, 2, -1, -1, -1, -1}},
        {{ABS_X, ABS_Y, ABS_Z, ABS_RZ}, {0, 1, 2, 3, -1, -1, -1, -1}},
        {{ABS_X, ABS_Y, ABS_Z, ABS_RX, ABS_RY, ABS_RZ}, {0, 1, -1, 3, 2, 4, 5, -1}},  // a gamepad
    };
    for (const auto& c : cases) EXPECT_EQ(pl_OrderAxes(c.codes), c.expected) << &c - cases;
}

// SDL numbers its axes itself, as those of gamepads that it reads past the kernel's driver.
TEST(JoystickAxes, AGamepadThatTheKernelDoesNotKnowTurnsWithItsRightStick) {
    const VirtualJoystick gamepad(SDL_CONTROLLER_AXIS_MAX, SDL_JOYSTICK_TYPE_GAMECONTROLLER);
    EXPECT_EQ(pl_AxesOfDevice(0, SDL_CONTROLLER_AXIS_MAX), (std::array{0, 1, -1, 2, 3, 4, 5, -1}));
}

}  // namespace
