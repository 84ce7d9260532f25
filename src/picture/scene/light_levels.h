// picture/scene/light_levels.h
//
// How bright it is at places in the world: for the objects that stand there, and for the eye that looks there.
#pragma once

#include <cstdint>

#include "core/types.h"

struct DCB;

// Selects the world lights for drawing the object, with those of its room, and answers the share of the sun that it
// gets: the draw state's brightness.
float render_SetObjectLights(const DCB& object);

// 0.25 in the shade of a building, up to 1 in the open.
float render_ObjectSunlight(const DCB& object);

// The gain, 0 to 255, that suits the light at a point near the viewer; 0x40 leaves the light as it is.
int32_t render_LightLevelAt(FixVec3 point, const DCB& viewer);

// The same for what is before the camera.
int32_t render_ViewBrightness(const DCB& viewer);
