// tools/clips/body.h
//
// Posing a soldier. A stance says where his hands and feet are, and knees and elbows follow from that; a pose is the
// result, a rotation for each part. His pelvis stands over the origin.
#pragma once

#include <functional>

#include "tools/clips/clip.h"
#include "tools/models/body_frame.h"

namespace clips {

// A hand's grip or a foot's ankle, and the way in which its elbow or knee points. Out of reach, the limb is straight.
struct Limb {
    Frame end;
    Vec3 bend;

    Limb Mirrored() const { return {end.Mirrored(), Right(bend)}; }
};

// What an upper layer may take over. The hands are placed from the point between the collars, in level axes, so that
// they hold the same weapon whatever the trunk does.
struct Arms {
    Limb left, right;
    Rotation shoulders = {}, neck = {}, head = {};
};

struct Stance {
    float height;  // of the pelvis
    Rotation pelvis, chest;
    Limb left_leg, right_leg;  // from the ground
    Arms arms;
};

Limb Mix(const Limb& a, const Limb& b, float share_of_b);
Arms Mix(const Arms& a, const Arms& b, float share_of_b);
Stance Mix(const Stance& a, const Stance& b, float share_of_b);
using models::Mix;

struct Pose {
    float height;
    std::array<Rotation, kBodyPartCount> parts;

    // Where a point of a part, given as it lies at rest, is now: from the pelvis.
    Vec3 Place(BodyPart part, Vec3 at_rest) const;

    Pose Turned(const Rotation& whole) const;
    Pose Grounded() const;  // at the height at which trunk, head or legs touch the ground
};

Pose Solve(const Stance& stance);

// A foot whose sole, when flat, has its ankle over `place`. It tips up about the heel and down about the toes.
Limb FootAt(Vec3 place, float yaw, float pitch = 0);

// The two halves of a limb, turned from their rest so that it runs from `root` to `end`.
struct Bend {
    Rotation upper, lower;
    Vec3 joint;
};
struct LimbAtRest {
    Vec3 root, joint, end, bend;
};
Bend BendLimb(const LimbAtRest& rest, Vec3 root, Vec3 end, Vec3 bend);

// A clip of the poses from time 0 to 1.
Clip Looped(int frames, const std::function<Pose(float)>& pose_at, Vec3 velocity = {});
Clip Once(int frames, const std::function<Pose(float)>& pose_at, Vec3 velocity = {});

}  // namespace clips
