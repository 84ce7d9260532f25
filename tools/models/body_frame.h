// tools/models/body_frame.h
//
// The skeleton that the soldiers' models and their clips share. At rest he stands upright, looks along x and spreads
// his arms, a third of the way down from level, with the palms forward: that is the pose which the game's hand points
// are measured in. The origin is in the pelvis.
#pragma once

#include "characters/animation/body_parts.h"
#include "tools/models/rotation.h"

namespace models {

// The joints of his left side.
inline constexpr Vec3 kCollar = {0, 0.05f, 0.50f}, kShoulder = {-0.005f, 0.205f, 0.475f};
inline constexpr Vec3 kElbow = {-0.02f, 0.445f, 0.32f}, kWrist = {0.02f, 0.66f, 0.18f};
inline constexpr Vec3 kHip = {0, 0.09f, -0.05f}, kKnee = {0.025f, 0.11f, -0.46f}, kAnkle = {-0.01f, 0.125f, -0.86f};
inline constexpr float kSoles = -0.95f;

constexpr Vec3 Right(Vec3 left) { return {left.x, -left.y, left.z}; }

struct Joint {
    BodyPart parent;
    Vec3 pivot;
};

inline constexpr Joint kSkeleton[kBodyPartCount] = {
    {kPartPelvis, {0, 0, 0}},
    {kPartPelvis, {0, 0, 0.10f}},
    {kPartSpine, {0, 0, 0.27f}},
    {kPartChest, Right(kCollar)},
    {kPartChest, kCollar},
    {kPartRightCollar, Right(kShoulder)},
    {kPartLeftCollar, kShoulder},
    {kPartPelvis, Right(kHip)},
    {kPartPelvis, kHip},
    {kPartRightArm, Right(kElbow)},
    {kPartLeftArm, kElbow},
    {kPartRightThigh, Right(kKnee)},
    {kPartLeftThigh, kKnee},
    {kPartChest, {0, 0, 0.55f}},
    {kPartNeck, {0.005f, 0, 0.62f}},
    {kPartLeftForearm, kWrist},
    {kPartRightForearm, Right(kWrist)},
    {kPartRightShin, Right(kAnkle)},
    {kPartLeftShin, kAnkle},
};

// Where a weapon lies in his right hand, from the wrist: the same as anim_HeldInHand, in these axes. A grip's frame has
// its origin inside the fist, x along the knuckles and z towards the thumb.
inline Frame GripFromWrist() {
    return {{0.051f, -0.05f, -0.05f}, Facing({0.2079f, -0.8203f, -0.5328f}, {0, -0.5447f, 0.8387f})};
}

}  // namespace models
