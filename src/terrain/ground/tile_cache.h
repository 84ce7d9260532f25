// terrain/ground/tile_cache.h
//
// The textures that the ground's patches are drawn with. Each is a small render target, painted when its patch comes
// into view (terrain/ground/tile_painter.h) and kept until it is the one unused the longest, or until what it shows
// changes.
#pragma once

#include <optional>

#include "core/types.h"

class GTexture;
struct GroundTile;  // render/drawing/drawlist.h
struct PatchPlace;

// A part of the ground from above, in the world's 16.16; its borders belong to it.
struct GroundRect {
    int32_t x0, y0, x1, y1;  // the lower, then the higher

    bool Touches(const GroundRect& other) const {
        return x0 <= other.x1 && other.x0 <= x1 && y0 <= other.y1 && other.y0 <= y1;
    }
};

inline constexpr int kTileSlots = 72;

// The render targets, with a level's others.
void polytrn_CreateTileTextures();
void polytrn_FreeTileTargets();

// These tiles are painted again when they are next in view.
void polytrn_InvalidateAllTiles();
void polytrn_InvalidateRect(const GroundRect& rect);
void polytrn_InvalidateBox(FixVec3 low, FixVec3 high);

// The finest tile that is painted for a point, given in whole units along the map's rows (-y) and columns (x).
// It counts as used. Where there is none: no texture, and the identity.
GroundTile polytrn_GetTileTexMatrix(int row, int column);

// For the choice and the drawing of patches.

// Another update begins. Tiles that were used in it or in the one before are never given to another patch.
void polytrn_NextTileFrame();

// True when it had to be painted, and could be.
bool polytrn_RenderTile(const PatchPlace& place);

// Forgets the oldest tile that was painted under an earlier sun.
void polytrn_EvictStaleTile();

// Null while it is not painted. It counts as used.
GTexture* polytrn_PatchTile(const PatchPlace& place);
