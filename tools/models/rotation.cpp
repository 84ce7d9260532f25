// tools/models/rotation.cpp
#include "tools/models/rotation.h"

#include <cmath>

namespace models {

// Turns, mirrors, converts and blends orientations that are kept as the images of the three axes.
// Inverse only swaps rows and columns, which is right while those axes are perpendicular and of
// unit length. Mix builds on the rest: it takes the turn from a to b with Inverse, reads its axis
// and angle through AsQuat, and applies a share of it after a.
Rotation Rotation::Inverse() const {
    return {{forward.x, left.x, up.x}, {forward.y, left.y, up.y}, {forward.z, left.z, up.z}};
}

// Flips y both before and after the turn, so the result is still a rotation and not a reflection:
// a yaw of 30 becomes -30.
Rotation Rotation::Mirrored() const {
    return {{forward.x, -forward.y, forward.z}, {-left.x, left.y, -left.z}, {up.x, -up.y, up.z}};
}

// Each candidate is the quaternion times four of one of its components; the longest is the most exact.
Quat Rotation::AsQuat() const {
    const float wx = left.z - up.y, wy = up.x - forward.z, wz = forward.y - left.x;
    const float xy = forward.y + left.x, xz = up.x + forward.z, yz = left.z + up.y;
    const Quat candidates[] = {{wx, wy, wz, 1 + forward.x + left.y + up.z},
                               {1 + forward.x - left.y - up.z, xy, xz, wx},
                               {xy, 1 - forward.x + left.y - up.z, yz, wy},
                               {xz, yz, 1 - forward.x - left.y + up.z, wz}};
    const auto length = [](Quat q) { return std::sqrt(q.x * q.x + q.y * q.y + q.z * q.z + q.w * q.w); };
    // In a half turn w is 0 and the first candidate is all zeros, so it could not be scaled to
    // unit length.
    const Quat q = std::ranges::max(candidates, {}, length);
    return {q.x / length(q), q.y / length(q), q.z / length(q), q.w / length(q)};
}

Rotation Angles(float yaw, float pitch, float roll) {
    const auto turned = [&](Vec3 v) {
        return Turned(Turned(Turned(v, Axis::kX, roll), Axis::kY, -pitch), Axis::kZ, yaw);
    };
    return {turned({1, 0, 0}), turned({0, 1, 0}), turned({0, 0, 1})};
}

// `up` must not be parallel to `forward`, or their cross product has no direction.
Rotation Facing(Vec3 forward, Vec3 up) {
    const Vec3 left = Unit(vec_Cross(up, forward));
    return {Unit(forward), left, vec_Cross(Unit(forward), left)};
}

Mesh Frame::operator*(const Mesh& mesh) const {
    return mesh.WithEachCorner([&](Corner& corner) {
        corner.position = *this * corner.position;
        corner.normal = turn * corner.normal;
    });
}

Rotation Mix(const Rotation& a, const Rotation& b, float share_of_b) {
    const Quat whole = (a.Inverse() * b).AsQuat();
    // A quaternion and its negative are the same turn; taking w as positive keeps the angle within
    // 180 degrees.
    const Vec3 along = Vec3{whole.x, whole.y, whole.z} * (whole.w < 0 ? -1.0f : 1.0f);
    // Almost no turn means no usable axis.
    if (Length(along) < 1e-6f) return a;

    const Vec3 axis = Unit(along);
    const float angle = 2 * std::atan2(Length(along), std::abs(whole.w)) * share_of_b;
    const auto turned = [&](Vec3 v) {
        return v * std::cos(angle) + vec_Cross(axis, v) * std::sin(angle) +
               axis * (vec_Dot(axis, v) * (1 - std::cos(angle)));
    };
    return a * Rotation{turned({1, 0, 0}), turned({0, 1, 0}), turned({0, 0, 1})};
}

}  // namespace models
