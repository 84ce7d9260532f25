// mission/debug_page.h
//
// The developer's overlay of numbered debug pages.
#pragma once

#include <string_view>

#include "core/types.h"

// One line in the debug font. The place is on the virtual screen, counted from the page's corner.
void debug_DrawText(Argb colour, int x, int y, std::string_view text);
