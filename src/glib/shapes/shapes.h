// glib/shapes/shapes.h
//
// Flat shapes for the HUD, the overlays and the loading screen. Places are pixels, or units of the virtual screen
// (glib/screen.h) for the operations that say "Scaled". Lines include both their ends.
#pragma once

#include <optional>

#include "core/types.h"
#include "glib/points.h"
#include "glib/screen.h"

struct GLine {
    GPoint from, to;
    bool operator==(const GLine&) const = default;
};

// Opaque, counted from the viewport's corner; right and bottom lie outside. They leave the clear colour changed.
void hud_FillRect(const gfx::Rect& area, Argb color);
void hud_FillRectScaled(const gfx::Rect& area, Argb color, const ScreenRecord& screen = HudScreen);

// The part of a line within a rectangle whose right and bottom lie inside.
std::optional<GLine> hud_ClipLine(GLine line, const gfx::Rect& clip);

// Cut by the screen's clip rectangle. What is left as a single point is not drawn.
void hud_DrawClippedLine(const GLine& line, Argb color, const ScreenRecord& screen = HudScreen);
void hud_DrawClippedLineAlpha(const GLine& line, Argb color, uint8_t alpha, const ScreenRecord& screen = HudScreen);

// Here the clip rectangle is read as virtual units too.
void hud_DrawClippedLineScaledAlpha(const GLine& line, Argb color, uint8_t alpha,
                                    const ScreenRecord& screen = HudScreen);

// Opaque, cut by the virtual screen.
void hud_DrawLineScaled(const GLine& line, Argb color, const ScreenRecord& screen = HudScreen);

// For markers that point off the screen: where a virtual line ends on it, in pixels. Nothing when it misses the screen.
struct ScreenLineEnd {
    GPoint pixel;
    bool moved;  // to the screen's edge
};
std::optional<ScreenLineEnd> hud_ClipLineEnd(const GLine& line, const ScreenRecord& screen = HudScreen);

// Rectangles of lines: all four of their edges are drawn.
void hud_DrawClippedFrame(const gfx::Rect& frame, Argb color, const ScreenRecord& screen = HudScreen);
void hud_DrawFrameScaled(const gfx::Rect& frame, Argb color, const ScreenRecord& screen = HudScreen);

struct FrameColors {
    Argb fill, edge;
};
void hud_DrawFilledFrame(const gfx::Rect& frame, FrameColors colors, const ScreenRecord& screen = HudScreen);

struct HudCircle {
    GPoint centre;
    int16_t radius;
    Argb outline_color = 0;  // 0: none
    Argb fill_color = 0;     // 0: none
};

void hud_DrawCircle(const HudCircle& circle, const ScreenRecord& screen = HudScreen);

// A smooth band around a circle, blended by its colours' alpha.
struct HudRing {
    GPointF centre;
    float z = kOverlayDepth;
    float radius = 0;
    float width = 0;
    Argb inner_color = 0;  // of the disc within; 0: none
    Argb color = 0;
    float scale_x = 1;  // makes it an ellipse
};

void hud_DrawRing(const HudRing& ring, uint32_t material_flags);
void hud_DrawRingScaled(HudRing ring, uint32_t material_flags, const ScreenRecord& screen = HudScreen);

// A bar in a frame that adds three pixels on every side of `size`.
struct HudGauge {
    GPoint at;
    GSize size;
    int full_length = 0;  // pixels for 100 percent, marked by a line; 0: the whole bar
    Argb color = 0;       // 0: green, yellow, red, then blinking as the value rises
};

void hud_DrawGauge(const HudGauge& gauge, int percent);

// The last three digits of a value in white lines, for where no font is loaded. They look right twice as high as wide.
void hud_DrawSevenSegment(GPoint at, GSize digit_size, int value);
