// browser/text_colors.h
//
// What a window of a page looks like just now, and the colours that its text has then.
#pragma once

#include "core/types.h"

// Also the index of its appearances and of its text colours.
enum class WndState { kNormal, kDisabled, kMouseOver, kSelected };
inline constexpr int kWndStates = 4;

struct TextColors {
    struct Pair {
        Argb text = 0;
        Argb back = 0;  // read, and not drawn
    };
    Pair states[kWndStates];

    Argb Of(WndState state) const { return states[static_cast<int>(state)].text; }
};
