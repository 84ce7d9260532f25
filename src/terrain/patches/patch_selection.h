// terrain/patches/patch_selection.h
//
// Which patches of ground a view shows, and how fine. The quad-tree of each sector round the eye is walked: what lies
// outside the view is dropped, the rest is split until it is small enough for its distance. An update also gets the
// geometry, the tiles and the plants of its choice ready, and its lists hold until the next one.
#pragma once

#include <span>

#include "terrain/patches/lod_storage.h"
#include "terrain/patches/quad_tree.h"
#include "terrain/view.h"

// A square of the map at its place in the world.
struct PatchPlace {
    uint32_t key;  // of its corner, perhaps with kFlatPatch
    int depth;
    int row_offset, column_offset;  // of its sector, in units

    bool IsFlat() const { return (key & kFlatPatch) != 0; }
    int Size() const { return kMapSize >> depth; }
    // Its corner in the world: -y and x, in units.
    int Row() const { return polytrn_PatchCorner(key).row % kSectorSize + row_offset; }
    int Column() const { return polytrn_PatchCorner(key).column % kSectorSize + column_offset; }

    bool operator==(const PatchPlace&) const = default;
};

struct SelectedPatch {
    PatchPlace place;
    int morph_step;   // 0 to 15: how near it is to giving way to a larger patch
    float distance;   // from the eye to its box
    float low, high;  // of its ground
};

inline constexpr float kNearFoliageReach = 42;

// Of the ground in a view, in units. With none in view the lowest is huge and the highest its opposite.
struct HeightRange {
    float lowest, highest;
};
HeightRange polytrn_UpdateBounds(const TerrainView& view);

// Call outside the scene: it paints into render targets.
void polytrn_UpdateTiles(const TerrainView& view);

// Paints the view's tiles and builds one of its patches, but chooses nothing to be drawn.
void polytrn_UpdateTilesCine(const TerrainView& view);

// The last update's choice, the farthest first: patches, and the leaves within kNearFoliageReach.
std::span<const SelectedPatch> polytrn_DrawList();
std::span<const SelectedPatch> polytrn_NearList();
