// mission/debug_page.h
//
// The developer's overlay of numbered debug pages: 0 the weapon, 1 the character class, 2 the drawing, 3 the terrain,
// 4 the hit tests, 5 to 12 and 23 lists of what the game holds, 13 to 22 the mission script. Key actions show it, turn
// and scroll its pages, and change the value under the cursor.
#pragma once

#include <cstdint>
#include <string_view>

#include "core/text/text.h"
#include "core/types.h"

inline constexpr int kDebugPages = 26;

struct DebugPageState {
    bool shown = false;
    int32_t page = 0;
    int32_t adjustment = 0;  // waits for a page that has a value under its cursor

    // Where each list is scrolled to.
    int32_t particle_start = 0, item_start = 0, item_type = 0, list_start = 0, event_start = 0, heap_start = 0;
    int32_t script_cursor = 0;
};

inline DebugPageState DebugPage;

void debug_PageNext();
void debug_PagePrev();
void debug_PageScroll(int32_t amount);
void debug_PageScrollBack(int32_t amount);

// Draws the current page, if the overlay is shown.
void debug_DrawPage();

// One line in the debug font. The place is on the virtual screen, counted from the page's corner.
void debug_DrawText(Argb colour, int x, int y, std::string_view text);

// White lines, one under the other.
class DebugText {
public:
    void Line(std::string_view form, std::initializer_list<TextArgument> values);

private:
    int y_ = 0;
};
