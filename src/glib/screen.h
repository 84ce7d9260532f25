// glib/screen.h
//
// The screen as all 2D drawing sees it. Layouts are written for a virtual screen of 1024 x 768 units, whatever the
// display mode, and are scaled to pixels when they are drawn.
#pragma once

#include <cstdint>

#include "glib/glib.h"
#include "glib/points.h"

inline constexpr int32_t kVirtualWidth = 1024;
inline constexpr int32_t kVirtualHeight = 768;

// The depth that text, shapes and panels are drawn at.
inline constexpr float kOverlayDepth = 0.5f;

struct ScreenRecord {
    int32_t width = 0;  // of the display mode, in pixels
    int32_t height = 0;
    gfx::Rect clip = {};  // for lines; its right and bottom lie inside

    constexpr void ResetClip() { clip = {0, 0, width - 1, height - 1}; }

    static constexpr ScreenRecord OfSize(int32_t width, int32_t height) {
        return {width, height, {0, 0, width - 1, height - 1}};
    }
};

// The display. The video system keeps it up to date.
inline ScreenRecord HudScreen;

// Where the overlay screens put their text; the video system starts it afresh with every display mode.
struct HudLayout {
    int32_t hud_top = 0;  // virtual units
    int32_t hud_bottom = kVirtualHeight;
    int32_t text_top = 0;
    int32_t text_bottom = kVirtualHeight;  // no screen asks for this, nor for the two in pixels
    int32_t entry_line_y = 608;            // where the player types
    int32_t hud_bottom_pixels = 0;         // both the display's height
    int32_t text_bottom_pixels = 0;
};

inline HudLayout HudLayoutValues;

// Virtual units to pixels, to the nearest.
constexpr int32_t hud_ScaleX(int32_t x, const ScreenRecord& screen = HudScreen) {
    return (x * screen.width + kVirtualWidth / 2) / kVirtualWidth;
}
constexpr int32_t hud_ScaleY(int32_t y, const ScreenRecord& screen = HudScreen) {
    return (y * screen.height + kVirtualHeight / 2) / kVirtualHeight;
}
constexpr GPoint hud_ScaleXY(GPoint point, const ScreenRecord& screen = HudScreen) {
    return {hud_ScaleX(point.x, screen), hud_ScaleY(point.y, screen)};
}
constexpr gfx::Rect hud_ScaleRect(const gfx::Rect& rect, const ScreenRecord& screen = HudScreen) {
    return {hud_ScaleX(rect.left, screen), hud_ScaleY(rect.top, screen), hud_ScaleX(rect.right, screen),
            hud_ScaleY(rect.bottom, screen)};
}

// The same without rounding.
constexpr GPointF hud_ScaleXYF(GPointF point, const ScreenRecord& screen = HudScreen) {
    return {point.x * screen.width * (1.0f / kVirtualWidth), point.y * screen.height * (1.0f / kVirtualHeight)};
}
constexpr GRectF hud_ScaleRectF(const GRectF& rect, const ScreenRecord& screen = HudScreen) {
    const GPointF from = hud_ScaleXYF({rect.left, rect.top}, screen);
    const GPointF to = hud_ScaleXYF({rect.right, rect.bottom}, screen);
    return {from.x, from.y, to.x, to.y};
}

// Pixels to virtual units. A screen without a size leaves the point as it is.
constexpr GPoint hud_UnscaleXY(GPoint point, const ScreenRecord& screen = HudScreen) {
    if (screen.width <= 0 || screen.height <= 0) return point;
    return {(point.x * kVirtualWidth + screen.width / 2) / screen.width,
            (point.y * kVirtualHeight + screen.height / 2) / screen.height};
}
constexpr GPointF hud_UnscaleXYF(GPointF point, const ScreenRecord& screen = HudScreen) {
    if (screen.width <= 0 || screen.height <= 0) return point;
    return {point.x * kVirtualWidth / screen.width, point.y * kVirtualHeight / screen.height};
}
