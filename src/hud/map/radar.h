// hud/map/radar.h
//
// What the rest of the head-up display needs of the maps.
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "hud/markers.h"

// The round map that turns with HudContext's object, in the window HudPos.radar.
void hud_DrawRadar();

// The letters of the grid's column that lies so far east of its origin.
std::string hud_GridColumnLabel(int32_t offset);

// Every record of the three tables, the free ones too.
std::span<const HudMarker> hud_Markers();

// Null when no marker outside the target table stands for the object.
const HudMarker* hud_FindMarker(const DCB& object);

void hud_AgeMarkers(int32_t elapsed_ticks);

// Not 0 while the object stands in a zone that is to be held.
int32_t hud_ZoneDepth(const DCB& object);
