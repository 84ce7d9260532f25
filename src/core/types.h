// core/types.h
//
// The numbers that every room shares. The world is fixed point: x and y lie flat, z points up, an object looks along
// its +x, and one unit is a metre. Drawing is floats in the device's left-handed frame: (X, Y, Z) = (-y, z, x).
// The operations are in core/math/math.h and core/math/math_float.h.
#pragma once

#include <cstddef>
#include <cstdint>

inline constexpr int32_t kFixOne = 1 << 16;  // 1.0 in 16.16: positions, lengths, directions, scales
inline constexpr int32_t kRotOne = 1 << 22;  // 1.0 in 10.22: sines and rotations

// Angles are binary: 2^32 is a full turn, so they wrap by themselves.
inline constexpr int32_t kQuarterTurn = 0x40000000;
inline constexpr int32_t kHalfTurn = INT32_MIN;

// A position or a vector in the world, 16.16.
struct FixVec3 {
    int32_t x, y, z;

    friend constexpr bool operator==(FixVec3, FixVec3) = default;
    friend constexpr FixVec3 operator+(FixVec3 a, FixVec3 b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
    friend constexpr FixVec3 operator-(FixVec3 a, FixVec3 b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
    friend constexpr FixVec3 operator-(FixVec3 a) { return {-a.x, -a.y, -a.z}; }
    constexpr FixVec3& operator+=(FixVec3 b) { return *this = *this + b; }
    constexpr FixVec3& operator-=(FixVec3 b) { return *this = *this - b; }
};

// Where something stands and how it is turned. A positive yaw turns +x towards +y, a positive pitch raises the nose.
struct Placement {
    FixVec3 pos;
    int32_t yaw, pitch, roll;

    friend constexpr bool operator==(const Placement&, const Placement&) = default;
};
static_assert(sizeof(Placement) == 24);

// From an object's frame into the world: p' = R p + t. Rows 0 to 2 hold three entries of R (10.22) and one of t
// (16.16); row 3 is not part of the transform.
struct FixMatrix {
    int32_t m[4][4];

    friend constexpr bool operator==(const FixMatrix&, const FixMatrix&) = default;
};
static_assert(sizeof(FixMatrix) == 64);

// The way back, from the world into an object's frame: p' = R (p + t). It is laid out like FixMatrix, but is a type
// of its own because it is applied in the other order.
struct FixInverse {
    int32_t m[4][4];
};

struct Vec3 {
    float x, y, z;

    friend constexpr bool operator==(Vec3, Vec3) = default;
    friend constexpr Vec3 operator+(Vec3 a, Vec3 b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
    friend constexpr Vec3 operator-(Vec3 a, Vec3 b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
    friend constexpr Vec3 operator-(Vec3 a) { return {-a.x, -a.y, -a.z}; }
    friend constexpr Vec3 operator*(Vec3 a, float k) { return {a.x * k, a.y * k, a.z * k}; }
    constexpr Vec3& operator+=(Vec3 b) { return *this = *this + b; }
    constexpr Vec3& operator-=(Vec3 b) { return *this = *this - b; }
};

struct Vec4 {
    float x, y, z, w;

    friend constexpr bool operator==(Vec4, Vec4) = default;
};

struct Quat {
    float x, y, z, w;
};

// A point's signed distance from it is a x + b y + c z + d.
struct Plane {
    float a, b, c, d;
};

// Float matrices take row vectors: a point goes through as p M, and the translation is row 3.
struct Mat4 {
    float m[4][4];

    friend constexpr bool operator==(const Mat4&, const Mat4&) = default;
};

struct Mat3 {
    float m[3][3];
};

inline constexpr Mat4 kMat4Identity = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};

using Argb = uint32_t;  // 0xAARRGGBB
