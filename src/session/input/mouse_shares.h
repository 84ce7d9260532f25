// session/input/mouse_shares.h
//
// The mouse is polled once a frame, and the game may tick several times in it. Each tick gets an equal share of the
// movement, the last the rest; and every share is handed on twice, in its own tick and the next, which smooths it.
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>

struct MouseShares {
    static constexpr int32_t kGain = 4;

    struct Axis {
        int32_t share = 0, rest = 0, previous = 0;

        void Divide(int32_t movement, int32_t ticks) {
            share = kGain * movement / ticks;
            rest = kGain * movement - (ticks - 1) * share;
        }

        // Call once a tick.
        int32_t Deliver() { return share + std::exchange(previous, share); }
    };

    Axis x, y;

    void BeginPass(int32_t dx, int32_t dy, int32_t ticks) {
        x.Divide(dx, std::max(ticks, 1));
        y.Divide(dy, std::max(ticks, 1));
    }

    void BeginLastTick() {
        x.share = x.rest;
        y.share = y.rest;
    }
};
