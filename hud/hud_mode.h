// hud/hud_mode.h
//
// How much of the head-up display is shown.
#pragma once

#include <cstdint>

inline int32_t HudLevel = 3;  // 0: nothing
inline int32_t HudDisplayMode = 0;
