// program/loop.h
//
// The running of the main loop, whose states core/state.h describes.
#pragma once

#include <cstdint>

#include "core/state.h"

// Where the loop gets its time from, and how it learns whether a draw has shown anything.
struct LoopClock {
    uint32_t (*now_ms)();
    void (*sleep)(uint32_t ms);
    uint64_t (*pictures)();  // shown so far
};

// Runs states until one ends without a successor.
void state_Run(const GameState& first);
void state_Run(const GameState& first, const LoopClock& clock);
