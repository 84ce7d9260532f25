// render/view.cpp
#include "render/view.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/math/math_float.h"
#include "render/context.h"

namespace {

constexpr int32_t kCloseToPlane = 0x12000;  // in radii

SinCos SinCosOf(double radians) {
    return {math_Trunc(std::sin(radians) * kRotOne), math_Trunc(std::cos(radians) * kRotOne)};
}

void SetLens(TerrainCamera& camera, float height_scale) {
    const double half_fov = camera.fov / 2 * std::numbers::pi / (180.0 * kFixOne);
    camera.focal_length = math_Trunc(camera.width / 2 / std::tan(half_fov) + 0.5);

    const SinCos across = SinCosOf(half_fov);
    const SinCos up =
        SinCosOf(std::atan2((camera.height + 1) / 2 * std::max<double>(height_scale, 1), camera.focal_length));
    camera.near_plane = {{kRotOne, 0, 0}, kViewNearDistance};
    camera.side_planes = {{
        {{across.sin, -across.cos, 0}, 0},
        {{across.sin, across.cos, 0}, 0},
        {{up.sin, 0, -up.cos}, 0},
        {{up.sin, 0, up.cos}, 0},
    }};
}

FixMatrix Undoing(Axis axis, SinCos turn) { return math_MatAboutAxis(axis, {-turn.sin, turn.cos}); }

Plane WorldPlaneThroughEye(const TerrainCamera& camera, const ViewPlane& plane) {
    constexpr float kRotToFix = static_cast<float>(kFixOne) / kRotOne;
    const Vec3 normal = mtx_RotateVector(camera.camera_rotation, math_VecToD3D(plane.normal) * kRotToFix);
    return {normal.x, normal.y, normal.z, -vec_Dot(normal, math_VecToD3D(camera.position))};
}

void SetMatrices(TerrainCamera& camera) {
    camera.heading_turn = math_SinCos(camera.heading);
    camera.pitch_turn = math_SinCos(camera.pitch);
    camera.roll_turn = math_SinCos(camera.roll);

    FixMatrix rotation = math_MatMul(Undoing(Axis::kY, camera.pitch_turn), Undoing(Axis::kZ, camera.heading_turn));
    rotation = math_MatMul(Undoing(Axis::kX, camera.roll_turn), rotation);
    camera.view = math_MatMul(rotation, math_MatIdentityAt(-camera.position));

    // The eye is moved in floats: at the far corners of a map its turned position no longer fits 16.16.
    const Mat4 device_rotation = math_MatToD3D(rotation);
    camera.device_view = math_MatMulF(device_rotation, mat4_Translation(-math_VecToD3D(camera.position)));
    camera.camera_rotation = math_Mat4TransposeF(device_rotation);

    for (size_t side = 0; side < camera.side_planes.size(); ++side)
        camera.world_planes[side] = WorldPlaneThroughEye(camera, camera.side_planes[side]);
    camera.world_planes.back() = WorldPlaneThroughEye(camera, camera.near_plane);
}

int64_t DistanceFrom(const ViewPlane& plane, FixVec3 point) {
    return int64_t{math_MulRot(plane.normal.x, point.x)} + math_MulRot(plane.normal.y, point.y) +
           math_MulRot(plane.normal.z, point.z) - plane.distance;
}

// 16.16 pixels. Through a strong scope near things are wider than 16.16 can say; they stay as wide as it can.
int32_t SaturatedPixels(double pixels) { return math_Trunc(std::clamp<double>(pixels, INT32_MIN, INT32_MAX)); }

}  // namespace

void view_SetupFrustum(const ViewParams& request, TerrainCamera& camera) {
    camera.position = request.eye.pos;
    camera.heading = request.eye.yaw;
    camera.pitch = request.eye.pitch;
    camera.roll = request.eye.roll;
    camera.screen_width = request.screen_width;
    camera.screen_height = request.screen_height;
    camera.fov = request.fov;

    const ViewRect& area = camera.viewport = request.viewport;
    camera.width = area.right - area.left + 1;
    camera.height = area.bottom - area.top + 1;
    camera.centre_x = area.left + camera.width / 2;
    camera.centre_y = area.top + camera.height / 2;
    camera.centre_x_fix = camera.centre_x * kFixOne;
    camera.centre_y_fix = camera.centre_y * kFixOne;

    SetLens(camera, request.height_scale);
    SetMatrices(camera);
}

void view_Apply(const TerrainCamera& camera) {
    render_SetViewport(camera.viewport.left, camera.viewport.top, camera.width, camera.height);
    render_SetViewProjDefault(camera.device_view, camera.FovDegrees());
}

ProjectedSphere view_SphereClipFlags(const TerrainCamera& camera, FixVec3 centre, int32_t radius) {
    const ProjectedSphere culled = {kViewCulled, centre, 0};
    const int64_t reach = radius;
    const int64_t close = (reach * kCloseToPlane + kFixOne / 2) >> 16;

    const int64_t ahead = DistanceFrom(camera.near_plane, centre);
    if (ahead < -reach || ahead - reach > RenderContext.view_distance) return culled;
    uint32_t flags = ahead <= close ? kViewClipNear : 0;

    for (size_t side = 0; side < camera.side_planes.size(); ++side) {
        const int64_t inside = DistanceFrom(camera.side_planes[side], centre);
        if (inside < -reach) return culled;
        if (inside <= close) flags |= kViewClipLeft << side;
    }
    if (centre.x < radius) return {kViewClipAll, centre, kViewFillingRadius};

    const double pixels_per_metre = static_cast<double>((int64_t{1} << 32) / centre.x * camera.focal_length) / kFixOne;
    const auto pixels = [&](int32_t length) { return std::floor(length * pixels_per_metre + 0.5); };
    const FixVec3 on_screen = {SaturatedPixels(camera.centre_x_fix - pixels(centre.y)),
                               SaturatedPixels(camera.centre_y_fix - pixels(centre.z)), centre.x};
    return {flags, on_screen, SaturatedPixels(pixels(radius))};
}
