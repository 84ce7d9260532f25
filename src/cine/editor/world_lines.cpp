// cine/editor/world_lines.cpp
#include "cine/editor/world_lines.h"

#include <algorithm>

#include "core/math/math.h"
#include "glib/shapes/shapes.h"
#include "render/view.h"

namespace {

struct ViewPoint {
    double ahead, left, up;
};

ViewPoint ToView(FixVec3 at) {
    const FixVec3 seen = math_TransformPoint(SceneCamera.view, at);
    return {static_cast<double>(seen.x), static_cast<double>(seen.y), static_cast<double>(seen.z)};
}

// The part of the line behind the camera is cut off at `to`'s side.
void CutAtNearPlane(ViewPoint& point, const ViewPoint& other) {
    if (point.ahead >= kViewNearDistance) return;
    const double part = (kViewNearDistance - point.ahead) / (other.ahead - point.ahead);
    point = {kViewNearDistance, point.left + (other.left - point.left) * part, point.up + (other.up - point.up) * part};
}

GPoint ToPixel(const ViewPoint& point) {
    constexpr double kFar = 30'000;
    const auto pixels = [&](double length) {
        return math_Trunc(std::clamp(length / point.ahead * SceneCamera.focal_length, -kFar, kFar));
    };
    return {SceneCamera.centre_x - pixels(point.left), SceneCamera.centre_y - pixels(point.up)};
}

}  // namespace

void cine_DrawWorldLine(FixVec3 from, FixVec3 to, Argb color) {
    ViewPoint a = ToView(from), b = ToView(to);
    if (a.ahead < kViewNearDistance && b.ahead < kViewNearDistance) return;
    CutAtNearPlane(a, b);
    CutAtNearPlane(b, a);
    hud_DrawClippedLine({ToPixel(a), ToPixel(b)}, color);
}
