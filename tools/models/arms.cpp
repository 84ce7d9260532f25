// tools/models/arms.cpp
//
// A player's own arms, as he sees them: gloves and sleeves. The right one is shaped, and the left is its mirror image.
#include "tools/models/gun_parts.h"
#include "tools/models/hands.h"
#include "tools/models/recipes.h"
#include "tools/models/view_rig.h"

namespace models {
namespace {

Mesh KnuckleGuard() {
    Mesh guard;
    for (int i = 0; i < 4; ++i) {
        const float z = 0.014f - 0.0195f * static_cast<float>(i);
        guard += Ellipsoid({-0.004f - 0.001f * static_cast<float>(i), -0.0425f, z}, {0.0135f, 0.0065f, 0.0088f}, 10);
    }
    return guard;
}

// From the wrist along x, with folds.
Mesh Sleeve() {
    return Turning({{0, 0.035f},
                    {0.033f, 0.035f},
                    {0.039f, 0.045f},
                    {0.039f, 0.07f},
                    {0.036f, 0.075f},
                    {0.044f, 0.1f},
                    {0.042f, 0.125f},
                    {0.049f, 0.16f},
                    {0.047f, 0.19f},
                    {0.054f, 0.25f},
                    {0.058f, 0.65f},
                    {0, 0.65f}},
                   16, {});
}

void AddArm(Level& level, const Paint& cloth, bool is_left) {
    const Frame grip = is_left ? LeftHandAtRest() : RightHandAtRest();
    const Frame forearm = ForearmOf(grip, is_left, is_left ? kViewLeftElbow : kViewRightElbow);
    const int hand = is_left ? kViewLeftHand : kViewRightHand;
    const auto in_place = [&](const Mesh& right) { return grip * (is_left ? right.Mirrored() : right); };
    const Mesh thumb = Thumb(is_left ? ThumbPlace::kAlongWeapon : ThumbPlace::kRoundGrip, kCloseUpFingerSides);
    const Mesh fingers = Fingers(is_left ? FirstFinger::kOnGrip : FirstFinger::kOnTrigger, kCloseUpFingerSides);
    const auto [inside, back] = Palm(16).Split([](Vec3, Vec3 normal) { return normal.y > 0.5f; });
    level.Add(kGlove, in_place(inside), hand);
    level.Add(kGloveCloth, in_place(back + thumb), hand);
    level.Add(kGloveCloth, in_place(fingers), hand + kFingersAfterHand);
    level.Add(kRubber, in_place(KnuckleGuard()), hand);
    const Mesh cuff = Turning({{0.022f, -0.017f}, {0.0275f, -0.008f}, {0.0295f, 0.002f}, {0.031f, 0.04f}}, 16, {});
    level.Add(kLeather, forearm * cuff, hand + kForearmAfterHand);

    // The pattern runs round it and along it; finer than on a body, as it is seen from close by.
    level.Add(cloth, {}, hand + kForearmAfterHand);
    level.pieces.back().mesh =
        forearm * Sleeve().WithEachCorner([](Corner& corner) { corner.uv.v = corner.position.x / 0.35f; });
}

ModelPlan Arms(std::string_view name, const Paint& cloth) {
    ModelPlan arms = ViewPlan(name);
    for (const bool is_left : {false, true}) AddArm(arms.levels.front(), cloth, is_left);
    return arms;
}

}  // namespace

ModelPlan ViewPlan(std::string_view name) {
    ModelPlan plan(name, "ewpn");
    plan.parts.resize(kViewBoneCount);
    plan.AddLevels({0});
    return plan;
}

ModelPlan GuardArms() { return Arms("guardarms", kWoodlandCloth); }

ModelPlan RaiderArms() { return Arms("raiderarms", kSlateCloth); }

}  // namespace models
