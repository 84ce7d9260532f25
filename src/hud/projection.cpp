// hud/projection.cpp
#include "hud/projection.h"

#include <algorithm>
#include <cmath>

#include "core/math/math_float.h"
#include "glib/shapes/shapes.h"
#include "hud/context.h"
#include "render/context.h"
#include "render/view.h"

namespace {

// Turns points from fixed-point view space, where x is depth, y runs left and z up, into screen
// pixels. Points outside the view are first pulled towards the local player, whose place
// hud_BeginProjection keeps in g_player for the frame, and then Project scales them by focal
// length over depth. World lines go another way: they are cut at the near depth in floats, and the
// clipped drawing calls get the screen size as their bounds.
constexpr float kLineNearDepth = 0.5f;
constexpr int32_t kInvisible = 256;
constexpr int32_t kFarOffScreen = 1 << 20;  // pixels

FixVec3 g_player = {};  // in view space

// Positive on the inner side. The normal carries 22 fraction bits, so the shift brings the sum
// back to the units of the point.
int32_t DistanceFrom(const ViewPlane& plane, FixVec3 p) {
    const FixVec3 n = plane.normal;
    const int64_t dot = int64_t{n.x} * p.x + int64_t{n.y} * p.y + int64_t{n.z} * p.z;
    return static_cast<int32_t>((dot + kRotOne / 2) >> 22) - plane.distance;
}

// Where the way from the player to the point leaves through the plane; nothing when it does not.
std::optional<FixVec3> Crossing(const ViewPlane& plane, FixVec3 point) {
    // With the player 3 inside and the point 1 outside, the crossing lies 3/4 of the way along.
    const int64_t inside = DistanceFrom(plane, g_player), outside = -int64_t{DistanceFrom(plane, point)};
    if (inside <= 0 || outside <= 0) return std::nullopt;
    const auto along = [&](int32_t from, int32_t to) {
        return static_cast<int32_t>(from + (int64_t{to} - from) * inside / (inside + outside));
    };
    return FixVec3{along(g_player.x, point.x), along(g_player.y, point.y), along(g_player.z, point.z)};
}

// Moves depth and `across` to the crossing, and shrinks `other` as much, so that the point keeps that angle.
void PullTo(FixVec3 crossing, FixVec3& point, int32_t FixVec3::*across, int32_t FixVec3::*other) {
    const auto reach = [&](FixVec3 p) { return int64_t{hud_GroundDistance({p.x, p.*across, 0}, {})}; };
    // Worked out before `point` is overwritten. If the reach falls from 200 to 50, an `other` of
    // 40 becomes 10; the floor of 1 avoids a division by zero.
    const int64_t shrunk = point.*other * reach(crossing) / std::max<int64_t>(reach(point), 1);
    point = crossing;
    point.*other = static_cast<int32_t>(std::clamp<int64_t>(shrunk, -INT32_MAX, INT32_MAX));
}

// The picture may be higher than its pixels say.
float UpOnScreen(float length) { return length / RenderContext.aspect_scale; }

ScreenPoint Project(FixVec3 point, uint32_t flags) {
    if (point.x < kViewNearDistance) return {{0, 0}, flags | kBehindCamera};
    const int64_t focal = int64_t{SceneCamera.focal_length} * kFixOne;
    // Has 16 fraction bits: a focal length of 500 at depth 10 gives 50 pixels per unit. The cap
    // for very small depths keeps `offset * scale` within 64 bits.
    const int64_t scale = focal < 0 || point.x <= focal >> 15 ? INT32_MAX : (focal << 16) / point.x;
    const auto pixel = [&](int32_t centre, int32_t offset) {
        const int64_t fix = int64_t{centre} * kFixOne - ((offset * scale + 0x8000) >> 16);
        return static_cast<int32_t>(std::clamp<int64_t>(fix >> 16, -kFarOffScreen, kFarOffScreen));
    };
    return {{pixel(SceneCamera.centre_x, point.y), pixel(SceneCamera.centre_y, math_Trunc(UpOnScreen(point.z)))},
            flags};
}

// Z is the depth, X runs to the right and Y up.
GPoint LineEnd(Vec3 end, Vec3 other) {
    // hud_DrawWorldLine lets a line through only if one end is beyond the near depth, so the
    // divisor is above zero. From -1.5 towards 2.5 the end moves half the way, to 0.5.
    if (end.z < kLineNearDepth) end += (other - end) * ((kLineNearDepth - end.z) / (other.z - end.z));
    const float scale = static_cast<float>(SceneCamera.focal_length) / end.z;
    const auto pixel = [](float at) { return math_Trunc(std::clamp<float>(at, -kFarOffScreen, kFarOffScreen)); };
    return {pixel(SceneCamera.centre_x + scale * end.x), pixel(SceneCamera.centre_y - UpOnScreen(scale * end.y))};
}

}  // namespace

void hud_BeginProjection(FixVec3 player) { g_player = math_TransformPoint(SceneCamera.view, player); }

ScreenPoint hud_ProjectToScreen(FixVec3 point) {
    uint32_t flags = 0;
    for (size_t side = 0; side < SceneCamera.side_planes.size(); ++side) {
        const std::optional<FixVec3> crossing = Crossing(SceneCamera.side_planes[side], point);
        if (!crossing) continue;
        // The planes must come in the order left, right, top, bottom to match the flag bits. Each
        // works on the point as the earlier ones left it.
        const uint32_t flag = kPinnedLeft << side;
        if (flag & (kPinnedLeft | kPinnedRight))
            PullTo(*crossing, point, &FixVec3::y, &FixVec3::z);
        else
            PullTo(*crossing, point, &FixVec3::z, &FixVec3::y);
        flags |= flag;
    }

    ScreenPoint seen = Project(point, flags);
    // Rounding may leave the crossing a little off the edge, so the pixel is set to it exactly.
    if (flags & kPinnedLeft) seen.pixel.x = 0;
    if (flags & kPinnedRight) seen.pixel.x = HudScreen.width;
    if (flags & kPinnedTop) seen.pixel.y = 0;
    if (flags & kPinnedBottom) seen.pixel.y = HudScreen.height;
    return seen;
}

ScreenPoint hud_ClipToView(FixVec3 point) {
    uint32_t flags = 0;
    for (size_t side = 0; side < SceneCamera.side_planes.size(); ++side) {
        const std::optional<FixVec3> crossing = Crossing(SceneCamera.side_planes[side], point);
        if (!crossing) continue;
        point = *crossing;
        flags |= kPinnedLeft << side;
    }
    return Project(point, flags);
}

ScreenPoint hud_ProjectWorldPoint(FixVec3 point) {
    return hud_ProjectToScreen(math_TransformPoint(SceneCamera.view, point));
}

bool hud_DrawWorldLine(FixVec3 from, FixVec3 to, Argb color, int32_t fade) {
    const Vec3 a = math_VecToD3D(math_TransformPoint(SceneCamera.view, from));
    const Vec3 b = math_VecToD3D(math_TransformPoint(SceneCamera.view, to));
    if (fade >= kInvisible || std::max(a.z, b.z) <= kLineNearDepth) return false;

    const GLine line = {LineEnd(a, b), LineEnd(b, a)};
    const ScreenRecord screen = ScreenRecord::OfSize(HudScreen.width, HudScreen.height);
    // Fade 1 gives alpha 255. Zero must take the other branch, as 256 does not fit the byte and
    // would become 0.
    if (fade > 0)
        hud_DrawClippedLineAlpha(line, color, static_cast<uint8_t>(kInvisible - fade), screen);
    else
        hud_DrawClippedLine(line, color, screen);
    return true;
}
