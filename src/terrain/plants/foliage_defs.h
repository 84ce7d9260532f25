// terrain/plants/foliage_defs.h
//
// Which plants the loaded map has, and on which values of its foliage map they grow.
#pragma once

#include "terrain/ground/terrain_def.h"

void foliage_CopyDefs(const std::array<FoliageDef, kFoliageTypes>& defs);
const FoliageDef& foliage_Def(int type);

// Bit n is set when type n grows on that value. Nothing grows on 0.
uint8_t foliage_MatchMask(uint8_t map_value);
