// platform/joystick_axes.cpp
#include "platform/joystick_axes.h"

#include <fcntl.h>
#include <linux/input.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <algorithm>
#include <numeric>
#include <vector>

namespace {

enum Place { kX, kY, kThrottle, kTwist, kFirstOther };

// In rising order, without the hats.
std::vector<int> CodesOf(const char* path) {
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

}  // namespace

std::array<int, kPadAxes> pl_OrderAxes(std::span<const int> codes) {
    std::array<int, kPadAxes> order;
    order.fill(-1);
    const auto has = [&](int code) { return std::ranges::count(codes, code) != 0; };
    const auto place = [&](Place at, std::initializer_list<int> wanted) {
        const auto first = std::ranges::find_if(wanted, has);
        if (first != wanted.end()) order[at] = static_cast<int>(std::ranges::find(codes, *first) - codes.begin());
    };
    const bool is_gamepad = has(ABS_RX) && has(ABS_RY);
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

std::array<int, kPadAxes> pl_AxesOfDevice(const char* path, int axis_count) {
    const std::vector<int> codes = CodesOf(path);
    if (std::ssize(codes) == axis_count) return pl_OrderAxes(codes);
    std::array<int, kPadAxes> as_they_come;
    as_they_come.fill(-1);
    std::iota(as_they_come.begin(), as_they_come.begin() + std::min(axis_count, kPadAxes), 0);
    return as_they_come;
}
