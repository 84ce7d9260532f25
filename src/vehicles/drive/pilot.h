// vehicles/drive/pilot.h
//
// Who flies an aircraft, and the commands that he gives it in its AI record: `want_speed` forwards, `ai_heading_copy`
// to the left, the heading and the altitude in `goal`, and `lift_height`, which is 0 for one that is to stay down.
#pragma once

#include "code/dcb.h"

// A stricken helicopter turns by this in a tick.
inline constexpr int32_t kTailSpin = -0x2C0AF6;

// In the air, and not about to land.
bool pilot_IsAloft(const VehicleDcb& aircraft);

// `lifts` is whether its rotor is up to speed.
void pilot_TakeControls(VehicleDcb& aircraft, bool lifts);
