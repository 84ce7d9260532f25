// render/view.h
//
// The camera of the view that is being drawn. Every view (the player's, a scope's, the water's mirror image, a face of
// a cube) begins by turning a request into a camera record, against which all that might be seen is then tested:
//
//     view_SetupFrustum(view_WholeScreen(eye, width, height, fov), SceneCamera);
//     view_Apply(SceneCamera);
//     const FixVec3 in_view = math_TransformPoint(SceneCamera.view, at);
//     const ProjectedSphere seen = view_SphereClipFlags(SceneCamera, in_view, radius);
//
// View space is the world's kind of frame: x ahead, y to the left, z up.
#pragma once

#include <array>

#include "core/math/math.h"

// Pixels; all four sides belong to it.
struct ViewRect {
    int left, top, right, bottom;
};

struct ViewParams {
    Placement eye;
    int screen_width, screen_height;
    ViewRect viewport;
    int32_t fov;  // horizontal; degrees, 16.16

    // Where pixels are not square, the picture may be so many times as high as the viewport's shape says.
    float height_scale = 1;
};

constexpr ViewParams view_WholeScreen(const Placement& eye, int width, int height, int32_t fov) {
    return {eye, width, height, {0, 0, width - 1, height - 1}, fov};
}

// In view space. A point's distance from it is normal . point - distance, and positive inside the view.
struct ViewPlane {
    FixVec3 normal;  // 10.22
    int32_t distance;
};

inline constexpr int32_t kViewNearDistance = kFixOne / 32;

struct TerrainCamera {
    FixVec3 position;
    int32_t heading, pitch, roll;
    int screen_width, screen_height;
    ViewRect viewport;
    int width, height;  // of the viewport
    int32_t fov;        // horizontal; degrees, 16.16

    int32_t focal_length;                // pixels
    int centre_x, centre_y;              // of the viewport, in pixels of the screen
    int32_t centre_x_fix, centre_y_fix;  // the same, 16.16
    SinCos heading_turn, pitch_turn, roll_turn;

    ViewPlane near_plane;
    std::array<ViewPlane, 4> side_planes;  // left, right, top, bottom
    FixMatrix view;                        // from the world into view space

    // For drawing: floats, in the device's axes.
    Mat4 device_view;                   // world to camera
    Mat4 camera_rotation;               // camera to world, without the position
    std::array<Plane, 5> world_planes;  // the four sides, then the one that faces ahead; all through the eye

    float FovDegrees() const { return math_FixToFloat(fov); }
};

inline TerrainCamera SceneCamera;

void view_SetupFrustum(const ViewParams& request, TerrainCamera& camera);

// Makes the camera's viewport, view and projection those of the render context, between the near and far planes that
// the context has.
void view_Apply(const TerrainCamera& camera);

// ProjectedSphere::flags. Without kViewCulled, the others name the planes that the sphere crosses or comes close to.
inline constexpr uint32_t kViewCulled = 0x01;
inline constexpr uint32_t kViewClipNear = 0x02;
inline constexpr uint32_t kViewClipLeft = 0x04;
inline constexpr uint32_t kViewClipRight = 0x08;
inline constexpr uint32_t kViewClipTop = 0x10;
inline constexpr uint32_t kViewClipBottom = 0x20;
inline constexpr uint32_t kViewClipAll = 0x3E;

inline constexpr int32_t kViewFillingRadius = 0x10000000;

struct ProjectedSphere {
    uint32_t flags;
    FixVec3 centre;  // x and y on the screen, in 16.16 pixels, and the depth
    int32_t radius;  // 16.16 pixels

    bool IsCulled() const { return flags == kViewCulled; }
};

// Tests a sphere in view space against the planes and the context's view distance. One that reaches behind the eye
// has kViewClipAll and kViewFillingRadius; it keeps its centre as it was given, and so does one that is culled.
ProjectedSphere view_SphereClipFlags(const TerrainCamera& camera, FixVec3 centre, int32_t radius);
