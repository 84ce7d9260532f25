// tools/clips/gaits.cpp
//
// Whatever bears his weight goes back under him exactly as fast as the clip moves him on, so that it does not slide.
#include <cmath>

#include "tools/clips/moves.h"

namespace clips {
namespace {

constexpr float kCrawlSpeed = 0.5f, kRollSpeed = 0.95f, kSwimSpeed = 1;
constexpr float kSwimmingHeight = 0.6f;  // he stands up where the water is shallower than this

struct Step {
    float along;  // the way, from where the foot would rest
    float lift;   // 0 to 1
};

// One foot or hand, which is set down at phase 0. `stride` is how far the body goes in a cycle.
Step StepAt(float phase, float stride, float duty, float share_ahead = 0.5f) {
    phase -= std::floor(phase);
    const float ahead = stride * duty * share_ahead;
    if (phase <= duty) return {ahead - stride * phase, 0};

    // It leaves and meets the ground while it is still going back.
    const float swing = (phase - duty) / (1 - duty);
    const float drift = -0.55f * stride * (1 - duty) * swing * (1 - swing) * (1 - 2 * swing);
    return {Mix(ahead - stride * duty, ahead, SmoothStep(0, 1, swing)) + drift, Sine(std::pow(swing, 0.75f) / 2)};
}

// Hips and feet turn some of the way into the line of the walk, forwards or backwards.
float HipYaw(float heading) {
    heading = std::remainder(heading, 360.0f);
    return 0.7f * (std::abs(heading) <= 91 ? heading : std::remainder(heading + 180, 360.0f));
}

Limb WalkingLeg(const Gait& gait, float heading, float phase, float side) {
    const float stride = gait.speed * kFrameSeconds * static_cast<float>(gait.frames) / static_cast<float>(gait.cycles);
    const Rotation hips = Angles(HipYaw(heading));
    const Vec3 way = Angles(heading).forward;
    const bool backwards = vec_Dot(way, hips.forward) < 0;
    const Step step = StepAt(phase, stride, gait.duty, backwards ? 0.6f : 0.4f);

    const Vec3 place = hips.left * (0.1f * side) + way * step.along;
    const float ahead = vec_Dot(place, hips.forward);
    const float pitch = 14 * SmoothStep(0.15f, 0.36f, ahead) - 46 * SmoothStep(0.06f, 0.52f, -ahead) -
                        120 * gait.lift * step.lift * SmoothStep(-0.3f, 0.2f, -ahead);
    return FootAt(place + Vec3{0, 0, gait.lift * step.lift}, HipYaw(heading) + 5 * side, pitch);
}

// On a ladder's rung, `reach` ahead of him.
Vec3 OnRung(Vec3 home, float phase, float stride) {
    const Step step = StepAt(phase, stride, 0.55f);
    return home + Vec3{-0.09f * step.lift, 0, step.along};
}

}  // namespace

Clip Walking(const Gait& gait, float heading, const Arms& arms) {
    const float effort = gait.speed / kRun.speed;
    const float forwards = Angles(heading).forward.x;
    const auto pose_at = [&](float time) {
        const float phase = time * static_cast<float>(gait.cycles);
        const float rise = Sine(2 * (phase - gait.duty / 2) + 0.25f);  // at its top when a foot is under him
        const float swing = Sine(phase + 0.25f);                       // when the left foot is ahead
        const float lean = gait.lean > kRun.lean ? gait.lean : gait.lean * forwards;
        Stance stance = {gait.height + gait.bob * rise,
                         Angles(HipYaw(heading) - 7 * swing * forwards, -0.5f * lean),
                         Angles(0, -lean) * Angles(-22 + 0.2f * HipYaw(heading) + 4 * effort * swing),
                         WalkingLeg(gait, heading, phase, 1),
                         WalkingLeg(gait, heading, phase + 0.5f, -1),
                         Shifted(arms, {Vec3{0.02f * swing, 0.03f * swing, 0.02f * Sine(2 * phase + 0.4f)} * effort})};
        stance.arms.shoulders = Angles(4 * effort * swing) * arms.shoulders;
        return Solve(stance);
    };

    Clip clip = Looped(gait.frames, pose_at, Angles(heading).forward * gait.speed);
    for (int step = 0; step < 2 * gait.cycles; ++step) {
        const AnimMarker foot = step % 2 == 0 ? AnimMarker::kLeftFoot : AnimMarker::kRightFoot;
        clip.frames[step * gait.frames / (2 * gait.cycles)].markers.Set(foot);
    }
    return clip;
}

Clip Crawling(float heading, const Arms& arms) {
    constexpr int kFrames = 32;
    const Vec3 way = Angles(heading).forward;
    const auto pose_at = [&](float time) {
        Stance stance = LyingProne(arms);
        for (const float side : {1.0f, -1.0f}) {
            const Step step = StepAt(time + (1 - side) / 4, kCrawlSpeed * kFrameSeconds * kFrames, 0.6f);
            Limb& leg = side > 0 ? stance.left_leg : stance.right_leg;
            leg.end.origin += Vec3{0.15f * std::abs(way.x) + 0.03f, 0, 0.03f * step.lift} + way * step.along;
            leg.bend = {0, side, -0.08f};
        }
        const float swing = Sine(time + 0.25f);
        stance.pelvis = Angles(-8 * swing, 0, 10 * swing) * stance.pelvis;
        stance.arms = Shifted(stance.arms, {way * (0.04f * Sine(2 * time)) + Vec3{0, 0.025f * swing, -0.03f}});
        stance.arms.shoulders = Angles(10 * swing) * stance.arms.shoulders;
        return Solve(stance);
    };
    return Looped(kFrames, pose_at, way * kCrawlSpeed).Marked(AnimMarker::kFirstSound, {0, kFrames / 2});
}

Clip RollingOver(float heading, const Arms& arms) {
    const Stance prone = LyingProne(arms);
    const Limb leg = {{{-0.85f, 0.08f, prone.height}, Angles(0, -140)}, {0, 0, -1}};
    Stance straight = {prone.height, Angles(0, -90), Angles(0, -88), leg, leg.Mirrored(), prone.arms};
    straight.arms = Shifted(prone.arms, {{-0.12f, 0.05f, -0.12f}});
    straight.arms.left.bend = straight.arms.right.bend = {-1, 0, -0.5f};
    straight.arms.neck = straight.arms.head = Angles(0, -70);

    const Vec3 way = Angles(heading).forward;
    const auto pose_at = [&](float time) {
        const Stance stance = Keyed<Stance>(time, {{0, prone}, {0.2f, straight}, {0.8f, straight}, {1, prone}});
        Pose pose = Solve(stance).Turned(Angles(0, 0, -360 * way.y * Mix(time, SmoothStep(0, 1, time), 0.6f)));
        pose.height += 0.07f * Sine(time / 2);
        return pose;
    };
    // His view turns round by itself meanwhile, in 64 ticks; with the key held he rolls on.
    return Looped(32, pose_at, way * kRollSpeed).Marked(AnimMarker::kFirstSound, {8});
}

Clip Climbing(int frames, float speed) {
    const float stride = speed * kFrameSeconds * static_cast<float>(frames);
    const auto pose_at = [&](float time) {
        const auto leg = [&](float phase, float side) {
            return Limb{{OnRung({0.2f, 0.11f * side, 0.42f}, phase, stride), Angles(6 * side, 8)},
                        {1, 0.45f * side, 0.3f}};
        };
        // The right hand has his weapon in it, and stays a rung lower: that would stand up beside his helmet.
        const auto hand = [&](float phase, float side) {
            const Vec3 rung = {0.29f, 0.19f * side, side > 0 ? 0.16f : -0.14f};
            return Limb{{OnRung(rung, phase, stride), Angles(0, 70, 50 * side)}, {-0.2f, side, -1}};
        };
        const Arms arms = {hand(time + 0.5f, 1),
                           hand(time, -1),
                           {},
                           {},
                           Angles(0, speed > 0   ? 15.0f
                                     : speed < 0 ? -15.0f
                                                 : 0.0f)};
        return Solve({0.95f, Angles(0, -4), Angles(0, -4), leg(time, 1), leg(time + 0.5f, -1), arms});
    };
    if (speed == 0) return Looped(frames, [&](float) { return pose_at(0); });
    return Looped(frames, pose_at, {0, 0, speed}).Marked(AnimMarker::kSecondSound, {0, frames / 2});
}

Clip TreadingWater() {
    return Looped(48, [](float time) {
        const auto leg = [&](float phase, float side) {
            const Vec3 ankle = {-0.2f + 0.15f * Sine(phase), 0.18f * side, -0.08f + 0.08f * Sine(phase + 0.25f)};
            return Limb{{ankle, Angles(15 * side, -45)}, {1, 0.4f * side, 0}};
        };
        const float sweep = Sine(time);
        Arms arms =
            BothHands({{{0.3f - 0.08f * sweep, -0.38f - 0.12f * sweep, -0.18f}, Angles(-20 - 25 * sweep, 0, -80)},
                       {-1, -0.6f, 0}});
        arms.neck = Angles(0, -20);
        return Solve({kSwimmingHeight, Angles(0, -30), Angles(0, -42), leg(time, 1), leg(time + 0.5f, -1), arms});
    });
}

// The breast stroke; backwards it runs the other way round.
Clip Swimming(float heading) {
    const Vec3 way = Angles(heading).forward;
    const auto hand = [](Vec3 place, float yaw) { return Limb{{place, Angles(yaw, 0, -85)}, {-0.6f, -1, -0.3f}}; };
    const auto leg = [](Vec3 ankle) { return Limb{{ankle, Angles(-15, -150)}, {0.2f, 0.8f, -1}}; };
    const auto pose_at = [&](float time) {
        if (way.x < -0.5f) time = 1 - time;
        const Limb reach = hand({0.56f, -0.08f, -0.08f}, 5), straight = leg({-0.83f, 0.09f, 0.36f});
        Arms arms = BothHands(Keyed<Limb>(time, {{0.1f, reach},
                                                 {0.4f, hand({0.25f, -0.55f, -0.16f}, -45)},
                                                 {0.62f, hand({0.14f, -0.1f, -0.24f}, 35)},
                                                 {0.9f, reach}}));
        arms.neck = Angles(0, -35);
        const Limb left = Keyed<Limb>(
            time,
            {{0.35f, straight}, {0.66f, leg({-0.42f, 0.2f, 0.5f})}, {0.82f, leg({-0.7f, 0.42f, 0.4f})}, {1, straight}});
        const Stance stance = {
            kSwimmingHeight, Angles(0, -74), Angles(0, -62 + 3 * Sine(time - 0.25f)), left, left.Mirrored(), arms};
        Pose pose = Solve(stance).Turned(Angles(35 * way.y));
        pose.parts[kPartHead] = {};
        return pose;
    };
    return Looped(64, pose_at, way * kSwimSpeed).Marked(AnimMarker::kLeftFoot, {16});
}

}  // namespace clips
