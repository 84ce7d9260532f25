// effects/trails.h
//
// Smoke and tracer trails.
#pragma once

// Draws the trails that distort the picture behind them, which they find in the slot kSlotDistortion.
void trail_DrawAll();
