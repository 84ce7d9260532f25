// terrain/water/water_surface.h
//
// Colours the water's rows and draws them with the material that is selected. The flatter the look, the more the water
// mirrors; the steeper, the more of the ground shows through it, as far as its murk allows.
#pragma once

#include "terrain/water/water.h"

void water_DrawSurfacePS(WaterPass pass);

// Without a pixel shader the rows themselves wobble, with the world's ticks.
void water_DrawSurfaceFF(bool from_below, uint32_t tick);
