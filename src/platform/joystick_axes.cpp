// platform/joystick_axes.cpp
#include "platform/joystick_axes.h"

#include <SDL.h>
#include <fcntl.h>
#include <linux/input.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <algorithm>
#include <numeric>
#include <vector>

namespace {

enum Place { kX, kY, kThrottle, kTwist, kFirstOther };

// What the kernel's driver calls them, in rising order and without the hats.
std::vector<int> KernelCodes(const char* path) {
    std::vector<int> codes;
    const int device = path ? open(path, O_RDONLY | O_NONBLOCK | O_CLOEXEC) : -1;
    if (device < 0) return codes;
    std::array<uint8_t, ABS_CNT / 8> bits = {};
    if (ioctl(device, EVIOCGBIT(EV_ABS, sizeof bits), bits.data()) >= 0) {
        for (int code = 0; code < ABS_CNT; ++code) {
            const bool is_hat = code >= ABS_HAT0X && code <= ABS_HAT3Y;
            if (!is_hat && (bits[code / 8] >> code % 8 & 1)) codes.push_back(code);
        }
    }
    close(device);
    return codes;
}

// SDL tells which axis is which of all that it knows as gamepads. The kernel's names would not do: many call their
// right stick what others call throttle and twist, and some SDL reads past the kernel. Empty for others.
std::vector<int> GamepadCodes(int index, int axis_count) {
    // The sticks', then the triggers', as SDL_GameControllerAxis has them. Nothing steers by the triggers' codes: they
    // rest at one end, and without a right stick he would spin.
    constexpr int kCodes[SDL_CONTROLLER_AXIS_MAX] = {ABS_X, ABS_Y, ABS_RX, ABS_RY, ABS_BRAKE, ABS_GAS};
    std::vector<int> codes;
    if (SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER) != 0) return codes;
    if (SDL_GameController* gamepad = SDL_GameControllerOpen(index)) {
        codes.assign(axis_count, ABS_MISC);
        for (int axis = 0; axis < SDL_CONTROLLER_AXIS_MAX; ++axis) {
            const auto bind = SDL_GameControllerGetBindForAxis(gamepad, static_cast<SDL_GameControllerAxis>(axis));
            if (bind.bindType == SDL_CONTROLLER_BINDTYPE_AXIS && bind.value.axis < axis_count)
                codes[bind.value.axis] = kCodes[axis];
        }
        SDL_GameControllerClose(gamepad);
    }
    SDL_QuitSubSystem(SDL_INIT_GAMECONTROLLER);
    return codes;
}

}  // namespace

std::array<int, kPadAxes> pl_OrderAxes(std::span<const int> codes) {
    std::array<int, kPadAxes> order;
    order.fill(-1);
    const auto has = [&](int code) { return std::ranges::count(codes, code) != 0; };
    const auto place = [&](Place at, std::initializer_list<int> wanted) {
        const auto first = std::ranges::find_if(wanted, has);
        if (first != wanted.end()) order[at] = static_cast<int>(std::ranges::find(codes, *first) - codes.begin());
    };
    const bool is_gamepad = has(ABS_RX) && has(ABS_RY) && !has(ABS_THROTTLE);
    place(kX, {ABS_X});
    place(kY, {ABS_Y});
    if (!is_gamepad) place(kThrottle, {ABS_THROTTLE, ABS_Z});
    place(kTwist, is_gamepad ? std::initializer_list<int>{ABS_RX} : std::initializer_list<int>{ABS_RZ, ABS_RUDDER});

    auto free = order.begin() + kFirstOther;
    for (int axis = 0; axis < std::ssize(codes) && free != order.end(); ++axis) {
        if (std::ranges::count(order, axis) == 0) *free++ = axis;
    }
    return order;
}

std::array<int, kPadAxes> pl_AxesOfDevice(int index, int axis_count) {
    std::vector<int> codes = GamepadCodes(index, axis_count);
    if (codes.empty()) codes = KernelCodes(SDL_JoystickPathForIndex(index));
    if (std::ssize(codes) == axis_count) return pl_OrderAxes(codes);
    std::array<int, kPadAxes> as_they_come;
    as_they_come.fill(-1);
    std::iota(as_they_come.begin(), as_they_come.begin() + std::min(axis_count, kPadAxes), 0);
    return as_they_come;
}
