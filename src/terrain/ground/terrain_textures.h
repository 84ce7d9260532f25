// terrain/ground/terrain_textures.h
//
// The textures, materials and shaders that the ground is drawn with, made from the map's pictures when a level's
// render resources are loaded, and the colours of the light that falls on it.
#pragma once

#include "core/types.h"

// Does nothing without a height map. A colour or blend map that is missing or unusable goes into the start-up error
// list, and the ground is then not drawn.
void polytrn_BuildBlendMaps();
void polytrn_FreeTextures();

// Every frame, by polytrn_FrameBegin.
void polytrn_SetLightColors(Argb sun, Argb ambient);
