// terrain/ground/tile_painter.h
//
// Paints one tile: the colour map of its area, the roads and scorches on it, and the sunlight with the shadows of what
// stands there. For the pixel shaders the light goes into the alpha; without them it is multiplied into the colours.
#pragma once

#include "terrain/ground/tile_cache.h"
#include "terrain/patches/patch_selection.h"

class GTexRT;

inline constexpr float kTileClearDepth = 0.99995f;

GroundRect polytrn_TileArea(const PatchPlace& place);

// For a series of targets (GLib::SaveRenderTarget), once the ground's graphics are ready. It may change the render
// context's view. False when the target cannot be drawn into.
bool polytrn_PaintTile(const PatchPlace& place, GTexRT& target, GTexRT& shadow_target);
