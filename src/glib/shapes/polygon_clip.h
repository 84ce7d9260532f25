// glib/shapes/polygon_clip.h
//
// Cuts screen triangles against a rectangle on the processor, so that a map or a turned picture stays in its window.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "glib/glib.h"

inline constexpr int kMaxClippedCorners = 7;

// What is left of a triangle, as indices of a fan. No corners when nothing is.
struct GClippedPolygon {
    std::array<uint16_t, kMaxClippedCorners> indices = {};
    int count = 0;

    std::span<const uint16_t> Fan() const { return std::span(indices).first(count); }
};

namespace GLib {

// In pixels; its borders count as inside. Until it is first set nothing is cut.
void SetClipRect(const GRectF& area);

// The first `vertex_count` of `vertices` are in use, and new corners are added behind them. A new corner that is
// already there from `search_start` on is shared, so a grid gets each border vertex once.
// A triangle for whose corners there is no room is dropped.
GClippedPolygon ClipPolygon2D(std::span<GVertex2D> vertices, int& vertex_count, const std::array<uint16_t, 3>& triangle,
                              int search_start);

}  // namespace GLib
