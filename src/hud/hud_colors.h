// hud/hud_colors.h
//
// The colours of the head-up display and of the message lines.
#pragma once

#include <cstdint>
#include <iterator>

#include "core/types.h"

inline constexpr Argb kHudWhite = 0xFFFFFFFF, kHudBlack = 0xFF010101, kHudGreen = 0xFF00FF00;
inline constexpr Argb kHudLightBlue = 0xFF80A0FF, kHudYellow = 0xFFF0F000, kHudRed = 0xFFFF5050;
inline constexpr Argb kHudMagenta = 0xFFFF40FF, kHudOrange = 0xFFFF8020, kHudGrey = 0xFFA0A0A0;
inline constexpr Argb kHudBlue = 0xFF4040FF, kHudCyan = 0xFF00EAE7;

// As settings and messages number them.
inline constexpr Argb kHudColors[] = {kHudWhite,   kHudBlack,  kHudGreen, kHudLightBlue, kHudYellow, kHudRed,
                                      kHudMagenta, kHudOrange, kHudGrey,  kHudBlue,      kHudCyan};

// The player chooses among the first of them.
inline constexpr int kHudColorChoices = 6;

inline constexpr Argb kHudPlainGreen = 0x0000FF00, kHudShadeGreen = 0x41018101, kHudDarkGreen = 0x1E093309;

inline Argb HudColor = kHudGreen;  // the chosen one

// A number that names no colour gives white.
inline void hud_SetColours(int32_t index) {
    HudColor = index >= 0 && index < std::ssize(kHudColors) ? kHudColors[index] : kHudWhite;
}
