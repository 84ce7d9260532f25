// tools/models/rotation.h
//
// Orientations and frames for recipes, in the axes of tools/models/mesh.h. `a * b` turns by b first, and in a's frame.
#pragma once

#include "tools/models/mesh.h"
#include "tools/picture.h"

namespace models {

// Where it takes the three axes.
struct Rotation {
    Vec3 forward = {1, 0, 0}, left = {0, 1, 0}, up = {0, 0, 1};

    Vec3 operator*(Vec3 v) const { return forward * v.x + left * v.y + up * v.z; }
    Rotation operator*(const Rotation& first) const {
        return {*this * first.forward, *this * first.left, *this * first.up};
    }
    Rotation Inverse() const;
    Rotation Mirrored() const;  // left for right
    Quat AsQuat() const;
};

// Degrees: to the left, nose up, right side down. The roll comes first.
Rotation Angles(float yaw, float pitch = 0, float roll = 0);

// Its up axis is as near to `up` as it can be.
Rotation Facing(Vec3 forward, Vec3 up);

struct Frame {
    Vec3 origin = {};
    Rotation turn = {};

    Vec3 operator*(Vec3 point) const { return origin + turn * point; }
    Frame operator*(const Frame& inner) const { return {*this * inner.origin, turn * inner.turn}; }
    Mesh operator*(const Mesh& mesh) const;
    Frame Inverse() const { return {turn.Inverse() * -origin, turn.Inverse()}; }
    Frame Mirrored() const { return {{origin.x, -origin.y, origin.z}, turn.Mirrored()}; }
};

using ::Mix;
Rotation Mix(const Rotation& a, const Rotation& b, float share_of_b);  // the shorter way round
inline Frame Mix(const Frame& a, const Frame& b, float share_of_b) {
    return {Mix(a.origin, b.origin, share_of_b), Mix(a.turn, b.turn, share_of_b)};
}

}  // namespace models
