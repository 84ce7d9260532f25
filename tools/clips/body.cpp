// tools/clips/body.cpp
#include "tools/clips/body.h"

#include <cmath>

namespace clips {
namespace {

constexpr float kAnkleHeight = kAnkle.z - kSoles;
constexpr Vec3 kHeel = {-0.075f, 0, -kAnkleHeight}, kToes = {0.185f, 0, -kAnkleHeight};  // from the ankle
constexpr Vec3 kEyes = kSkeleton[kPartHead].pivot + Vec3{0.1f, 0, 0.15f};                // as the game has them

constexpr struct {
    BodyPart part;
    Vec3 centre;
    float radius;
} kTouchingGround[] = {
    {kPartPelvis, {0, 0, -0.02f}, 0.115f},      {kPartChest, {0, 0, 0.4f}, 0.14f},
    {kPartHead, {0.01f, 0, 0.73f}, 0.105f},     {kPartLeftShin, kKnee, 0.065f},
    {kPartRightShin, Right(kKnee), 0.065f},     {kPartLeftFoot, kAnkle + kHeel, 0},
    {kPartRightFoot, Right(kAnkle + kHeel), 0}, {kPartLeftFoot, kAnkle + kToes, 0},
    {kPartRightFoot, Right(kAnkle + kToes), 0},
};

// Its three parts follow one another.
void PlaceLimb(Pose& pose, BodyPart last, Vec3 rest_bend, const Frame& end, Vec3 bend) {
    const BodyPart lower = kSkeleton[last].parent, upper = kSkeleton[lower].parent;
    const LimbAtRest rest = {kSkeleton[upper].pivot, kSkeleton[lower].pivot, kSkeleton[last].pivot, rest_bend};
    const Bend bent = BendLimb(rest, pose.Place(upper, rest.root), end.origin, bend);
    pose.parts[upper] = bent.upper;
    pose.parts[lower] = bent.lower;
    pose.parts[last] = end.turn;
}

Clip Sampled(int frames, bool loops, const std::function<Pose(float)>& pose_at, Vec3 velocity) {
    Clip clip = {.loops = loops};
    for (int frame = 0; frame <= frames; ++frame) {
        const Pose pose = pose_at(static_cast<float>(loops ? frame % frames : frame) / static_cast<float>(frames));
        ClipFrame& made = clip.frames.emplace_back();
        for (const Rotation& part : pose.parts) made.bones.push_back({.turn = part});
        made.velocity = velocity;
        made.height = pose.height;
        made.eye_height = pose.height + pose.Place(kPartHead, kEyes).z;
    }
    return clip;
}

}  // namespace

Limb Mix(const Limb& a, const Limb& b, float share) { return {Mix(a.end, b.end, share), Mix(a.bend, b.bend, share)}; }

Arms Mix(const Arms& a, const Arms& b, float share) {
    return {Mix(a.left, b.left, share), Mix(a.right, b.right, share), Mix(a.shoulders, b.shoulders, share),
            Mix(a.neck, b.neck, share), Mix(a.head, b.head, share)};
}

Stance Mix(const Stance& a, const Stance& b, float share) {
    return {Mix(a.height, b.height, share),     Mix(a.pelvis, b.pelvis, share),       Mix(a.chest, b.chest, share),
            Mix(a.left_leg, b.left_leg, share), Mix(a.right_leg, b.right_leg, share), Mix(a.arms, b.arms, share)};
}

Vec3 Pose::Place(BodyPart part, Vec3 at_rest) const {
    const Joint& joint = kSkeleton[part];
    return (part == kPartPelvis ? Vec3{} : Place(joint.parent, joint.pivot)) + parts[part] * (at_rest - joint.pivot);
}

Pose Pose::Turned(const Rotation& whole) const {
    Pose turned = *this;
    for (Rotation& part : turned.parts) part = whole * part;
    return turned;
}

Pose Pose::Grounded() const {
    Pose grounded = {0, parts};
    for (const auto& ball : kTouchingGround) {
        grounded.height = std::max(grounded.height, ball.radius - Place(ball.part, ball.centre).z);
    }
    return grounded;
}

Pose Solve(const Stance& stance) {
    const Arms& arms = stance.arms;
    Pose pose = {.height = stance.height};
    pose.parts[kPartPelvis] = stance.pelvis;
    pose.parts[kPartSpine] = Mix(stance.pelvis, stance.chest, 0.55f);
    pose.parts[kPartChest] = stance.chest;
    pose.parts[kPartLeftCollar] = pose.parts[kPartRightCollar] = arms.shoulders;
    pose.parts[kPartNeck] = arms.neck;
    pose.parts[kPartHead] = arms.head;

    const Frame ground = {{0, 0, -stance.height}}, collars = {pose.Place(kPartChest, {0, 0, kCollar.z})};
    const Frame wrist = GripFromWrist().Inverse();
    PlaceLimb(pose, kPartLeftFoot, {1, 0, 0}, ground * stance.left_leg.end, stance.left_leg.bend);
    PlaceLimb(pose, kPartRightFoot, {1, 0, 0}, ground * stance.right_leg.end, stance.right_leg.bend);
    PlaceLimb(pose, kPartLeftHand, {-1, 0, 0}, collars * arms.left.end * wrist.Mirrored(), arms.left.bend);
    PlaceLimb(pose, kPartRightHand, {-1, 0, 0}, collars * arms.right.end * wrist, arms.right.bend);
    return pose;
}

Limb FootAt(Vec3 place, float yaw, float pitch) {
    const Vec3 edge = pitch > 0 ? kHeel : kToes;
    const Rotation turn = Angles(yaw, pitch);
    return {{place + Vec3{0, 0, kAnkleHeight} + Angles(yaw) * edge - turn * edge, turn}, Angles(yaw, 10).forward};
}

Bend BendLimb(const LimbAtRest& rest, Vec3 root, Vec3 end, Vec3 bend) {
    const float upper = Length(rest.joint - rest.root), lower = Length(rest.end - rest.joint);
    const float span = std::clamp(Length(end - root), std::abs(upper - lower) + 0.01f, upper + lower - 1e-4f);
    const float to_joint = (span * span + upper * upper - lower * lower) / (2 * span);

    const Rotation line = Facing(end - root, bend);
    const Vec3 joint = line * Vec3{to_joint, 0, std::sqrt(std::max(upper * upper - to_joint * to_joint, 0.0f))};
    const Vec3 rest_hinge = Facing(rest.end - rest.root, rest.bend).left;
    const auto turn = [&](Vec3 from, Vec3 to) { return Facing(to, line.left) * Facing(from, rest_hinge).Inverse(); };
    return {turn(rest.joint - rest.root, joint), turn(rest.end - rest.joint, line.forward * span - joint),
            root + joint};
}

Clip Looped(int frames, const std::function<Pose(float)>& pose_at, Vec3 velocity) {
    return Sampled(frames, true, pose_at, velocity);
}

Clip Once(int frames, const std::function<Pose(float)>& pose_at, Vec3 velocity) {
    return Sampled(frames, false, pose_at, velocity);
}

}  // namespace clips
