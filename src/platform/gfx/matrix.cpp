// platform/gfx/matrix.cpp
#include "platform/gfx/matrix.h"

#include <cmath>

#include "core/math/math_float.h"

// Builds matrices for row vectors, with the translation in the fourth row and the turn to be
// applied first on the left of a product, and carries points through them to the screen.
Mat4 mat4_LookAtLH(Vec3 eye, Vec3 target, Vec3 up) {
    const Vec3 z = vec_Normalize(target - eye);
    const Vec3 x = vec_Normalize(vec_Cross(up, z));
    const Vec3 y = vec_Cross(z, x);
    return {{{x.x, y.x, z.x, 0},
             {x.y, y.y, z.y, 0},
             {x.z, y.z, z.z, 0},
             {-vec_Dot(x, eye), -vec_Dot(y, eye), -vec_Dot(z, eye), 1}}};
}

Mat4 mat4_PerspectiveFovLH(float vertical_fov_radians, float aspect, float near_plane, float far_plane) {
    const float scale_y = 1 / std::tan(vertical_fov_radians / 2);
    // Depth becomes (z - near) * scale_z / z. With planes at 1 and 101 the scale is 1.01, so 1
    // gives 0 and 101 gives 100 * 1.01 / 101 = 1. The planes must differ.
    const float scale_z = far_plane / (far_plane - near_plane);
    return {{{scale_y / aspect, 0, 0, 0}, {0, scale_y, 0, 0}, {0, 0, scale_z, 1}, {0, 0, -near_plane * scale_z, 0}}};
}

Mat4 mat4_RotationYawPitchRoll(float yaw, float pitch, float roll) {
    return math_Mat4MulF(math_Mat4MulF(mat4_RotationZ(roll), mat4_RotationX(pitch)), mat4_RotationY(yaw));
}

Quat quat_RotationAxis(Vec3 axis, float radians) {
    const Vec3 v = vec_Normalize(axis) * std::sin(radians / 2);
    return {v.x, v.y, v.z, std::cos(radians / 2)};
}

Mat4 mat4_RotationQuaternion(Quat unit) { return math_Mat4FromMat3(math_QuatToMat3(unit)); }

Vec3 mtx_TransformCoord(const Mat4& matrix, Vec3 point) {
    const Vec4 p = math_TransformPoint4F(matrix, point);
    // Only a w of exactly 0 is caught; a point behind the camera has a negative w and comes out
    // mirrored.
    if (p.w == 0) return {};
    return {p.x / p.w, p.y / p.w, p.z / p.w};
}

Vec3 mtx_Project(const Mat4& view_projection, const gfx::Viewport& viewport, Vec3 point) {
    const Vec3 p = mtx_TransformCoord(view_projection, point);
    // In a viewport 640 wide at 0, an x of 0.5 lands at 1.5 * 640 / 2 = 480.
    return {viewport.x + (1 + p.x) * viewport.width / 2, viewport.y + (1 - p.y) * viewport.height / 2,
            viewport.min_z + p.z * (viewport.max_z - viewport.min_z)};
}
