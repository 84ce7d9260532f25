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

// Takes the place of the two above, so that a game can be played faster than in real time. Null brings them back.
struct PlClock {
    uint32_t (*ticks)();
    void (*sleep)(uint32_t ms);
};
void pl_SetClock(const PlClock* clock);

// A fine clock for timing short stretches of work; it counts kPerfFrequency in a second.
inline constexpr uint64_t kPerfFrequency = 1'000'000'000;
uint64_t pl_PerfCounter();

// The processor's own cycle counter; where it has none for programs, what its highest speed would count.
uint64_t pl_TimeStampCounter();

PlDateTime pl_LocalTime();

// Takes no lock, so a fault handler may call it.
PlDateTime pl_UtcTime();
