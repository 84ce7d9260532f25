// hud/hud_images.h
//
// The pictures of the head-up display, loaded with a level's resources.
#pragma once

#include "glib/held.h"

class GImage;

// "TSDicon.tga": the symbols of the maps, a frame each.
inline GHeld<GImage> HudMapIcons;

void hud_LoadTextures();
void hud_FreeImages();

// The help tips' pictures, and the panel box of their window.
void hud_LoadTipTextures();
