// core/math/geometry.h
//
// Lengths, directions and turns in the world's fixed point. Roots and arc tangents are taken in floating point and
// cut back; a length is never more than kLongestLength.
#pragma once

#include <algorithm>
#include <cmath>

#include "core/math/math.h"

inline constexpr int32_t kOneDegree = 11930464;
inline constexpr int32_t kLongestLength = 0x7FFF0000;

constexpr int32_t math_Degrees(int32_t degrees) { return degrees * kOneDegree; }

inline int32_t math_Length(double x, double y, double z = 0) {
    return static_cast<int32_t>(std::min(std::sqrt(x * x + y * y + z * z), double{kLongestLength}));
}
inline int32_t math_Length(FixVec3 v) { return math_Length(v.x, v.y, v.z); }
inline int32_t math_FlatLength(FixVec3 v) { return math_Length(v.x, v.y); }

inline int32_t math_Atan2(double y, double x) { return math_RadiansToAngle(std::atan2(y, x)); }

// The yaw and the pitch that look along a vector.
inline int32_t math_Bearing(FixVec3 v) { return math_Atan2(v.y, v.x); }
inline int32_t math_Elevation(FixVec3 v) { return math_Atan2(v.z, math_FlatLength(v)); }

// The size of a difference. Unlike std::abs it is safe for half a turn, which is what two opposite angles give.
constexpr int32_t math_Abs(int32_t value) { return value == INT32_MIN ? INT32_MAX : value < 0 ? -value : value; }

// How far two angles are apart, the shorter way round.
constexpr int32_t math_AngleBetween(int32_t a, int32_t b) { return math_Abs(a - b); }

// A level vector of that length along a yaw, from the sine table.
inline FixVec3 math_AlongYaw(int32_t yaw, int32_t length) {
    return {math_MulRot(math_Cos(yaw), length), math_MulRot(math_Sin(yaw), length), 0};
}

// Whether no component is further from 0 than `reach`: the cheap test before a length is taken.
constexpr bool math_WithinBox(FixVec3 v, int32_t reach) {
    return math_Abs(v.x) <= reach && math_Abs(v.y) <= reach && math_Abs(v.z) <= reach;
}
