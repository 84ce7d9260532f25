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

// The same, and no longer in all either.
inline bool math_WithinSphere(FixVec3 v, int32_t reach) { return math_WithinBox(v, reach) && math_Length(v) <= reach; }

inline int32_t math_Distance(FixVec3 a, FixVec3 b) { return math_Length(a - b); }

// a / b, cut off towards zero; 0 when b is 0.
constexpr int32_t math_DivFix(int32_t a, int32_t b) { return b ? static_cast<int32_t>(int64_t{a} * kFixOne / b) : 0; }

// The sum is rounded down once.
constexpr int32_t math_Dot(FixVec3 a, FixVec3 b) {
    return static_cast<int32_t>((int64_t{a.x} * b.x + int64_t{a.y} * b.y + int64_t{a.z} * b.z) >> 16);
}

constexpr FixVec3 math_Scale(FixVec3 v, int32_t factor) {
    return {math_MulFixRound(v.x, factor), math_MulFixRound(v.y, factor), math_MulFixRound(v.z, factor)};
}

constexpr FixVec3 math_ShiftRight(FixVec3 v, int bits) { return {v.x >> bits, v.y >> bits, v.z >> bits}; }

// The unit vector of one whose length is known, cut off towards zero; zero for a length of 0.
// math_NormalizeFixed finds the length itself.
constexpr FixVec3 math_UnitVector(FixVec3 v, int32_t length) {
    return {math_DivFix(v.x, length), math_DivFix(v.y, length), math_DivFix(v.z, length)};
}

// Its faces belong to it.
struct FixBox {
    FixVec3 min, max;

    static constexpr FixBox Around(FixVec3 centre, int32_t reach) { return FixBox{centre, centre}.Grown(reach); }
    static constexpr FixBox Between(FixVec3 a, FixVec3 b) {
        return {{std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)},
                {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)}};
    }

    constexpr FixBox Grown(int32_t margin) const {
        return {min - FixVec3{margin, margin, margin}, max + FixVec3{margin, margin, margin}};
    }
    constexpr FixVec3 HalfSize() const { return math_ShiftRight(max - min, 1); }
    constexpr FixVec3 Centre() const { return min + HalfSize(); }

    // With any box that has `min` and `max`. Without branches, as nobody can guess which way they would go.
    constexpr bool Overlaps(const auto& other) const {
        return (min.x <= other.max.x) & (max.x >= other.min.x) & (min.y <= other.max.y) & (max.y >= other.min.y) &
               (min.z <= other.max.z) & (max.z >= other.min.z);
    }
};
