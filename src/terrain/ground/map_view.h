// terrain/ground/map_view.h
//
// The ground from above, for the radar and the maps. Draw it, then ask where things of the world lie on it.
#pragma once

#include "core/types.h"
#include "glib/glib.h"

inline constexpr int32_t kMapNorthUp = kQuarterTurn;

struct MapViewRequest {
    FixVec3 centre;
    GRectF area;                    // screen pixels
    float scale;                    // world units in a pixel
    int32_t heading = kMapNorthUp;  // the direction that points up the screen
    Argb color = 0xFF404040;        // its opacity and tint; 0x40 leaves an opaque colour map as it is
    bool show_water = true;
    bool test_depth = false;
};

// Draws nothing for a scale that is not above 0.
void polytrn_DrawMapView(const MapViewRequest& request);

struct MapTurn {
    float cos = 1, sin = 0;
};

// The map that was drawn last; all zero before the first.
struct MapViewState {
    FixVec3 centre = {};
    float scale = 0;
    MapTurn turn = {0, 0};
    int32_t screen_x = 0, screen_y = 0;  // of its centre
};
const MapViewState& polytrn_MapView();

// The pixel of a point on that map, turned as the caller says or as the map is. The z is only scaled, so a radius
// given there comes back in pixels. All zero before the first map.
Vec3 polytrn_WorldToMap(FixVec3 position, MapTurn turn);
Vec3 polytrn_WorldToMapRotated(FixVec3 position);
