// render/lights/light_mapping.h
//
// Light that is looked up in textures: the matrices that lay a lamp's falloff over what it lights, and the cube of
// the surroundings that shiny materials reflect.
#pragma once

#include "core/types.h"
#include "glib/textures/env_cube.h"

// Sets the texture transforms kMatrixLightAcross and kMatrixLightUp (glib/materials/material.h) for the current view:
// they take a position in camera space to 0.5 at the light, and to 0 and 1 at `radius` (16.16) to either side of it. A
// light without a radius changes nothing.
void mdltex_SetTexMatrices(FixVec3 position, int32_t radius);

// Renders the next face of the reflection cube as seen from `eye`, so six calls renew it; without `draw_face`, fills
// all of it from five fixed lights. Nothing happens while there is no cube.
void render_UpdateEnvCube(GEnvCube::DrawFace draw_face, Vec3 eye = {});
