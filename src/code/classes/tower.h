// code/classes/tower.h
//
// The class "towr": a tower of sections, the parts of its model from the bottom up; its item's "husk_sub_parts" counts
// them. A section that rounds have worn through breaks off with all above it, as an object of its own that tumbles,
// falls and raises dust along its length.
#pragma once

#include "code/classtables.h"

void towr_Think(DCB& tower, ThinkEvent event, const ObjectHit& hit);

// The piece flies the way that `hit` looks. Without room for it the sections just vanish.
void towr_BreakSection(DCB& tower, int section, const Placement& hit);

// The move routine of such a piece.
void towr_Topple(DCB& piece);
