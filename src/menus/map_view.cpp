// menus/map_view.cpp
#include "menus/map_view.h"

#include <algorithm>
#include <cmath>

#include "platform/message.h"

namespace {

constexpr float kStep = 0.85f;
constexpr float kDragStep = 1.005f;
constexpr float kShownAtZoomOne = kFixOne / 200.0f;  // metres across the window

void SetZoom(MapView& view, float zoom) { view.zoom = std::clamp(zoom, kNearestMap, kFarthestMap); }

void Drag(MapView& view, const _Window& window, const MouseMsg& mouse) {
    const GPoint moved = {mouse.at.x - view.drag_from.x, mouse.at.y - view.drag_from.y};
    const bool left = mouse.buttons & kMouseWordLeft, right = mouse.buttons & kMouseWordRight;
    if (view.drag == MapView::Drag::kPan && left) {
        const GPointF metres = mapview_MetresPerUnit(view, window);
        view.pan.x -= static_cast<int32_t>(metres.x * kFixOne * static_cast<float>(moved.x));
        view.pan.y += static_cast<int32_t>(metres.y * kFixOne * static_cast<float>(moved.y));
    } else if (view.drag == MapView::Drag::kZoom && right) {
        SetZoom(view, view.zoom * std::pow(kDragStep, static_cast<float>(-moved.x)));
    } else {
        view.drag = MapView::Drag::kNone;
    }
    view.drag_from = mouse.at;
}

void Begin(MapView& view, MapView::Drag drag, GPoint at) {
    view.drag = drag;
    view.drag_from = at;
}

}  // namespace

void mapview_Zoom(MapView& view, int direction) {
    if (direction != 0) SetZoom(view, direction > 0 ? view.zoom * kStep : view.zoom / kStep);
}

GPointF mapview_MetresPerUnit(const MapView& view, const _Window& window) {
    const float across = view.zoom * kShownAtZoomOne / static_cast<float>(std::max(window.Width(), 1));
    const WndRect pixels = window.ToPixels({0, 0, 1000, 1000});
    return {across, across * static_cast<float>(pixels.bottom) / static_cast<float>(std::max(pixels.right, 1))};
}

void mapview_OnMouse(MapView& view, const _Window& window, WndCode code, const WndMsg& message) {
    if (WndMask(code) != WndMask(kWndMouseMove)) return;
    const auto& mouse = static_cast<const MouseMsg&>(message);
    switch (code) {
        case kWndMouseMove: return Drag(view, window, mouse);
        case kWndLeftDown:
        case kWndLeftDouble: return Begin(view, MapView::Drag::kPan, mouse.at);
        case kWndRightDown:
        case kWndRightDouble: return Begin(view, MapView::Drag::kZoom, mouse.at);
        case kWndLeftUp:
        case kWndRightUp: view.drag = MapView::Drag::kNone; return;
        case kWndWheel:
            if (view.drag != MapView::Drag::kZoom) mapview_Zoom(view, mouse.buttons);
            return;
        default: return;
    }
}
