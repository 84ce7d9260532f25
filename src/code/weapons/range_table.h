// code/weapons/range_table.h
//
// Zeroing a sight: for each of its settings, the elevation at which the weapon's round comes down at that distance.
// The elevations are found by flying rounds over level ground, as the game would fly them.
#pragma once

#include <cstdint>

struct WeaponDef;

// Builds the table of every weapon that can be zeroed, and clears the others. Call when the optic views are set up.
void wpn_InitScopeViews();

// Fills the entries for the distances 0, `step`, ... `count` x `step`, as far as the table goes, and `max_range`.
void wpn_BuildRangeTable(WeaponDef& weapon, int count, int32_t step);
