// code/classes/day_phase.h
//
// The four phases of the day as an object has them. Objects run up to half an hour ahead of the clock, each by its
// slot, so that the birds do not all fall silent at once.
#pragma once

#include <cstdint>

struct DCB;

inline constexpr int kDayPhases = 4;
inline constexpr int32_t kPhaseFullyIn = 0xFFFF;

struct DayPhase {
    int phase;      // 0 dawn, 1 day, 2 dusk, 3 night
    int direction;  // -1 in its last five minutes, else 1
    int32_t fade;   // within five minutes of a border: the time to it x 65,536 / `window`; else kPhaseFullyIn
};

// Dawn for an object without an item.
DayPhase worldobj_TimeOfDayPhase(const DCB& object, int32_t window = 0);
