#include "platform/joystick_axes.h"

#include <gmock/gmock.h>
#include <linux/input.h>

#include <bit>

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
        {{ABS_X, ABS_Y, ABS_Z, ABS_RX, ABS_RY, ABS_RZ, ABS_THROTTLE}, {0, 1, 6, 5, 2, 3, 4, -1}},
    };
    for (const auto& c : cases) EXPECT_EQ(pl_OrderAxes(c.codes), c.expected) << &c - cases;
}

// SDL numbers its axes itself, as those of gamepads that it reads past the kernel's driver. Triggers rest at one end.
TEST(JoystickAxes, AGamepadThatTheKernelDoesNotKnowTurnsWithItsRightStickOrNotAtAll) {
    constexpr uint16_t kAll = 0b111111, kNoRightStick = 0b110011;
    const struct {
        uint16_t axes;
        std::array<int, kPadAxes> expected;
    } cases[] = {{kAll, {0, 1, -1, 2, 3, 4, 5, -1}}, {kNoRightStick, {0, 1, -1, -1, 2, 3, -1, -1}}};
    for (const auto& c : cases) {
        const int count = std::popcount(c.axes);
        const VirtualJoystick gamepad(count, c.axes);
        EXPECT_EQ(pl_AxesOfDevice(0, count), c.expected) << count;
    }
}

}  // namespace
