// tools/clips/postures.cpp
#include <cmath>

#include "tools/clips/moves.h"

namespace clips {
namespace {

constexpr float kStandingHeight = 0.94f;

// A leg that touches nothing, from under the pelvis of a standing man.
Limb Dangling(Vec3 ankle, float pitch = -30) { return {{ankle, Angles(0, pitch)}, {1, ankle.y, 0.3f}}; }

Stance InTheAir(const Arms& arms, float stride) {
    return {kStandingHeight,
            Angles(-10),
            Angles(-22, -8),
            Dangling({0.12f + stride, 0.14f, 0.3f}, -15),
            Dangling({-0.22f - stride, -0.14f, 0.26f}, -45),
            arms};
}

Stance Hanging(const Arms& arms, float swing) {
    return {kStandingHeight,
            Angles(0, 8),
            Angles(0, 2),
            Dangling({0.14f + swing, 0.09f, 0.14f}),
            Dangling({0.06f - swing, -0.09f, 0.13f}),
            arms};
}

}  // namespace

Stance Standing(const Arms& arms) {
    return {kStandingHeight,
            Angles(-20),
            Angles(-25, -4),
            FootAt({0.11f, 0.13f, 0}, 0),
            FootAt({-0.13f, -0.14f, 0}, -38),
            arms};
}

Stance Kneeling(const Arms& arms) {
    Limb kneeling = FootAt({-0.3f, -0.09f, 0}, -25, -68);
    kneeling.bend = {1, -0.55f, -0.5f};
    return {0.46f, Angles(-22, -6), Angles(-25, -24), FootAt({0.3f, 0.13f, 0}, -5), kneeling, arms};
}

Stance Stooping(const Arms& arms) {
    return {0.62f, Angles(0, -18), Angles(0, -36), FootAt({0.06f, 0.14f, 0}, 8), FootAt({-0.18f, -0.14f, 0}, -20, -20),
            arms};
}

// On his elbows, with the weapon at the shoulder.
Stance LyingProne(const Arms& arms) {
    const Limb leg = {{{-0.82f, 0.26f, 0.085f}, Facing({-0.45f, 0.85f, -0.2f}, {1, 0.4f, 0})}, {0, 1, -0.3f}};
    Stance stance = {0.135f, Angles(0, -88), Angles(0, -58), leg, leg.Mirrored(), arms};
    stance.arms = Shifted(arms, {{0, 0, -0.03f - arms.right.end.origin.z}});
    stance.arms.shoulders = Angles(-22);
    stance.arms.left.bend = {0, 0.25f, -1};
    stance.arms.right.bend = {0, -0.75f, -1};
    stance.arms.neck = Angles(0, -38);
    stance.arms.head = {};
    return stance;
}

// A player's eye is in this head, so the trunk keeps nearly still.
Clip Breathing(const Stance& stance) {
    return Looped(96, [&](float time) {
        Stance now = stance;
        now.arms = Shifted(stance.arms, {{0.002f * Sine(time + 0.2f), 0, 0.005f * Sine(time)}});
        now.arms.shoulders = stance.arms.shoulders * Angles(0.8f * Sine(time));
        return Solve(now);
    });
}

Clip LookingAbout(const Stance& stance) {
    return Looped(160, [&](float time) {
        const float look =
            Keyed<float>(time, {{0.1f, 0}, {0.22f, 35}, {0.4f, 38}, {0.56f, -40}, {0.74f, -36}, {0.86f, 0}});
        Stance now = stance;
        now.chest = Angles(look * 0.15f) * stance.chest;
        now.arms = Shifted(stance.arms, {{0, 0, 0.005f * Sine(2 * time)}, Angles(look * 0.15f)});
        now.arms.shoulders = Angles(look * 0.15f) * stance.arms.shoulders;
        now.arms.neck = Angles(look * 0.5f) * stance.arms.neck;
        now.arms.head = Angles(look);
        return Solve(now);
    });
}

Clip Gesture(int frames, Arms (*arms_at)(float)) {
    return Once(frames, [&](float time) { return Solve(Standing(arms_at(time))); });
}

Clip Firing(const Arms& aimed, std::initializer_list<int> shot_frames, AnimMarker shot,
            Stance (*posture)(const Arms&)) {
    constexpr int kFrames = 32;
    const auto pose_at = [&](float time) {
        float kick = 0;
        for (const int shot : shot_frames) {
            const float since = time * kFrames - static_cast<float>(shot);
            if (since > 0) kick += std::exp((1 - since) * 0.5f);
        }
        Stance stance = posture(Shifted(aimed, {{-0.03f * kick, 0, 0}, Angles(0, 2.5f * kick)}));
        stance.chest = Angles(-2 * kick, 2 * kick) * stance.chest;
        return Solve(stance);
    };
    // At close range one attack follows another, and an action that is asked for again does not start anew.
    return Looped(kFrames, pose_at).Marked(shot, shot_frames);
}

// One hand before his eyes, and unsteady on his feet.
Clip Dazed(const Arms& at_ease) {
    Stance bent = Standing(at_ease);
    bent.height -= 0.07f;
    bent.arms.left = AtTheEyes().left;
    bent.arms.neck = bent.arms.head = Angles(0, -14);
    return Looped(80, [&](float time) {
        Stance now = bent;
        now.chest = Angles(10 * Sine(time), 5 * Sine(2 * time) - 28) * bent.chest;
        return Solve(now);
    });
}

Clip Leaping(const Arms& arms) {
    Stance pushing = Standing(arms);
    pushing.right_leg = FootAt({-0.2f, -0.13f, 0}, -15, -40);
    return Once(8, [&](float time) { return Solve(Keyed<Stance>(time, {{0, pushing}, {1, InTheAir(arms, 0)}})); });
}

Clip Falling(const Arms& arms) {
    return Looped(32, [&](float time) { return Solve(InTheAir(arms, 0.06f * Sine(time))); });
}

Clip UnderCanopy() {
    const Arms on_risers = BothHands({{{0.08f, -0.32f, 0.3f}, Angles(0, 75)}, {0.6f, -1, -0.3f}});
    return Looped(64, [&](float time) { return Solve(Hanging(on_risers, 0.06f * Sine(time))); });
}

Clip OnRope() {
    Arms on_rope = BothHands({{{0.2f, -0.01f, 0.02f}, Angles(40, 30)}, {0, -1, -0.7f}});
    on_rope.left.end.origin.z += 0.25f;
    on_rope.head = Angles(0, -20);
    return Looped(32, [&](float time) { return Solve(Hanging(on_rope, 0.02f * Sine(time))); });
}

Stance Seated(const Arms& arms) {
    const Limb leg = FootAt({0.55f, 0.14f, 0}, 8, 12);
    return {0.42f, Angles(0, 12), Angles(-12, 2), leg, leg.Mirrored(), arms};
}

Stance Driving() {
    Stance stance = Seated(BothHands({{{0.46f, -0.16f, -0.14f}, Angles(10, 15, -20)}, {-0.2f, -0.5f, -1}}));
    stance.chest = {};
    return stance;
}

Stance Astride() {
    const Limb leg = FootAt({0.02f, 0.28f, 0}, 18, -10);
    const Arms on_bars = BothHands({{{0.42f, -0.3f, -0.25f}, Angles(0, -10, -80)}, {-0.5f, -1, -0.3f}});
    return {0.66f, Angles(0, -8), Angles(0, -26), leg, leg.Mirrored(), on_bars};
}

Stance AtMountedGun() {
    const Arms on_grips = BothHands({{{0.38f, -0.09f, -0.14f}}, {-0.3f, -0.7f, -1}});
    return {0.91f, Angles(-8), Angles(0, -10), FootAt({0.14f, 0.18f, 0}, 8), FootAt({-0.2f, -0.18f, 0}, -25), on_grips};
}

}  // namespace clips
