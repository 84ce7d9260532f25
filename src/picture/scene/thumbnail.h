// picture/scene/thumbnail.h
//
// The small picture of the world that goes with a saved game.
#pragma once

#include <string_view>

// Its render target of 128 x 128.
void thumb_Init();
void thumb_Free();

// Draws the player's view and writes it under that name, with the extension "pcx". False, and no file, when it fails.
bool thumb_WritePcx(std::string_view file);
