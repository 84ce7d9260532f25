// hud/hud_texture.h
//
// A picture as the head-up display draws it: a texture with the material that shows it.
#pragma once

#include <cstdint>

class GMaterial;
class GTex2D;

struct HudTexture {
    GTex2D* texture;
    GMaterial* material;    // null = not loaded
    int32_t width, height;  // texels
};
