// effects/ripples.h
//
// Rings that spread on the water for half a second. Their graphics are in effects/effect_graphics.h.
#pragma once

#include <cstdint>

// The strength is its greatest opacity. Nothing happens while 128 are spreading.
void ripple_Add(int32_t x, int32_t y, float strength);

void ripple_Animate();  // once a tick
