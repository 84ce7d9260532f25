// hud/hud_mode.h
//
// How much of the head-up display is shown.
#pragma once

#include <cstdint>

inline int32_t HudLevel = 3;  // 0: nothing

// Which of the two map screens covers the view.
enum class MapMode : int32_t { kClosed = 0, kFirst = 2, kSecond = 3 };
inline MapMode HudMapMode = MapMode::kClosed;
