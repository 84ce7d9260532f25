// characters/soldier/body.h
//
// The small words in which the soldier's rules are written: his body's angles, values that creep towards a goal, and
// asking for an action.
#pragma once

#include <algorithm>

#include "characters/animation/actions.h"
#include "characters/animation/anim_map.h"
#include "code/dcb.h"
#include "code/items/itemdef.h"
#include "core/math/geometry.h"

constexpr int32_t math_Metres(double metres) { return math_FloatToFix(metres); }

// Creeping

// The step that takes 1 / 2^shift of the way, and the same held to a limit.
constexpr int32_t math_EaseStep(int32_t way, int shift) { return (way + (1 << (shift - 1))) >> shift; }
constexpr int32_t math_EaseStep(int32_t way, int shift, int32_t limit) {
    return std::clamp(math_EaseStep(way, shift), -limit, limit);
}

constexpr void math_Ease(int32_t& value, int32_t goal, int shift, int32_t limit = INT32_MAX) {
    value += math_EaseStep(goal - value, shift, limit);
}
constexpr void math_Decay(int32_t& value, int shift) { value -= math_EaseStep(value, shift); }

// Holds an angle within `reach` of another, across the wrap too.
constexpr void math_KeepNear(int32_t& angle, int32_t centre, int32_t reach) {
    angle = centre + std::clamp(angle - centre, -reach, reach);
}

// A distance in which height counts half: that of weapons' ranges.
inline int32_t math_SquatLength(FixVec3 v) { return math_Length(v.x, v.y, v.z >> 1); }

// The body

// What dcb_MoveDirection answers.
enum MoveDirection : int {
    kGoForward,
    kGoForwardLeft,
    kGoLeft,
    kGoBackLeft,
    kGoBack,
    kGoBackRight,
    kGoRight,
    kGoForwardRight
};

inline int32_t& soldier_BodyYaw(DCB& soldier) { return soldier.prev_loc.yaw; }
inline int32_t& soldier_BodyPitch(DCB& soldier) { return soldier.prev_loc.pitch; }
inline FixVec3 soldier_Eye(const DCB& soldier) { return soldier.loc.pos + soldier.view_offset; }

// Both legs stand, and want to stand, that way.
inline void soldier_PlantLegs(PersonDcb& soldier, int32_t yaw) {
    soldier.step_yaw_a = soldier.step_yaw_b = soldier.step_target_a = soldier.step_target_b = yaw;
}

// View, body, legs and whatever they turn towards.
inline void soldier_FaceWholly(PersonDcb& soldier, int32_t yaw) {
    soldier.loc.yaw = soldier_BodyYaw(soldier) = soldier.heading = soldier.aim_yaw = yaw;
    soldier_PlantLegs(soldier, yaw);
}

inline bool soldier_IsDead(const DCB& soldier) { return soldier.flags.Has(DcbFlag::kDead); }

// He has a seat in something that still exists; riding, he is alive as well.
inline bool soldier_IsSeated(const DCB& soldier) { return soldier.controlled && soldier.controlled->def; }
inline bool soldier_IsRiding(const DCB& soldier) { return soldier_IsSeated(soldier) && soldier.hit_points > 0; }
inline bool soldier_Steers(const DCB& soldier) {
    return soldier.ride_state == SeatKind::kController || soldier.ride_state == SeatKind::kDriver;
}

// The "phrase_set" of the gun that he mans, which chooses his pose at it; 0 without a gun.
inline int32_t soldier_GunPose(const DCB& soldier) {
    return soldier_IsSeated(soldier) && soldier.ride_state == SeatKind::kGunner
               ? soldier.controlled->def->sounds.phrase_set
               : 0;
}

// False for an object without an item.
inline bool dcb_HasAttrib(const DCB& object, FlagSet<ItemAttrib> any) {
    return object.def && object.def->attrib.HasAny(any);
}

// A vehicle that tumbles: its riders' views are not tied to their bodies meanwhile. False for null.
bool soldier_IsTumbling(const DCB* vehicle);

// Actions

inline bool soldier_ActionIs(const DCB& soldier, AnimFlag flag) { return anim_Flags(soldier.anim_request).Has(flag); }

// At once, whatever he is doing.
inline void soldier_SetAction(DCB& soldier, int32_t action) {
    soldier.anim_request = action;
    soldier.anim_queued = kAnimReset;
}

// Whether `next` has to wait for the end of `current`.
bool soldier_MustQueue(int32_t current, int32_t next);

// At once if what he is doing allows it, else when that has ended. True when it has begun now.
bool soldier_AskAction(DCB& soldier, int32_t action);

// `wanted` when his animation map has it.
inline int32_t soldier_ActionOr(const DCB& soldier, int32_t wanted, int32_t otherwise) {
    return anim_HasAction(soldier, wanted) ? wanted : otherwise;
}

// The form that standing, walking or running takes under a helicopter; elsewhere the action itself.
int32_t soldier_ActionInWash(const DCB& soldier, int32_t action);

// The action with which he mans a gun of that pose.
int32_t soldier_GunnerAction(const DCB& soldier, int32_t gun_pose);

enum class Gait : int32_t { kAsHeGoes = -1, kStand = 0, kWalk = 1, kJog = 2, kRun = 3 };
int32_t soldier_GaitAction(const DCB& soldier, Gait gait);
Gait soldier_ActionGait(int32_t action);

// His face goes with his action.
void soldier_ShowActionOnFace(const DCB& soldier);

// An entry of his sound profile, where he is.
void soldier_PlaySound(const DCB& soldier, int slot);
