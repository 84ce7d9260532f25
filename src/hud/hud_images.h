// hud/hud_images.h
//
// The pictures of the head-up display, loaded with a level's resources.
#pragma once

#include <string_view>

#include "glib/images/image.h"

// Among the texture flags: a PCX becomes white, with its blue as alpha.
inline constexpr uint32_t kImageIsMask = 0x200000;

// A TGA or a PCX as a stack of square frames, for the caller to destroy. Null when it cannot be read.
GImage* hud_LoadImage(std::string_view file, GImageFlags flags);

// "TSDicon.tga": the symbols of the maps, a frame each.
inline GHeld<GImage> HudMapIcons;

void hud_LoadTextures();
void hud_FreeImages();

// The help tips' pictures, and the panel box of their window.
void hud_LoadTipTextures();
