// tools/clips/deaths.cpp
//
// A death is posed as if he stayed upright, and tipped over as a whole. He ends on his face or on his back, with limbs
// and weapon flat on the ground.
#include <cmath>

#include "tools/clips/moves.h"

namespace clips {
namespace {

struct Manner {
    int frames;
    float jolt;        // degrees by which the hit bends him, the way he will fall
    float buckle;      // how far his knees let him down before he tips
    float stoop;       // degrees, meanwhile
    float tips_at;     // the time at which he loses his balance
    float flight;      // metres a second
    float arm_spread;  // as he lies: 0 along his sides, 1 over his head
};

constexpr Manner MannerOf(Fall fall) {
    switch (fall) {
        case Fall::kKnockedOver: return {32, 22, 0.22f, 8, 0.08f, 0, 0.55f};
        case Fall::kCrumples: return {28, 14, 0.48f, 20, 0.2f, 0, 0.1f};
        case Fall::kDoublesUp: return {48, 6, 0.42f, 45, 0.42f, 0, 0.3f};
        case Fall::kLosesLeg: return {38, -12, 0.4f, 25, 0.22f, 0, 0.95f};
        case Fall::kBlownAway: return {32, 30, 0.25f, 0, 0, 3, 0.8f};
    }
    return {};
}

constexpr float kLandsAt = 0.8f;

// Turns his up axis towards a heading.
Rotation Tipped(float heading, float degrees) { return Angles(heading, -degrees) * Angles(-heading); }

// `ground` is 1 when it lies before him and -1 when behind.
Limb SprawledRightArm(float ground, float spread) {
    const Vec3 outwards = Turned({0, 0, -1}, Axis::kX, -Mix(22.0f, 140.0f, spread));
    const Vec3 place = Vec3{0.085f * ground, -kShoulder.y, 0} + outwards * 0.52f;
    const Vec3 towards_head = vec_Cross(outwards, {1, 0, 0});
    return {{place, Facing(outwards, towards_head)},
            Vec3{0.35f * ground, 0, 0} - towards_head * (spread < 0.4f ? -1.0f : 1.0f)};
}

Stance Sprawled(float ground, float spread) {
    const auto leg = [&](float out, float up, float side) {
        const Rotation foot = ground > 0 ? Angles(72 * side, -35) : Angles(40 * side, -30);
        return Limb{{{0.04f * ground, out * side, up}, foot}, {ground > 0 ? 0.12f : 0.45f, side, 0}};
    };
    const Arms arms = {SprawledRightArm(ground, 1 - spread).Mirrored(),
                       SprawledRightArm(ground, spread),
                       {},
                       Angles(25, -6 * ground),
                       Angles(ground > 0 ? 75.0f : 40.0f, -6 * ground)};
    return {
        0.95f, {}, Angles(0, 3 * ground), leg(0.2f + 0.1f * spread, 0.11f, 1), leg(0.2f, 0.26f - 0.14f * spread, -1),
        arms};
}

Stance Jolted(const Manner& manner, float heading, const Arms& arms) {
    Stance stance = Standing(Shifted(arms, {{-0.05f, -0.04f, 0.02f}, Angles(-15, 12)}));
    stance.height -= 0.05f;
    stance.chest = Tipped(heading, manner.jolt) * stance.chest;
    stance.arms.neck = stance.arms.head = Tipped(heading, 1.4f * std::abs(manner.jolt));
    stance.arms.left = {{{0.25f, 0.32f, -0.12f}, Angles(10, 20)}, {-0.5f, 0.6f, -1}};
    return stance;
}

Stance Buckled(const Manner& manner) {
    Arms arms = BothHands({{{0.22f, -0.34f, -0.4f}, Angles(-25, -45)}, {-1, -0.6f, 0}});
    if (manner.stoop > 40) arms.left = {{{0.02f, 0.02f, -0.36f}, Angles(-80, -10)}, {0, 1, -0.3f}};  // on the wound
    arms.neck = arms.head = Angles(10, -manner.stoop - 15);
    return {0.94f - manner.buckle,
            Angles(-8, -0.4f * manner.stoop),
            Angles(-5, -manner.stoop),
            FootAt({0.08f, 0.14f, 0}, 5, -10),
            FootAt({-0.14f, -0.14f, 0}, -20, -35),
            arms};
}

Vec3 FeetOf(const Pose& pose) {
    return (pose.Place(kPartLeftFoot, kAnkle) + pose.Place(kPartRightFoot, Right(kAnkle))) * 0.5f;
}

}  // namespace

Clip Dying(Fall fall, float heading, const Arms& arms) {
    const Manner manner = MannerOf(fall);

    // Sideways he turns as he goes, so that he lands on his face to the left and on his back to the right.
    const Vec3 way = Angles(heading).forward;
    const float ground = way.x + way.y > 0 ? 1.0f : -1.0f;
    const float twist = std::remainder(heading + (ground > 0 ? 0.0f : 180.0f), 360.0f);
    const Stance sprawled = Sprawled(ground, manner.arm_spread);

    const auto pose_at = [&](float time) {
        const Stance stance = Keyed<Stance>(time, {{0, Standing(arms)},
                                                   {0.12f, Jolted(manner, heading, arms)},
                                                   {0.3f + 0.5f * manner.tips_at, Buckled(manner)},
                                                   {0.9f, sprawled}});
        const float fallen = std::clamp((time - manner.tips_at) / (kLandsAt - manner.tips_at), 0.0f, 1.0f);
        const float bounce = time > kLandsAt ? 3 * Sine((time - kLandsAt) / (1 - kLandsAt) / 2) : 0;
        const float tipped = 90 * std::pow(fallen, manner.flight > 0 ? 1.1f : 2.0f) - bounce;
        Pose pose =
            Solve(stance).Turned(Tipped(heading, tipped) * Angles(twist * SmoothStep(0, 0.9f, fallen))).Grounded();
        pose.height += 0.14f * manner.flight * Sine(fallen / 2);
        return pose;
    };

    // His feet stay where they stood, unless a blast has taken them off the ground.
    Clip clip = Once(manner.frames, pose_at);
    const float step = 1.0f / static_cast<float>(manner.frames);
    for (int frame = 0; frame < manner.frames; ++frame) {
        const float time = step * static_cast<float>(frame);
        Vec3 moved = (FeetOf(pose_at(time)) - FeetOf(pose_at(time + step))) * (1 - SmoothStep(0.6f, kLandsAt, time));
        moved.z = clip.frames[frame + 1].height - clip.frames[frame].height;
        clip.frames[frame].velocity =
            moved * (1 / kFrameSeconds) + way * (manner.flight * (1 - SmoothStep(0.6f, 0.95f, time)));
    }
    return clip;
}

// Face down, with his limbs hanging.
Clip Drowning() {
    Stance limp = Sprawled(1, 0.5f);
    limp.arms = Shifted(limp.arms, {{0.25f, 0, 0}});
    limp.left_leg.end.origin.x = limp.right_leg.end.origin.x = 0.3f;
    return Once(48, [&](float time) {
        Pose pose = Solve(Mix(Buckled(MannerOf(Fall::kKnockedOver)), limp, SmoothStep(0, 1, time)));
        pose = pose.Turned(Tipped(0, Mix(40.0f, 84.0f, SmoothStep(0, 1, time))));
        pose.height = 0.2f;
        return pose;
    });
}

// The game lays his eyes into the hand of who drags him: that is how high his trunk must rise from the ground.
Clip Dragged() {
    const Limb leg = FootAt({0.88f, 0.16f, 0}, 20, 50);
    Arms arms = BothHands({{{0.1f, -0.42f, -0.36f}, Angles(-30, -10)}, {-1, -0.5f, 0}});
    arms.neck = Angles(0, 30);
    arms.head = Angles(20, 10);
    return Looped(2, [&](float) { return Solve({0.12f, Angles(0, 72), Angles(0, 50), leg, leg.Mirrored(), arms}); });
}

}  // namespace clips
