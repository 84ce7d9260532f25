// terrain/patches/patch_walk.h
//
// The walk through the quad-trees of the 11 x 11 sectors round the eye. It only chooses: what becomes of the choice
// is up to terrain/patches/patch_selection.h.
#pragma once

#include <vector>

#include "terrain/patches/patch_selection.h"

// In a view, beyond these numbers, patches and leaves are left out.
inline constexpr size_t kMaxSelectedPatches = 224;
inline constexpr size_t kMaxNearLeaves = 128;

struct PatchChoice {
    std::vector<SelectedPatch> patches;
    std::vector<SelectedPatch> near_leaves;  // of those patches, if the view wants plants
};

// Replaces the choice. The view must give its far distance.
void polytrn_SelectPatches(const TerrainView& view, PatchChoice& choice);

// Of the finest patches in the view.
HeightRange polytrn_MeasurePatches(const TerrainView& view);
