// render/lights/light_passes.h
//
// World lights on the ground. The terrain draws a patch once more for each light that reaches it, after one of these
// has selected a material that lays the light's falloff over it. The first light of a patch replaces what is there,
// the others add to it. Both answer false, and select nothing, for a light that does not shine or without materials.
#pragma once

#include "render/lights/lights.h"

// Needs lighting switched on: the colour comes from the device's material.
bool light_SetTerrainFixedPass(LightHandle handle, bool first_pass);

// Needs pixel shaders, and the ground's normals in the global slot kSlotBump.
bool light_SetTerrainShaderPass(LightHandle handle, bool first_pass);

// Beyond so many of its radii a light adds nothing in either pass.
inline constexpr float kLightPassReach = 1.25f;
