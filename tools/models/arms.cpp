// tools/models/arms.cpp
//
// A player's own arms, as he sees them: gloves and sleeves. The right one is shaped, and the left is its mirror image.
#include "tools/models/gun_parts.h"
#include "tools/models/recipes.h"
#include "tools/models/view_rig.h"

namespace models {
namespace {

constexpr int kSides = 12;

Mesh Finger(const std::vector<Vec3>& joints, float radius) {
    Mesh finger;
    for (size_t i = 0; i < joints.size(); ++i) {
        const float here = radius * (1 - 0.07f * static_cast<float>(i));
        finger += Ellipsoid(joints[i], Vec3{here, here, here} * 1.1f, 12);
        if (i > 0) finger += Tube(joints[i - 1], joints[i], here + 0.07f * radius, here, 8).Smooth();
    }
    return finger;
}

// Round a grip; the right hand's first finger lies on the trigger.
Mesh Fingers(bool on_trigger) {
    Mesh fingers;
    for (int i = 0; i < 4; ++i) {
        const float z = 0.014f - 0.0195f * static_cast<float>(i), short_by = i == 3 ? 0.005f : 0;
        const Vec3 knuckle = kViewKnuckles + Vec3{-short_by, 0, z};
        fingers += i == 0 && on_trigger
                       ? Finger({knuckle, {0.046f, -0.021f, 0.028f}, {0.06f, -0.004f, 0.033f}, {0.056f, 0.01f, 0.032f}},
                                0.0098f)
                       : Finger({knuckle,
                                 {0.037f - short_by, -0.006f, z},
                                 {0.028f - short_by, 0.02f, z},
                                 {0.008f, 0.027f - short_by, z}},
                                0.0102f - 0.2f * short_by);
    }
    return fingers;
}

Mesh Palm() {
    const auto across = [](Vec3 centre, float thickness, float width) {
        return Oval(centre, {0, thickness, width}, kSides, 2.6f);
    };
    return Loft({across(kViewWrist, 0.02f, 0.027f), across({-0.045f, -0.029f, -0.017f}, 0.02f, 0.039f),
                 across({-0.01f, -0.032f, -0.015f}, 0.015f, 0.042f), across({0.012f, -0.031f, -0.015f}, 0.01f, 0.038f)})
               .Smooth() +
           Ellipsoid(kViewWrist, {0.026f, 0.024f, 0.028f}, kSides);
}

// The right one goes round the back of the grip; the left one lies along the weapon.
Mesh Thumb(bool round_grip) {
    const Vec3 ball = {-0.052f, -0.016f, 0.002f};
    return Ellipsoid(ball, {0.025f, 0.02f, 0.022f}, 10) +
           (round_grip ? Finger({ball, {-0.036f, 0.013f, 0.026f}, {-0.008f, 0.025f, 0.033f}, {0.016f, 0.025f, 0.034f}},
                                0.0135f)
                       : Finger({ball, {-0.043f, 0.006f, 0.03f}, {-0.034f, 0.016f, 0.056f}, {-0.031f, 0.018f, 0.08f}},
                                0.0135f));
}

Mesh KnuckleGuard() { return BevelledBox({-0.022f, -0.05f, -0.047f}, {0.006f, -0.036f, 0.017f}, 0.006f).Smooth(); }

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
    level.Add(kGlove, in_place(Palm() + Thumb(!is_left)), hand);
    level.Add(kRubber, in_place(KnuckleGuard()), hand);
    level.Add(kGlove, in_place(Fingers(!is_left)), hand + kFingersAfterHand);
    level.Add(kLeather, forearm * Tube({0.004f, 0, 0}, {0.04f, 0, 0}, 0.029f, 0.031f, 16).Smooth(),
              hand + kForearmAfterHand);

    // Painted before it is moved, so that the pattern runs along it; finer than on a body, as it is seen from close by.
    level.Add(cloth, Sleeve().Scaled({2, 2, 2}), hand + kForearmAfterHand);
    Mesh& sleeve = level.pieces.back().mesh;
    sleeve = forearm * sleeve.Scaled({0.5f, 0.5f, 0.5f});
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
