// platform/joystick_axes.h
//
// Which of a joystick's axes is which. The kernel names them by what they are for, but hands them on in the order of
// its codes, in which one stick's throttle is another's twist.
#pragma once

#include <array>
#include <span>

#include "platform/joystick.h"

// By PlPadState::axes, which of those codes it is; -1 where the stick has none for it. The triggers of a gamepad, which
// rest at one end, come last.
std::array<int, kPadAxes> pl_OrderAxes(std::span<const int> codes);

// Of the joystick with that index in SDL's list; as they come when nobody knows what they are for.
std::array<int, kPadAxes> pl_AxesOfDevice(int index, int axis_count);
