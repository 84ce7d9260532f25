// hud/hud_texture.h
//
// A picture as the head-up display draws it: a texture with the material that shows it.
#pragma once

#include <cstdint>
#include <string_view>

class GMaterial;
class GTex2D;

struct HudTexture {
    GTex2D* texture;
    GMaterial* material;    // null = not loaded
    int32_t width, height;  // texels
};

// False when the picture cannot be loaded; the record is then left as it was.
bool hud_LoadTexture(HudTexture& picture, std::string_view file, bool with_alpha);
