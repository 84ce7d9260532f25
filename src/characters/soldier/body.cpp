// characters/soldier/body.cpp
#include "characters/soldier/body.h"

#include "audio/positional.h"
#include "audio/sound_profiles.h"
#include "characters/face.h"
#include "effects/wash.h"

namespace {

constexpr int32_t kWashReach = math_Metres(15);
constexpr int32_t kGunPoses = 8;  // besides the plain one

constexpr int32_t kWalks[] = {kAnimWalkForward, kAnimWalkForward + 4, kAnimWashWalk,    kAnimClimbUp,    kAnimClimbDown,
                              kAnimClimbTop,    kAnimSwimForward,     kAnimDraggerWalk, kAnimWoundedWalk};
constexpr int32_t kRuns[] = {kAnimWashRun,  kAnimWoundedRun, kAnimRunForward,
                             kAnimCoverRun, kAnimRunAttack,  kAnimRunAway};

int32_t WashFormOf(int32_t action) {
    switch (action) {
        case kAnimIdle:
        case kAnimIdle2: return kAnimWashIdle;
        case kAnimWalkForward: return kAnimWashWalk;
        case kAnimJogForward:
        case kAnimRunForward: return kAnimWashRun;
        default: return action;
    }
}

}  // namespace

bool soldier_IsTumbling(const DCB* vehicle) {
    const VehicleDcb* body = AsVehicle(vehicle);
    return body && dcb_IsVehicle(*body) && body->tumbling;
}

bool soldier_MustQueue(int32_t current, int32_t next) {
    const FlagSet<AnimFlag> playing = anim_Flags(current);
    return playing.Has(AnimFlag::kPlaysToEnd) ||
           (playing.Has(AnimFlag::kEmote) && !anim_Flags(next).Has(AnimFlag::kLocomotion));
}

bool soldier_AskAction(DCB& soldier, int32_t action) {
    if (action == soldier.anim_request) return false;
    if (soldier_MustQueue(soldier.anim_request, action)) {
        soldier.anim_queued = action;
        return false;
    }
    soldier_SetAction(soldier, action);
    return true;
}

int32_t soldier_ActionInWash(const DCB& soldier, int32_t action) {
    const int32_t form = soldier_ActionOr(soldier, WashFormOf(action), action);
    return form != action && wash_FindNearest(soldier.loc.pos, kWashReach) ? form : action;
}

int32_t soldier_GunnerAction(const DCB& soldier, int32_t gun_pose) {
    if (gun_pose < 1 || gun_pose > kGunPoses) return kAnimEmplaced;
    return soldier_ActionOr(soldier, kAnimEmplaced + gun_pose, kAnimEmplaced);
}

int32_t soldier_GaitAction(const DCB& soldier, Gait gait) {
    switch (gait) {
        case Gait::kAsHeGoes: return soldier.anim_request;
        case Gait::kWalk: return kAnimWalkForward;
        case Gait::kJog: return kAnimJogForward;
        case Gait::kRun: return kAnimRunForward;
        default: return kAnimIdle;
    }
}

Gait soldier_ActionGait(int32_t action) {
    if (std::ranges::count(kWalks, action)) return Gait::kWalk;
    if (std::ranges::count(kRuns, action)) return Gait::kRun;
    return action == kAnimJogForward ? Gait::kJog : Gait::kStand;
}

void soldier_ShowActionOnFace(const DCB& soldier) {
    if (soldier.face_id != kNoFace) face_SetAnimState(soldier.face_id, face_StateByAction(soldier.anim_request));
}

void soldier_PlaySound(const DCB& soldier, int slot) {
    sfx_Play3DFull(&soldier, sfx_ProfileSound(soldier, slot), soldier.loc.pos);
}
