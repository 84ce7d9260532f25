// tools/models/hands.cpp
#include "tools/models/hands.h"

#include <array>

#include "tools/models/view_rig.h"

namespace models {
namespace {

using Joints = std::array<Vec3, 4>;

// Straight bones in a glove: it is round at both ends, swells at the joints and bends there only. `root` is how much
// thicker than the rest it begins.
Mesh Finger(const Joints& joints, float radius, int sides, float root = 1) {
    // Loft joins the rings in the order they are added, so they must follow the finger from root
    // to tip: 17 in a close-up, otherwise 5, at the ends and the two joints.
    std::vector<Ring> rings;
    const auto add_ring = [&](Vec3 centre, Vec3 forward, float share) {
        // Two axes square to the finger. For a bone straight along z this product is zero and Unit
        // has no direction to give, so joints must not be placed that way.
        const Vec3 up = Unit(vec_Cross(Vec3{0, 0, 1}, forward)), across = vec_Cross(forward, up);
        Ring ring;
        for (const Vec3 p : Oval({}, {0, 1, 1.04f}, sides, 2.3f))
            ring.push_back(centre + (up * p.y + across * p.z) * (radius * share));
        rings.push_back(ring);
    };
    // Rounds off an end: a ring lies sin(angle) ahead of the centre and is cos(angle) wide. With
    // share 0.88, radius 0.01 and 60 degrees, it is 0.0076 ahead with a radius of 0.0044.
    const auto add_end = [&](Vec3 centre, Vec3 forward, float share, const std::vector<float>& degrees) {
        for (const float angle : degrees) {
            const Vec3 p = Turned({share, 0, 0}, Axis::kZ, angle);
            add_ring(centre + forward * (p.y * radius), forward, p.x);
        }
    };
    const auto bone = [&](int i) { return Unit(joints[i + 1] - joints[i]); };
    const bool close_up = sides >= kCloseUpFingerSides;
    using Degrees = std::vector<float>;

    add_end(joints[0], bone(0), 1.08f * root, close_up ? Degrees{-80, -50, -20} : Degrees{-60});
    for (int i = 0; i < 3; ++i) {
        // The bones thin towards the tip: 1.05, 0.99, 0.93. The root's extra thickness is on the
        // first bone only and fades along it: 1.6 gives 1.48, 1.3 and 1.12.
        const float share = 1.05f - 0.06f * static_cast<float>(i), swell = i == 0 ? root : 1;
        if (close_up) add_ring(Mix(joints[i], joints[i + 1], 0.28f), bone(i), share * Mix(1.0f, swell, 0.8f));
        if (close_up) add_ring(Mix(joints[i], joints[i + 1], 0.5f), bone(i), (share - 0.07f) * Mix(1.0f, swell, 0.5f));
        // No joint follows the last bone; going on would read past the four joints.
        if (i == 2) break;
        if (close_up) add_ring(Mix(joints[i], joints[i + 1], 0.76f), bone(i), (share - 0.02f) * Mix(1.0f, swell, 0.2f));
        // Points to the inside of the bend and is zero at a straight joint. The ring shifts that
        // way and faces midway between the bones, so that both can share it.
        const Vec3 inwards = bone(i + 1) - bone(i);
        add_ring(joints[i + 1] + inwards * (0.2f * radius), Unit(bone(i) + bone(i + 1)), share + 0.04f);
    }
    add_end(joints[3], bone(2), 0.88f, close_up ? Degrees{0, 30, 55, 78} : Degrees{0, 60});
    return Loft(rings).Smooth();
}

}  // namespace

Mesh Fingers(FirstFinger first, int sides) {
    constexpr Joints kOnTrigger = {{kViewKnuckles + Vec3{0, 0, 0.014f},
                                    {0.046f, -0.021f, 0.028f},
                                    {0.06f, -0.004f, 0.033f},
                                    {0.056f, 0.01f, 0.032f}}};
    Mesh fingers;
    for (int i = 0; i < 4; ++i) {
        // The fingers lie 0.0195 apart, from 0.014 down to -0.0445. The last is shorter and
        // thinner: 0.0102 - 0.2 * 0.005 = 0.0092.
        const float z = 0.014f - 0.0195f * static_cast<float>(i), short_by = i == 3 ? 0.005f : 0;
        const Joints round_grip = {{{kViewKnuckles.x - short_by, kViewKnuckles.y, z},
                                    {0.037f - short_by, -0.006f, z},
                                    {0.028f - short_by, 0.02f, z},
                                    {0.008f, 0.027f - short_by, z}}};
        fingers += i == 0 && first == FirstFinger::kOnTrigger ? Finger(kOnTrigger, 0.0098f, sides)
                                                              : Finger(round_grip, 0.0102f - 0.2f * short_by, sides);
    }
    return fingers;
}

// Ovals set across x, thinning from 0.02 at the wrist to 0.006 near the fingers; the ball rounds
// off the wrist end.
Mesh Palm(int sides) {
    const auto across = [&](Vec3 centre, float thickness, float width) {
        return Oval(centre, {0, thickness, width}, sides, 2.6f);
    };
    return Loft({across(kViewWrist, 0.02f, 0.027f), across({-0.06f, -0.029f, -0.019f}, 0.02f, 0.033f),
                 across({-0.04f, -0.029f, -0.017f}, 0.02f, 0.039f), across({-0.01f, -0.031f, -0.015f}, 0.0155f, 0.041f),
                 across({0.008f, -0.031f, -0.015f}, 0.0115f, 0.039f),
                 across({0.016f, -0.031f, -0.015f}, 0.006f, 0.036f)})
               .Smooth() +
           Ellipsoid(kViewWrist, {0.0265f, 0.0265f, 0.0265f}, sides).Smooth();
}

// Both poses start at kRoot with the same thickness, so the base of the thumb stays in place when
// one is exchanged for the other.
Mesh Thumb(ThumbPlace place, int sides) {
    constexpr Vec3 kRoot = {-0.056f, -0.022f, -0.002f};
    constexpr Joints kRoundGrip = {
        {kRoot, {-0.036f, 0.01f, 0.024f}, {-0.008f, 0.024f, 0.033f}, {0.012f, 0.025f, 0.034f}}};
    constexpr Joints kAlongWeapon = {
        {kRoot, {-0.038f, 0.006f, 0.005f}, {-0.027f, 0.0235f, 0.018f}, {-0.0184f, 0.0309f, 0.0364f}}};
    if (place == ThumbPlace::kRoundGrip) return Finger(kRoundGrip, 0.0125f, sides, 1.6f);

    // The ball of the thumb lies against the weapon; else one sees through between the two.
    return Finger(kAlongWeapon, 0.0125f, sides, 1.6f) +
           Ellipsoid({-0.04f, -0.015f, -0.001f}, {0.018f, 0.02f, 0.019f}, sides).Smooth();
}

}  // namespace models
