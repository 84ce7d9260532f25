// core/math/math_float.h
//
// The float mathematics of drawing, and the way there from the fixed-point world and back: (X, Y, Z) = (-y, z, x).
// Matrices take row vectors (core/types.h). Conversions to fixed point cut the fraction off.
#pragma once

#include "core/types.h"

// Between the world and the device

Vec3 math_VecToD3D(FixVec3 vector);
FixVec3 math_VecFromD3D(Vec3 vector);
FixVec3 math_VecFromD3DMatrixPos(const Mat4& matrix);

Mat4 math_MatToD3D(const FixMatrix& matrix);
FixMatrix math_MatFromD3D(const Mat4& matrix);
FixMatrix math_Mat3ToFix(const Mat3& rotation);

// An object's world matrix. The scale is 16.16.
Mat4 math_D3DMatFromPlacement(const Placement& placement);
Mat4 math_D3DMatFromPlacementScaled(const Placement& placement, uint32_t scale);

// The placement's rotation about its own position.
Mat4 math_D3DMatFromObject(const Placement& placement);

// Vectors

constexpr float vec_Dot(Vec3 a, Vec3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
constexpr Vec3 vec_Cross(Vec3 a, Vec3 b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
float vec_Length(Vec3 vector);
Vec3 vec_Normalize(Vec3 vector);  // a zero vector stays zero
Vec4 vec4_DivScalar(Vec4 vector, float divisor);

constexpr Plane plane_Through(Vec3 point, Vec3 normal) {
    return {normal.x, normal.y, normal.z, -vec_Dot(normal, point)};
}
constexpr float plane_DistanceF(const Plane& plane, Vec3 p) {
    return plane.a * p.x + plane.b * p.y + plane.c * p.z + plane.d;
}

float math_FloorF(float value);

// Channels of 0 to 255 times a factor, held at 255, as 0x00RRGGBB.
Argb color_ScaleRGB(int red, int green, int blue, float factor);

// 4 x 4 matrices

Vec3 mtx_TransformPoint(const Mat4& matrix, Vec3 point);
Vec3 mtx_RotateVector(const Mat4& matrix, Vec3 vector);
Vec4 math_TransformPoint4F(const Mat4& matrix, Vec3 point);

constexpr Vec3 mtx_Translation(const Mat4& matrix) { return {matrix.m[3][0], matrix.m[3][1], matrix.m[3][2]}; }
constexpr void mtx_SetTranslation(Mat4& matrix, Vec3 to) {
    matrix.m[3][0] = to.x;
    matrix.m[3][1] = to.y;
    matrix.m[3][2] = to.z;
}

Mat4 mat4_Translation(Vec3 offset);
Mat4 mat4_RotationX(float radians);
Mat4 mat4_RotationY(float radians);
Mat4 mat4_RotationZ(float radians);

// The two products take their operands in opposite orders; the names of the arguments say which a point meets first.
Mat4 math_MatMulF(const Mat4& second, const Mat4& first);   // affine matrices
Mat4 math_Mat4MulF(const Mat4& first, const Mat4& second);  // any matrices

Mat4 math_Mat4TransposeF(const Mat4& matrix);

// The inverse of an affine matrix; the identity when it has none.
Mat4 math_Mat3InverseF(const Mat4& matrix);

// Takes a vector to its components along the right, up and forward axes of a frame that looks along `direction`.
// Looking straight up or down, the right and up axes are zero.
Mat4 math_MatFromDir(Vec3 direction);

// Rotations

struct EulerDeg {
    float heading, pitch, roll;  // degrees
};

Mat3 math_Mat3MulF(const Mat3& second, const Mat3& first);
Mat3 math_Mat3FromMat4(const Mat4& matrix);
Mat4 math_Mat4FromMat3(const Mat3& rotation);

Mat3 math_Mat3FromEulerDeg(EulerDeg angles);
EulerDeg math_Mat3ToEulerDeg(const Mat3& rotation);
inline EulerDeg math_Mat3ToYawDeg(const Mat3& rotation) { return math_Mat3ToEulerDeg(rotation); }  // all three

Mat3 math_QuatToMat3(Quat unit);
Quat math_Mat3ToQuat(const Mat3& rotation);

// Along the shorter arc: t = 0 gives `at_zero`, t = 1 gives `at_one`. The result is not normalised again.
Quat math_QuatSlerp(Quat at_one, Quat at_zero, float t);
