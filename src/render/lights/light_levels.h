// render/lights/light_levels.h
//
// How bright it is at places in the world.
#pragma once

#include <cstdint>

struct DCB;

// The gain, 0 to 255, that suits what is before the camera of that viewer; 0x40 leaves the light as it is.
int32_t render_ViewBrightness(const DCB& viewer);
