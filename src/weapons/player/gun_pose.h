// weapons/player/gun_pose.h
//
// The first-person weapon on its way from one pose to another. There are two such movements, and either writes
// LocalPlayer.gun_offset while it runs: to and from the eye, and down and up for a change of weapons.
#pragma once

#include "code/weapons/weapondef.h"

struct GunPoseTransition {
    InvSlot* slot = nullptr;  // whose weapon's resting pose the offset counts from; without one a step only ends it
    bool active = false;
    bool raise = false;  // it takes the weapon to the eye
    bool rest = true;    // the weapon is at rest, or on its way there

    GunPose current = {}, target = {};
    GunPose change = {};      // that a step takes off
    uint32_t steps_left = 0;  // of one that only holds its pose
};

inline GunPoseTransition AimTransition, RaiseTransition;

// From `start`, or from where it is when it runs already. Between equal poses it holds for so many steps.
void pose_StartTransition(const GunPose& target, GunPoseTransition& transition, uint32_t steps, const GunPose& start);

void pose_StepTransition(GunPoseTransition& transition);

inline constexpr uint32_t kAimSteps = 15;

// Start the aim transition between the weapon's two poses.
void pose_MoveToEye(const WeaponDef& weapon, uint32_t steps = kAimSteps);
void pose_MoveToRest(const WeaponDef& weapon, uint32_t steps = kAimSteps);

// Steps both, once a tick.
void pose_StepTransitions();
