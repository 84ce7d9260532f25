// hud/map/radar.h
//
// The top-down maps: the round radar that turns with the player, the two map screens (hud_DrawMapView), and the maps
// of the menu pages. All show the ground, then what hud/map/map_symbols.h places on it. Nothing is drawn before
// HudContext has an object.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "glib/screen.h"
#include "hud/map/marker_tables.h"

// In the window HudPos.radar.
void hud_DrawRadar();

// A map with north up, as the command map's page asks for it.
struct HudMapView {
    gfx::Rect window;  // pixels
    bool grid = true, waypoint_names = true, labels = true;
    bool crosses_player = false;         // with a line down and one across
    std::optional<FixVec3> centre = {};  // else the player
    std::optional<float> scale = {};     // else that of the map screens; 1 shows 328 m across
};
void hud_DrawMapView(const HudMapView& view);

// The map on which a fallen player chooses where to come back. The window is in pixels.
void hud_DrawMenuMap(const gfx::Rect& window, FixVec3 centre, float metres_per_pixel);

// The grid: squares of 300 m, counted from hud_GoalMarkerObject.

// The letters of the column that lies so far east of the grid's origin.
std::string hud_GridColumnLabel(int32_t offset);
std::string hud_GridReference(FixVec3 position);  // "(C,-2)"
void hud_DrawMapGrid(const gfx::Rect& window, FixVec3 centre, uint8_t opacity);

// Round the radar's window, which is in pixels: where missiles and hits come from, and the compass.
void hud_DrawRadarRing(const gfx::Rect& window, int32_t heading);
void hud_DrawCompassRing(const gfx::Rect& window, int32_t heading);

// How deep the object stands in a zone of nobody's, in percent; 0 outside.
int32_t hud_ZoneDepth(const DCB& object);
inline constexpr int32_t kZoneMarkerType = 6006;
