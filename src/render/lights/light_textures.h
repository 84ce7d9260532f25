// render/lights/light_textures.h
//
// The computed textures and the materials with which world lights are laid over the ground and drawn as coronas.
// light_InitTextures (render/lights/lights.h) makes them with a level's resources. What could not be made is null.
#pragma once

#include "glib/held.h"

// For the first light of a patch, and for those that are added to it.
struct LightPassMaterials {
    GHeld<GMaterial> first, following;
};

struct LightGraphicsState {
    GHeld<GTex2D> falloff;           // a bell about the centre
    GHeld<GTex2D> spot_disc;         // a dome, in all four channels
    GHeld<GTex2D> spot_ramp;         // u times v, and white at both ends of u
    GHeld<GTex2D> depth_write_ramp;  // alpha rises with u
    GHeld<GTex2D> depth_test_ramp;   // the same, while the colour falls
    GHeld<GTex2D> corona_glow;

    LightPassMaterials fixed_pass, shader_pass;
    GHeld<GMaterial> spot;  // adds the falloff less the spot ramp
    GHeld<GMaterial> corona;
    GHeld<GMaterial> cone_mask, map_view;  // for projectors' maps; both take the texture in kSlotMain
};

inline LightGraphicsState LightGraphics;

void light_BuildTextures();
void light_FreeTextures();

// Puts the spot ramp and the falloff into their global texture slots.
void light_FillTextureSlots();
