// terrain/ground/tile_shadows.h
//
// The shadows that buildings, trees and the like throw on the ground. They are painted into its tiles, so whoever moves
// or wrecks such an object has those painted again (polytrn_InvalidateBox).
#pragma once

#include <vector>

#include "terrain/patches/patch_selection.h"

struct DCB;

inline constexpr size_t kMaxShadowCasters = 1024;  // for one tile; the rest throw none on it

// The objects whose shadows may fall on the tile. `to_light` is in the device's axes.
std::vector<const DCB*> polytrn_FindShadowCasters(const PatchPlace& place, Vec3 to_light);

// Draws their silhouettes into the current target, which shows the tile's area.
void polytrn_DrawShadowCasters(std::span<const DCB* const> casters, const PatchPlace& place, Vec3 to_light);
