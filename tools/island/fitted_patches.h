// tools/island/fitted_patches.h
//
// Patches whose vertices lie where the ground needs them. An even grid cuts through crests and banks, and these then
// jump when the game changes to a finer patch; a fitted one keeps to the ground within about half a pixel from where
// it is first drawn.
#pragma once

#include "tools/island/storage_writer.h"

// The five levels for a map's samples, row by row. The ground must be even between its even rows and columns.
std::vector<StoredLevel> FittedLevels(std::span<const uint16_t> samples);
