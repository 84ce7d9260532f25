// platform/gfx/matrix.h
//
// Cameras and projections, and the general matrix helpers that core/math/math_float.h has no use for.
// The frame is left-handed and vectors are rows. A projection leaves depths of 0 (near) to 1 (far).
#pragma once

#include "core/types.h"
#include "platform/gfx/states.h"

// The view matrix of a camera at `eye` that faces `target`.
Mat4 mat4_LookAtLH(Vec3 eye, Vec3 target, Vec3 up);

// `aspect` is width / height.
Mat4 mat4_PerspectiveFovLH(float vertical_fov_radians, float aspect, float near_plane, float far_plane);

// Rolls about Z, then pitches about X, then yaws about Y. Radians.
Mat4 mat4_RotationYawPitchRoll(float yaw, float pitch, float roll);

// A turn about an axis of any length, in the sense of mat4_RotationX, Y and Z.
Quat quat_RotationAxis(Vec3 axis, float radians);
Mat4 mat4_RotationQuaternion(Quat unit);

// The point through the whole matrix, divided by its w. The origin when w is 0.
Vec3 mtx_TransformCoord(const Mat4& matrix, Vec3 point);

// Where a point of the world lands: x and y in pixels of the target, z as the depth buffer holds it.
Vec3 mtx_Project(const Mat4& view_projection, const gfx::Viewport& viewport, Vec3 point);
