// platform/time.h
//
// The machine's clocks and its calendar. Everything here may be called from any thread.
#pragma once

#include <cstdint>

struct PlDateTime {
    int year;   // 2026
    int month;  // 1 to 12
    int day;    // 1 to 31
    int hour;
    int minute;
    int second;
};

// Milliseconds on a clock that is never set. It wraps after 49 days: only differences mean something.
uint32_t pl_Ticks();

void pl_Sleep(uint32_t ms);

// A fine clock for timing short stretches of work; it counts kPerfFrequency in a second.
inline constexpr uint64_t kPerfFrequency = 1'000'000'000;
uint64_t pl_PerfCounter();

// The processor's own cycle counter.
uint64_t pl_TimeStampCounter();

PlDateTime pl_LocalTime();

// Takes no lock, so a fault handler may call it.
PlDateTime pl_UtcTime();
