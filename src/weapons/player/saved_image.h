// weapons/player/saved_image.h
//
// LocalPlayer as a saved game holds it: a block of fixed layout, with handles for objects and numbers for slots.
#pragma once

#include <array>

#include "core/byte_reader.h"

using LocalPlayerImage = std::array<uint8_t, 12632>;

LocalPlayerImage player_WriteImage();

// Takes the place of the record, but for his inventory and his chosen slot, which stay. Any bytes may be given; false,
// and nothing is changed, when they name no soldier.
bool player_ReadImage(const LocalPlayerImage& image);
