// glib/points.h
//
// Places on the screen, from its top left corner with y downwards.
#pragma once

#include <cstdint>

struct GPoint {
    int32_t x, y;
    bool operator==(const GPoint&) const = default;
};

struct GPointF {
    float x, y;
    bool operator==(const GPointF&) const = default;
};

constexpr GPointF ToFloat(GPoint point) { return {static_cast<float>(point.x), static_cast<float>(point.y)}; }
