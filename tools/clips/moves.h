// tools/clips/moves.h
//
// The soldiers' clips. A heading is in degrees to the left of straight ahead; `arms` is what he does with his weapon
// meanwhile.
#pragma once

#include "tools/clips/holds.h"

namespace clips {

// On the spot (tools/clips/postures.cpp)

Stance Standing(const Arms& arms);
Stance Kneeling(const Arms& arms);
Stance LyingProne(const Arms& arms);
Stance Stooping(const Arms& arms);  // as low as in kSneak

Clip Breathing(const Stance& stance);
Clip LookingAbout(const Stance& stance);
Clip Gesture(int frames, Arms (*arms_at)(float time));  // standing
Clip Firing(const Arms& aimed, std::initializer_list<int> shot_frames, AnimMarker shot = AnimMarker::kFireMain,
            Stance (*posture)(const Arms&) = Standing);
Clip Dazed(const Arms& at_ease);  // by a flash

Clip Leaping(const Arms& arms);
Clip Falling(const Arms& arms);
Clip UnderCanopy();
Clip OnRope();

Stance Seated(const Arms& arms);
Stance Driving();
Stance Astride();
Stance AtMountedGun();

// On the move (tools/clips/gaits.cpp)

struct Gait {
    float speed;  // metres a second
    int frames, cycles;
    float duty;  // the share of a cycle for which a foot is on the ground
    float height, bob;
    float lean;  // degrees
    float lift;  // of a foot
};
inline constexpr Gait kWalk = {1.5f, 32, 1, 0.55f, 0.895f, 0.012f, 5, 0.07f};
inline constexpr Gait kJog = {3, 64, 3, 0.36f, 0.885f, -0.012f, 10, 0.17f};
inline constexpr Gait kLadenRun = {3.7f, 64, 3, 0.32f, 0.88f, -0.014f, 14, 0.22f};
inline constexpr Gait kRun = {4.5f, 64, 3, 0.28f, 0.875f, -0.016f, 16, 0.3f};
inline constexpr Gait kSneak = {0.9f, 32, 1, 0.62f, 0.62f, 0.008f, 36, 0.06f};

Clip Walking(const Gait& gait, float heading, const Arms& arms);
Clip Crawling(float heading, const Arms& arms);
Clip RollingOver(float heading, const Arms& arms);  // to the left or to the right
Clip Climbing(int frames, float speed);             // upwards
Clip TreadingWater();
Clip Swimming(float heading);

// Dying (tools/clips/deaths.cpp)

enum class Fall { kKnockedOver, kCrumples, kDoublesUp, kLosesLeg, kBlownAway };

Clip Dying(Fall fall, float heading, const Arms& arms);  // the way in which he falls
Clip Drowning();
Clip Dragged();  // by the collar, half upright

}  // namespace clips
