// terrain/plants/foliage_cover.h
//
// The plants round distant objects (foliage_DrawType, terrain/plants/foliage.h). One batch holds 21 copies of a type's
// model; a vertex shader stretches each over a piece of ground that it reads from its constants, so a cell is one draw.
#pragma once

#include "terrain/plants/foliage_types.h"

// For a type that grows.
void foliage_InitBatchBuffers(int type);
void foliage_ReleaseBatchBuffers(int type);

// Writes the batch, and forgets the cells.
void foliage_FillBatch(int type);

const FoliageBuffers& foliage_BatchBuffers(int type);
