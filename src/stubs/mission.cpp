// stubs/mission.cpp
//
// Stands in for mission/ until it is built.
#include "mission/debug_page.h"

void debug_DrawText(Argb, int, int, std::string_view) {}
