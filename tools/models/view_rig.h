// tools/models/view_rig.h
//
// The bones that all first-person weapons and the avatars' arms share: the game draws the arms with the weapon's
// matrices. Every bone hangs on the first, which never moves, and turns about the origin; so a clip's frame for a bone
// is simply where it takes that part from its place in the model.
#pragma once

#include "tools/models/model_plan.h"
#include "tools/models/rotation.h"

namespace models {

// A weapon's shape adds its pieces to part 0 unless they move on their own.
enum ViewBone {
    kViewRoot,
    kViewWeapon,
    kViewMagazine,
    kViewBolt,
    kViewCover,
    kViewRightHand,  // each hand is followed by its fingers and its forearm
    kViewLeftHand = kViewRightHand + 3,
    kViewBoneCount = kViewLeftHand + 3,
};
inline constexpr int kFingersAfterHand = 1, kForearmAfterHand = 2;

// In the frame of the right hand's grip (tools/models/body_frame.h). The fingers open about the knuckles' z axis.
inline constexpr Vec3 kViewWrist = {-0.075f, -0.03f, -0.022f}, kViewKnuckles = {0.012f, -0.031f, 0};

// The grips of the arms as they are modelled: on a rifle. A weapon without clips shows them so.
inline Frame RightHandAtRest() { return {{-0.004f, 0, -0.004f}, Angles(0, -17)}; }
inline Frame LeftHandAtRest() { return {{0.3f, 0, 0.056f}, Facing({0.25f, -0.92f, 0.3f}, {1, 0, 0})}; }

// Where the forearms come from, out of the picture.
inline constexpr Vec3 kViewRightElbow = {-0.42f, -0.15f, -0.2f}, kViewLeftElbow = {-0.04f, 0.24f, -0.3f};

// Its origin is in the wrist, and x runs to the elbow, which hangs lower as far as the wrist bends.
inline Frame ForearmOf(const Frame& grip, bool is_left, Vec3 elbow) {
    constexpr float kCosine = 0.5f, kSine = 0.866f;  // of the most that a wrist bends
    const auto in_hand = [&](Vec3 right) { return grip * Vec3{right.x, is_left ? -right.y : right.y, right.z}; };
    const Vec3 wrist = in_hand(kViewWrist), straight = Unit(wrist - in_hand(kViewKnuckles));
    elbow.z = std::min(elbow.z, wrist.z - 0.12f);
    Vec3 forearm = Unit(elbow - wrist);
    const float along = vec_Dot(forearm, straight);
    if (along < kCosine) forearm = straight * kCosine + Unit(forearm - straight * along) * kSine;
    return {wrist, Facing(forearm, {0, is_left ? -1.0f : 1.0f, 1})};
}

// A plan with these bones and one level.
ModelPlan ViewPlan(std::string_view name);

}  // namespace models
