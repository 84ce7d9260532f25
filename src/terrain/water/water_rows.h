// terrain/water/water_rows.h
//
// The water's surface has no mesh of its own. Each frame, lines parallel to its horizon are laid across the viewport,
// from the horizon towards the eye, and each is looked up on the plane. All of it is for the render context's view.
#pragma once

#include <optional>
#include <span>

#include "core/types.h"

struct ScreenPoint {
    float x, y;  // pixels
};

// A line across the viewport, from edge to edge.
struct ScreenLine {
    ScreenPoint left, right;
};

struct WaterPoint {
    ScreenPoint screen;
    float world_x, world_z;  // in the device's axes
    float depth;             // along the view
};

struct WaterRow {
    WaterPoint left, middle, right;
    float steepness;  // of the look onto the water: 0 along it, 1 straight down
};

// Where the water begins: nothing when none is in view, an edge or a corner of the viewport when it fills it.
std::optional<ScreenLine> water_FindHorizon(float level);

// From above they lie closer together in the distance. Good until the next call.
std::span<const WaterRow> water_LayRows(float level, bool from_below);
