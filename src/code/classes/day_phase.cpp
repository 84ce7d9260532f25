// code/classes/day_phase.cpp
#include "code/classes/day_phase.h"

#include "code/dcb_pool.h"
#include "core/math/geometry.h"
#include "terrain/sky/env_def.h"

namespace {

// Hours, 16.16. The night runs on past midnight.
constexpr int32_t kPhaseStarts[kDayPhases] = {4 * kFixOne, 10 * kFixOne, 17 * kFixOne, 21 * kFixOne};
constexpr int kNight = 3;
constexpr int32_t kFadeTime = 0x1554;
// 2048 / 65,536 of an hour is just under two minutes; the largest lead, 15 steps, is about 28.
constexpr int32_t kLeadPerSlot = 2048;

}  // namespace

DayPhase worldobj_TimeOfDayPhase(const DCB& object, int32_t window) {
    if (!object.def) return {0, 1, kPhaseFullyIn};
    const int32_t time = (dcb_GetHandle(&object) & 15) * kLeadPerSlot + (EnvDef.clock >> 8);
    if (time <= kPhaseStarts[0]) return {kNight, 1, kPhaseFullyIn};  // it is the dawn that fades in

    int phase = kNight;
    while (time < kPhaseStarts[phase]) --phase;
    // The night has no later border in the table, so the test for it also keeps the index within
    // the array.
    const bool fades_out = phase != kNight && time + kFadeTime > kPhaseStarts[phase + 1];
    const int32_t from_border = fades_out ? kPhaseStarts[phase + 1] - time : time - kPhaseStarts[phase];
    // The window is a divisor, so 0 means no fading. With a window of 0x1554, half that time from
    // a border gives 32,768.
    const bool fades = from_border != 0 && from_border < kFadeTime && window != 0;
    return {phase, fades_out ? -1 : 1, fades ? math_DivFix(from_border, window) : kPhaseFullyIn};
}
