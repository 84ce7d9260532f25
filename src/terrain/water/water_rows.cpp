// terrain/water/water_rows.cpp
#include "terrain/water/water_rows.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "core/math/math_float.h"
#include "render/context.h"

namespace {

constexpr size_t kMaxRows = 1024;
constexpr float kHorizonDistance = 2000;  // well beyond any fog

std::vector<WaterRow> g_rows;

// The rows run along the horizon. A row's place is its distance from the viewport's centre, towards the eye.
struct RowAxes {
    ScreenPoint along, towards_eye;  // one pixel each
    float horizon;
    std::array<float, 4> corners;  // of the viewport, rising

    float First() const { return std::max(horizon, corners.front()); }
    float Last() const { return corners.back(); }
};

ScreenPoint Moved(ScreenPoint from, ScreenPoint way, float times) {
    return {from.x + way.x * times, from.y + way.y * times};
}

ScreenPoint Direction(ScreenPoint from, ScreenPoint to) {
    const float length = std::hypot(to.x - from.x, to.y - from.y);
    return length > 0 ? ScreenPoint{(to.x - from.x) / length, (to.y - from.y) / length} : ScreenPoint{1, 0};
}

struct Screen {
    float left, top, right, bottom;

    ScreenPoint Centre() const { return {(left + right) / 2, (top + bottom) / 2}; }
    // From the tangent of an angle off the view's axis to pixels.
    float ScaleX() const { return (right - left) / 2 * RenderContext.projection.m[0][0]; }
    float ScaleY() const { return (top - bottom) / 2 * RenderContext.projection.m[1][1]; }
};

Screen CurrentScreen() {
    const gfx::Viewport& port = RenderContext.viewport;
    return {static_cast<float>(port.x), static_cast<float>(port.y), static_cast<float>(port.x + port.width),
            static_cast<float>(port.y + port.height)};
}

Vec3 Eye() { return mtx_TransformPoint(RenderContext.inverse_view, {}); }

// Nothing behind the eye.
std::optional<ScreenPoint> Project(const Screen& screen, Vec3 from_eye) {
    const Vec3 seen = mtx_RotateVector(RenderContext.view, from_eye);
    if (!(seen.z > 0)) return std::nullopt;
    return ScreenPoint{screen.Centre().x + seen.x / seen.z * screen.ScaleX(),
                       screen.Centre().y + seen.y / seen.z * screen.ScaleY()};
}

// For a place from the first row's to the last's.
ScreenLine water_ClipLine(const Screen& screen, const RowAxes& axes, float place) {
    constexpr float kMargin = 1.0f / 16;  // so that rounding cannot make a row miss the edge that it lies on
    const ScreenPoint through = Moved(screen.Centre(), axes.towards_eye, place);
    float from = -INFINITY, to = INFINITY;
    const auto keep_between = [&](float at, float rate, float low, float high) {
        if (rate == 0) return;
        const float to_low = (low - kMargin - at) / rate, to_high = (high + kMargin - at) / rate;
        from = std::max(from, std::min(to_low, to_high));
        to = std::min(to, std::max(to_low, to_high));
    };
    keep_between(through.x, axes.along.x, screen.left, screen.right);
    keep_between(through.y, axes.along.y, screen.top, screen.bottom);
    return {Moved(through, axes.along, from), Moved(through, axes.along, to)};
}

// On the ground; for a camera that looks straight up or down, where the top of its picture points.
Vec3 Heading() {
    const auto level_part = [](Vec3 axis) {
        const Vec3 in_world = mtx_RotateVector(RenderContext.inverse_view, axis);
        return vec_Normalize({in_world.x, 0, in_world.z});
    };
    const Vec3 ahead = level_part({0, 0, 1});
    return ahead != Vec3{} ? ahead : level_part({0, 1, 0});
}

// Nothing when no water is in view.
std::optional<RowAxes> FindRowAxes(const Screen& screen, float level) {
    const Vec3 ahead = Heading() * kHorizonDistance, aside = {ahead.z, 0, -ahead.x}, down = {0, level - Eye().y, 0};
    const auto far = Project(screen, down + ahead), beside = Project(screen, down + ahead + aside * 0.5f);
    if (!far || !beside) return std::nullopt;

    const ScreenPoint along = Direction(*far, *beside);
    const ScreenPoint towards_eye = down.y < 0 ? ScreenPoint{-along.y, along.x} : ScreenPoint{along.y, -along.x};
    const auto place = [&](float x, float y) {
        return (x - screen.Centre().x) * towards_eye.x + (y - screen.Centre().y) * towards_eye.y;
    };
    RowAxes axes = {along,
                    towards_eye,
                    place(far->x, far->y),
                    {place(screen.left, screen.top), place(screen.right, screen.top), place(screen.left, screen.bottom),
                     place(screen.right, screen.bottom)}};
    std::ranges::sort(axes.corners);
    return axes.horizon < axes.Last() ? std::optional(axes) : std::nullopt;
}

Vec3 RayThrough(const Screen& screen, ScreenPoint pixel) {
    const Vec3 in_view = {(pixel.x - screen.Centre().x) / screen.ScaleX(),
                          (pixel.y - screen.Centre().y) / screen.ScaleY(), 1};
    return mtx_RotateVector(RenderContext.inverse_view, in_view);
}

WaterRow RowOn(const Screen& screen, const ScreenLine& line, float level) {
    const Vec3 eye = Eye();
    const auto on_water = [&](ScreenPoint pixel) {
        const Vec3 ray = RayThrough(screen, pixel);
        const float rise = level - eye.y;
        const float depth = ray.y * rise > 0 ? rise / ray.y : kHorizonDistance;
        return WaterPoint{pixel, eye.x + ray.x * depth, eye.z + ray.z * depth, depth};
    };
    const ScreenPoint middle = {(line.left.x + line.right.x) / 2, (line.left.y + line.right.y) / 2};
    // The whole row's steepness is that of its right end, on purpose.
    return {on_water(line.left), on_water(middle), on_water(line.right),
            std::abs(vec_Normalize(RayThrough(screen, line.right)).y)};
}

// Pixels to the next row.
float StepAfter(const WaterRow& row, bool from_below) {
    return from_below ? 4 : std::clamp(std::round(500 / row.left.depth), 2.0f, 9.0f);
}

}  // namespace

std::optional<ScreenLine> water_FindHorizon(float level) {
    const Screen screen = CurrentScreen();
    const std::optional<RowAxes> axes = FindRowAxes(screen, level);
    return axes ? std::optional(water_ClipLine(screen, *axes, axes->First())) : std::nullopt;
}

std::span<const WaterRow> water_LayRows(float level, bool from_below) {
    g_rows.clear();
    const Screen screen = CurrentScreen();
    const std::optional<RowAxes> axes = FindRowAxes(screen, level);
    if (!axes) return {};

    // On a large screen the rows move apart, or they would not reach its other side.
    const float least_step = (axes->Last() - axes->First()) / static_cast<float>(kMaxRows - 1 - axes->corners.size());
    for (float place = axes->First(); g_rows.size() < kMaxRows;) {
        const WaterRow& row = g_rows.emplace_back(RowOn(screen, water_ClipLine(screen, *axes, place), level));
        // A row goes through every corner: a tilted strip would cut it off.
        const auto next_corner = std::ranges::upper_bound(axes->corners, place);
        if (next_corner == axes->corners.end()) break;
        place = std::min(place + std::max(StepAfter(row, from_below), least_step), *next_corner);
    }
    return g_rows;
}
