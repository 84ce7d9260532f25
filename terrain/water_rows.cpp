// terrain/water_rows.cpp
#include "terrain/water_rows.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/math_float.h"
#include "render/context.h"

namespace {

// Lays the water out as lines across the screen, parallel to the horizon and running from it
// towards the eye. FindHorizon projects far points on the water's level to get the first line and
// its directions. water_LayRows then steps on from there, clips each line to the viewport, and
// casts rays through its ends and middle to find where they meet the water. View, projection and
// viewport are read from RenderContext and must be set beforehand. The rows share one buffer, so a
// returned span holds only until the next call of water_LayRows.
constexpr size_t kMaxRows = 1024;
constexpr float kHorizonDistance = 2000;  // well beyond any fog

std::vector<WaterRow> g_rows;

struct Horizon {
    ScreenPoint start;
    ScreenPoint along;        // to the right
    ScreenPoint towards_eye;  // one pixel
};

ScreenPoint Moved(ScreenPoint from, ScreenPoint way, float times) {
    return {from.x + way.x * times, from.y + way.y * times};
}

ScreenPoint Direction(ScreenPoint from, ScreenPoint to, ScreenPoint fallback) {
    const float length = std::hypot(to.x - from.x, to.y - from.y);
    return length > 0 ? ScreenPoint{(to.x - from.x) / length, (to.y - from.y) / length} : fallback;
}

struct Screen {
    float left, top, right, bottom;

    ScreenPoint Centre() const { return {(left + right) / 2, (top + bottom) / 2}; }
    // From the tangent of an angle off the view's axis to pixels.
    float ScaleX() const { return (right - left) / 2 * RenderContext.projection.m[0][0]; }
    // Negative for an ordinary projection, since pixels count downwards and the view's y upwards.
    // With top 0, bottom 600 and a factor of 1.5 it is -450, so a tangent of 0.2 lands 90 pixels
    // above the centre.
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

std::optional<ScreenLine> water_ClipLine(const Screen& screen, ScreenPoint through, ScreenPoint along) {
    float from = -INFINITY, to = INFINITY;
    const auto keep_between = [&](float at, float rate, float low, float high) {
        // A line parallel to these edges never crosses them, and dividing by its rate would blow
        // up; only its position decides.
        if (std::abs(rate) < 1e-6f) return at >= low && at <= high;
        // Narrows the stretch of the line that is inside. From 100 at rate 1 between 0 and 800 it
        // runs from -100 to 700; min and max are needed because a negative rate swaps the two.
        from = std::max(from, std::min((low - at) / rate, (high - at) / rate));
        to = std::min(to, std::max((low - at) / rate, (high - at) / rate));
        return from <= to;
    };
    if (!keep_between(through.x, along.x, screen.left, screen.right) ||
        !keep_between(through.y, along.y, screen.top, screen.bottom))
        return std::nullopt;
    return ScreenLine{Moved(through, along, from), Moved(through, along, to)};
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

std::optional<Horizon> FindHorizon(const Screen& screen, float level) {
    const Vec3 ahead = Heading() * kHorizonDistance, aside = {ahead.z, 0, -ahead.x}, down = {0, level - Eye().y, 0};
    // All points are relative to the eye. The one moved aside gives the horizon's slope on the
    // screen, and the one at half the distance shows which side of it the water is on.
    const auto far = Project(screen, down + ahead), beside = Project(screen, down + ahead + aside * 0.5f);
    const auto nearer = Project(screen, down + ahead * 0.5f);
    if (!far || !beside || !nearer) return std::nullopt;

    Horizon horizon = {*far, Direction(*far, *beside, {1, 0}), Direction(*far, *nearer, {0, 1})};
    if (water_ClipLine(screen, horizon.start, horizon.along)) return horizon;

    const auto side = [&](ScreenPoint p) {
        return (p.x - far->x) * horizon.along.y > (p.y - far->y) * horizon.along.x;
    };
    // The horizon misses the screen, so the picture is all water or has none. It is water if the
    // centre lies on the same side as the nearer point.
    if (side(*nearer) != side(screen.Centre())) return std::nullopt;
    // Starts at the corner furthest back from the eye, so that the rows sweep the whole screen.
    // With `towards_eye` at (0, 1) that is the top right one.
    horizon.start = {horizon.towards_eye.x > 0 ? screen.left : screen.right,
                     horizon.towards_eye.y > 0 ? screen.top : screen.bottom};
    return horizon;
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
        // The ray has a view depth of 1, so this factor is the depth itself: 10 above the water
        // with ray.y at -0.5 gives 20. A ray that is level or leads away from the water gets the
        // horizon's distance, which also avoids a division by 0.
        const float depth = ray.y * rise > 0 ? rise / ray.y : kHorizonDistance;
        return WaterPoint{pixel, eye.x + ray.x * depth, eye.z + ray.z * depth, depth};
    };
    const ScreenPoint middle = {(line.left.x + line.right.x) / 2, (line.left.y + line.right.y) / 2};
    return {on_water(line.left), on_water(middle), on_water(line.right),
            std::abs(vec_Normalize(RayThrough(screen, line.right)).y)};
}

}  // namespace

std::optional<ScreenLine> water_FindHorizon(float level) {
    const Screen screen = CurrentScreen();
    const std::optional<Horizon> horizon = FindHorizon(screen, level);
    return horizon ? water_ClipLine(screen, horizon->start, horizon->along) : std::nullopt;
}

std::span<const WaterRow> water_LayRows(float level, bool from_below) {
    g_rows.clear();
    const Screen screen = CurrentScreen();
    const std::optional<Horizon> horizon = FindHorizon(screen, level);
    if (!horizon) return {};

    ScreenPoint at = horizon->start;
    for (int step = 4; g_rows.size() < kMaxRows;) {
        // A step that leaves the viewport is taken back to its edge.
        std::optional<ScreenLine> line = water_ClipLine(screen, at, horizon->along);
        // With the bottom at 600, a step of 9 from 595 reaches 604 and four moves back give a last
        // row at 600. The next try reaches 609 and may go back only 8, to 601, so the edge is not
        // laid twice and the loop ends.
        for (int back = 1; !line && back < step; ++back) {
            at = Moved(at, horizon->towards_eye, -1);
            line = water_ClipLine(screen, at, horizon->along);
        }
        if (!line) break;
        const WaterRow& row = g_rows.emplace_back(RowOn(screen, *line, level));
        // Rows lie closer together far away: a depth of 100 gives 5 pixels, 250 or more gives 2.
        // Seen from below the step stays 4.
        if (!from_below) step = static_cast<int>(std::clamp(std::round(500 / row.left.depth), 2.0f, 9.0f));
        at = Moved(at, horizon->towards_eye, static_cast<float>(step));
    }
    return g_rows;
}
