// core/tick_stats.h
//
// Counters of work done in a tick (collision and hit tests), with their peaks over the last quarter of a second.
#pragma once

#include <array>
#include <cstdint>

struct TickStats {
    using Counters = std::array<int32_t, 6>;

    Counters current;        // raised by whoever does the work
    Counters last;           // of the tick before
    Counters running_peaks;  // of the ticks since `peaks` was taken
    Counters peaks;          // of the last full period
    int32_t ticks;
};

inline constexpr int kTicksPerStatsPeriod = 15;

// Call first in every tick.
void stats_RollFrame(TickStats& stats);
