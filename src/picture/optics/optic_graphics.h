// picture/optics/optic_graphics.h
//
// What the optics keep on the graphics device while a level is loaded, as the files of this folder share it.
// Whatever could not be made is null, and is not drawn.
#pragma once

#include <memory>

#include "glib/held.h"
#include "glib/textures/render_target.h"

class GImage;
namespace gfx {
class Shader;
}

struct OpticGraphicsState {
    bool has_shaders = false;
    GSize size = {512, 256};  // of the full target

    GTexRT* full = nullptr;  // the world as the goggles see it
    GTexRT* half = nullptr;  // the same blurred, which is laid over it as a soft glow
    GTexRT* edge = nullptr;  // its rim, unrolled and smeared

    // These draw what stands in the slot kSlotMain.
    GHeld<GMaterial> blended;  // by the vertices' alpha
    GHeld<GMaterial> added;
    GHeld<GMaterial> rim;
    GHeld<GMaterial> green;  // with shaders it replaces what is there; without, it adds the brightness times its colour
    GHeld<GMaterial> average;  // of four texels; only with shaders
    std::shared_ptr<gfx::Shader> green_shader, average_shader;

    GHeld<GMaterial> binocular_frame, binocular_cross, goggles_frame;
    GHeld<GImage> gain_scale;  // a frame for each step
};

inline OpticGraphicsState OpticGraphics;

// Selects one of the materials above with that picture. False when either is missing.
bool optics_SelectPicture(const GHeld<GMaterial>& material, GTexture* picture);
