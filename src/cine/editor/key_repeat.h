// cine/editor/key_repeat.h
//
// Keys that act when they go down, and again and again while they are held.
#pragma once

#include <array>
#include <cstdint>

#include "session/input/keyboard.h"

class CineKeyRepeat {
public:
    bool GoesDown(int key) const { return key_IsDown(key) && held_[key] == 0; }

    bool Repeats(int key) const {
        constexpr int32_t kFirstRepeat = 15, kRepeatEvery = 3;  // ticks
        const int32_t held = held_[key];
        return key_IsDown(key) && (held == 0 || (held >= kFirstRepeat && held % kRepeatEvery == 0));
    }

    void EndTick() {
        for (int key = 0; key < 256; ++key) held_[key] = key_IsDown(key) ? held_[key] + 1 : 0;
    }

    // What is down now has acted, and repeats when it is held on.
    void Hold() {
        for (int key = 0; key < 256; ++key) held_[key] = key_IsDown(key) ? 1 : 0;
    }

private:
    std::array<int32_t, 256> held_ = {};  // ticks
};
