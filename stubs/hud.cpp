// stubs/hud.cpp
//
// Stands in for hud/ until it is built.
#include "hud/hud_images.h"

void hud_LoadTextures() {}
void hud_FreeImages() {}
void hud_LoadTipTextures() {}
