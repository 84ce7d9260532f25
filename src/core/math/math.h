// core/math/math.h
//
// The fixed-point mathematics of the world: sines, placements as matrices, and points taken through them.
// Server and clients must reach the same numbers, so each operation keeps to one of the rounding rules at the top.
// Nothing here fails; sums and products wrap beyond the reach of a map.
#pragma once

#include "core/types.h"

// a b / 2^22, rounded down: one factor is 10.22.
constexpr int32_t math_MulRot(int32_t a, int32_t b) { return static_cast<int32_t>(int64_t{a} * b >> 22); }

// a b / 2^16, rounded down or to the nearest: one factor is 16.16.
constexpr int32_t math_MulFix(int32_t a, int32_t b) { return static_cast<int32_t>(int64_t{a} * b >> 16); }
constexpr int32_t math_MulFixRound(int32_t a, int32_t b) {
    return static_cast<int32_t>((int64_t{a} * b + 0x8000) >> 16);
}

// Cuts the fraction off. What does not fit, and a NaN, gives INT32_MIN, where a plain cast would be undefined.
constexpr int32_t math_Trunc(double value) {
    return value > -2147483649.0 && value < 2147483648.0 ? static_cast<int32_t>(value) : INT32_MIN;
}

constexpr float math_FixToFloat(int32_t fix) { return static_cast<float>(fix) * (1.0f / kFixOne); }
constexpr int32_t math_FloatToFix(double value) { return math_Trunc(value * kFixOne); }

// A little more than 2 pi / 2^32. Every matrix of the game is built with it, so it stays as it is.
inline constexpr double kRadiansPerAngle = 1.4629627251502471e-9;
inline constexpr double kAnglesPerRadian = 683565275.5764316;

constexpr double math_AngleToRadians(int32_t angle) { return angle * kRadiansPerAngle; }
constexpr int32_t math_RadiansToAngle(double radians) { return math_Trunc(radians * kAnglesPerRadian); }

struct SinCos {
    int32_t sin, cos;  // 10.22
};

// 1,024 steps to the turn, and a quarter turn more so that the cosines are in it too.
extern int32_t math_SinTable[1281];
inline const int32_t* const math_CosTable = math_SinTable + 256;

// Fills the table. Call once, before the first lookup.
void math_InitSinTable();

// The nearest step of the table, for code that needs many sines in a tick.
constexpr int math_TableIndex(uint32_t angle) { return static_cast<int>((angle + 0x200000u) >> 22); }
inline int32_t math_Sin(uint32_t angle) { return math_SinTable[math_TableIndex(angle)]; }
inline int32_t math_Cos(uint32_t angle) { return math_CosTable[math_TableIndex(angle)]; }

// The exact pair, as the matrix builders use it.
SinCos math_SinCos(int32_t angle);

enum class Axis { kX, kY, kZ };

FixMatrix math_MatIdentityAt(FixVec3 position);

// About x a roll, about y a pitch, about z a yaw.
FixMatrix math_MatAboutAxis(Axis axis, SinCos turn);

// Rolls, then pitches, then yaws, then moves. A scale is 16.16 and below 512.
FixMatrix math_MatFromPlacement(const Placement& placement);
FixMatrix math_MatFromPlacementScaled(const Placement& placement, int32_t scale);
inline FixMatrix math_MatFromAnglesFixed(const Placement& placement) { return math_MatFromPlacement(placement); }

// The matrix turned further in its own frame.
FixMatrix math_MatRotateAngles(const FixMatrix& matrix, int32_t yaw, int32_t pitch, int32_t roll);

// a b: a point goes through b first.
FixMatrix math_MatMul(const FixMatrix& a, const FixMatrix& b);

// The way back through a rigid matrix, or through one that was built with `scale`. A scale too small to be undone
// gives a rotation of zeros.
FixInverse math_MatTransposeInv(const FixMatrix& matrix);
FixInverse math_MatInverseScaled(const FixMatrix& matrix, int32_t scale);

// The placement that a matrix stands for, with its pitch within a quarter turn either way.
Placement math_MatToAngles(const FixMatrix& matrix);

inline FixVec3 math_MatPosition(const FixMatrix& matrix) { return {matrix.m[0][3], matrix.m[1][3], matrix.m[2][3]}; }
void math_MatSetPosition(FixMatrix& matrix, FixVec3 position);

// One of the object's own axes as seen from the world, 16.16.
FixVec3 math_MatAxis(const FixMatrix& matrix, Axis axis);
void math_MatSetAxis(FixMatrix& matrix, Axis axis, FixVec3 direction);

// Points, forth and back.
FixVec3 math_TransformPoint(const FixMatrix& matrix, FixVec3 point);
FixVec3 mtx_TransformPointFixed(const FixInverse& inverse, FixVec3 point);

// Directions, forth and back: the rotation alone.
FixVec3 mtx_TransformFixed(const FixMatrix& matrix, FixVec3 vector);
FixVec3 mtx_TransformFixed(const FixInverse& inverse, FixVec3 vector);

// The point `length` straight ahead of a placement.
FixVec3 math_DirFromAngles(const Placement& placement, int32_t length);

// Mind the order: this is b x a.
FixVec3 math_Cross(FixVec3 a, FixVec3 b);

// The vector with a length of 1.0. A zero vector stays zero.
FixVec3 math_NormalizeFixed(FixVec3 vector);

// An unsigned decimal number as 16.16. It ends at the first other character, so "-2" is 0.
int32_t math_ParseFixed(const char* text);

// Powers by squaring. A negative exponent divides 1 by the power; in integers a power of 0 then gives 0.
int32_t math_IPowI(int32_t base, int32_t exponent);
double math_PowI(double base, int32_t exponent);
