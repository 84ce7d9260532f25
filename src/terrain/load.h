// terrain/load.h
//
// A mission's terrain from start to end: polytrn_LoadDef (terrain/ground/terrain_def.h), polytrn_Load, and at the end
// polytrn_FreeMaps. This is the ground without graphics; a level's textures and buffers are made after it.
#pragma once

#include <cstdint>

#include "core/types.h"
#include "terrain/ground/terrain_def.h"

// Loads what the last definition names, in place of the terrain before. A missing or damaged data file leaves flat
// or plain ground; lack of memory goes into the start-up error list.
// When the top bit of `water_override` is set, its other bits become the water level, the highest of them its sign.
void polytrn_Load(int32_t water_override);

// The part of it that reads the maps.
void polytrn_Setup(const TerrainDef& def);

// `detail` runs from 0 to 1; the others are the player's settings of those names.
void polytrn_SetDetail(float detail, int shadow_quality, int texture_detail);

// The tint of decals and of polytrn_GetLitColor.
void polytrn_SetLightColor(Argb rgb);

// For a mission that starts again on the same ground: no scorches, no painted tiles, no shadows.
void polytrn_ResetRects();

void polytrn_FreeMaps();
