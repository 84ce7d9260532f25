// browser/window_frame.h
//
// The border that a page gives its windows: corners and sides cut out of one picture, the stencil, with a second
// picture, the brush, showing through them.
#pragma once

#include <memory>

#include "browser/appearance.h"
#include "glib/device/caps.h"

struct WndFrame {
    int border = 0;  // of the image cache: the stencil over the brush
    int fill = 0;    // what covers the window's area
    GSize stencil, brush;
    int cell = 0;                     // the side of a piece of the stencil
    float inset_x = 12, inset_y = 8;  // how far the border stands out, in page units
};

// The FRAME element. Null when it has no stencil that can be cut.
std::unique_ptr<WndFrame> frame_Read(const MarkupNode& element, PageOrigin origin);

void frame_Draw(const WndFrame& frame, const WndRect& on_screen, GPointF scale);
