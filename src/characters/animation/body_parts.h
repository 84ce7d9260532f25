// characters/animation/body_parts.h
//
// The parts of a person. Bone files, drawn parts, hit zones, death poses and severing all count them in this order.
#pragma once

enum BodyPart : int {
    kPartPelvis,
    kPartSpine,
    kPartChest,
    kPartRightCollar,
    kPartLeftCollar,
    kPartRightArm,
    kPartLeftArm,
    kPartRightThigh,
    kPartLeftThigh,
    kPartRightForearm,
    kPartLeftForearm,
    kPartRightShin,
    kPartLeftShin,
    kPartNeck,
    kPartHead,
    kPartLeftHand,
    kPartRightHand,  // holds the weapon
    kPartRightFoot,
    kPartLeftFoot,
};
inline constexpr int kBodyPartCount = 19;
