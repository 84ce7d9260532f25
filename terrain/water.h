// terrain/water.h
//
// The water's surface.
#pragma once

struct WaterPass {
    bool dark_pass = false;  // for the bloom
    bool from_below = false;
};

void water_Draw(WaterPass pass);
