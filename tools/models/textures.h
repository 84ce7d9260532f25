// tools/models/textures.h
//
// The pictures of the paints in tools/models/paints.h.
#pragma once

#include <string_view>

#include "tools/picture.h"

namespace models {

struct Texture {
    std::string_view name;
    Picture picture;
};

std::vector<Texture> PaintTextures();

}  // namespace models
