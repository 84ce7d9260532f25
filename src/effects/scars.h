// effects/scars.h
//
// The marks that rounds leave on objects: decals, and the broken panes of buildings.
#pragma once

#include <cstdint>

#include "core/types.h"

struct DCB;
struct RoundQuery;

void scar_InitHeap();  // at a mission's start; clears all
void scar_ClearAll();

// Breaks the pane at that position, or else leaves a hole or a scorch. Nothing for scar type 0 or without a hit.
void scar_OnHit(DCB& object, const RoundQuery* hit, FixVec3 position, int32_t scar_type);

// When the object is freed, destroyed or replaced.
void scar_RemoveObject(DCB& object);

// Drawing, in this order

void scar_BeginFrame();
void scar_CollectVisible();
void scar_DrawObject(DCB& object, int level);  // its broken panes, right after that level of its model
void scar_DrawPass();                          // all that was collected
