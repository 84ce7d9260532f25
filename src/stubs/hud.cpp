// stubs/hud.cpp
//
// Stands in for hud/ until it is built.
#include "hud/hud_images.h"
#include "hud/hud_texture.h"

void hud_LoadTextures() {}
void hud_FreeImages() {}
void hud_LoadTipTextures() {}
bool hud_LoadTexture(HudTexture&, std::string_view, bool) { return false; }
