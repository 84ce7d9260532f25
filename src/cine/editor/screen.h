// cine/editor/screen.h
//
// The edit mode's screen: a strip that names the event in hand, one or four views of the world, and the time line.
#pragma once

#include <cstdint>

#include "glib/points.h"

void cine_CreateScreenFonts();
void cine_FreeScreenFonts();

// The tick that the time line shows at that pixel.
int32_t cine_TickAt(int x);

// Of the large view, where the fade-out is picked.
bool cine_IsInLowerHalf(GPoint pixel);
