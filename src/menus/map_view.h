// menus/map_view.h
//
// A map on a page over a running game, as its player has moved it: the left mouse button drags it, the wheel and the
// right button zoom. A page has one for each of its maps, and draws it with hud_DrawMapView or hud_DrawMenuMap.
#pragma once

#include "browser/window.h"
#include "core/types.h"

inline constexpr float kNearestMap = 0.1f, kFarthestMap = 10;

struct MapView {
    float zoom = 4;    // kNearestMap to kFarthestMap
    FixVec3 pan = {};  // from the player to the map's middle

    enum class Drag { kNone, kPan, kZoom } drag = Drag::kNone;
    GPoint drag_from = {};  // page units
};

// Nearer for a positive direction, farther for a negative one.
void mapview_Zoom(MapView& view, int direction);

// In one page unit of that window, across and up: on a wide screen the units are wider than high, and the map is not.
GPointF mapview_MetresPerUnit(const MapView& view, const _Window& window);

// For every message of the map's window. Other messages than the mouse's do nothing.
void mapview_OnMouse(MapView& view, const _Window& window, WndCode code, const WndMsg& message);
