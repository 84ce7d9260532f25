// weapons/player/gun_pose.cpp
#include "weapons/player/gun_pose.h"

#include <cmath>

#include "core/math/math.h"
#include "weapons/local_player.h"

namespace {

constexpr uint32_t kLargestTurnLeft = 0x7FFFFF80;

GunPose Difference(const GunPose& a, const GunPose& b) {
    return {a.position - b.position, a.yaw - b.yaw, a.pitch - b.pitch, a.roll - b.roll};
}

bool IsZero(const GunPose& pose) {
    return pose.position == Vec3{} && pose.yaw == 0 && pose.pitch == 0 && pose.roll == 0;
}

int32_t TurnPerStep(uint32_t turn, uint32_t steps) {
    return static_cast<int32_t>(turn <= kLargestTurnLeft ? turn / steps : -(~turn / steps));
}

template <class Number>
void StepComponent(Number& current, Number& change, Number target) {
    current -= change;
    if (std::abs(static_cast<float>(current - target)) >= std::abs(static_cast<float>(change))) return;
    change = 0;
    current = target;
}

}  // namespace

void pose_StartTransition(const GunPose& target, GunPoseTransition& transition, uint32_t steps, const GunPose& start) {
    transition.target = target;
    const GunPose way = Difference(transition.active ? transition.current : start, target);
    if (IsZero(way)) {
        if (transition.active && transition.steps_left != 0) return;
        if (!transition.active) transition.steps_left = steps;
        transition.change = {};
        transition.active = !transition.active;
        return;
    }

    transition.change = {way.position * (1.0f / static_cast<float>(steps)), TurnPerStep(way.yaw, steps),
                         TurnPerStep(way.pitch, steps), TurnPerStep(way.roll, steps)};
    if (!transition.active) transition.current = start;
    transition.active = true;
}

void pose_StepTransition(GunPoseTransition& transition) {
    if (!transition.slot || !transition.slot->weapon) {
        transition.active = false;
        return;
    }
    if (transition.steps_left != 0) --transition.steps_left;
    if (IsZero(transition.change)) {
        transition.active = transition.steps_left != 0;
        return;
    }

    GunPose &now = transition.current, &change = transition.change;
    for (const auto axis : {&Vec3::x, &Vec3::y, &Vec3::z}) {
        StepComponent(now.position.*axis, change.position.*axis, transition.target.position.*axis);
    }
    for (const auto angle : {&GunPose::yaw, &GunPose::pitch, &GunPose::roll}) {
        StepComponent(now.*angle, change.*angle, transition.target.*angle);
    }
    const auto [offset, yaw, pitch, roll] = Difference(now, transition.slot->weapon->pos2);
    LocalPlayer.gun_offset = {{math_Trunc(offset.x), math_Trunc(offset.y), math_Trunc(offset.z)}, yaw, pitch, roll};
}

void pose_MoveToEye(const WeaponDef& weapon, uint32_t steps) {
    pose_StartTransition(weapon.tpos, AimTransition, steps, weapon.pos2);
    AimTransition.rest = false;
}

void pose_MoveToRest(const WeaponDef& weapon, uint32_t steps) {
    pose_StartTransition(weapon.pos2, AimTransition, steps, weapon.tpos);
    AimTransition.rest = true;
}

void pose_StepTransitions() {
    if (AimTransition.active) {
        pose_StepTransition(AimTransition);
        if (!AimTransition.active) LocalPlayer.aimed = AimTransition.raise;
    }
    if (RaiseTransition.active) pose_StepTransition(RaiseTransition);
}
