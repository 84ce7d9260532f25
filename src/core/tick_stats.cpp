// core/tick_stats.cpp
#include "core/tick_stats.h"

#include <algorithm>
#include <utility>

void stats_RollFrame(TickStats& stats) {
    stats.last = std::exchange(stats.current, {});
    for (size_t i = 0; i < stats.last.size(); ++i)
        stats.running_peaks[i] = std::max(stats.running_peaks[i], stats.last[i]);
    if (++stats.ticks < kTicksPerStatsPeriod) return;
    stats.peaks = std::exchange(stats.running_peaks, {});
    stats.ticks = 0;
}
