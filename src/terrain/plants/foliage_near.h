// terrain/plants/foliage_near.h
//
// The plants near the camera. Those of one leaf of the quad-tree are a cell: it is built when the leaf comes near, and
// kept until its room is needed. polytrn_DrawNearFoliage (terrain/draw.h) draws the cells.
#pragma once

#include "terrain/patches/patch_selection.h"
#include "terrain/plants/foliage_types.h"

// For a type that grows: as many cells, up to 128, as 16-bit indices can reach. None for a model of over 1,820
// vertices.
void foliage_InitCellBuffers(int type);
void foliage_ReleaseCellBuffers(int type);
void foliage_InvalidateCells(int type);

// The leaves come farthest first. Builds the missing cells of the nearest that there is room for, 64 in a call.
void foliage_BuildCellsFor(int type, std::span<const SelectedPatch> leaves);

const FoliageBuffers& foliage_CellBuffers(int type);
int foliage_CellsBuilt();
