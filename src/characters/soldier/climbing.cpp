// characters/soldier/climbing.cpp
//
// Ladders and ropes. A climber rises by his animation and keeps pressing forward, so that at the top, where the wall
// ends, he comes onto the floor by himself.
#include "ai/ai_record.h"
#include "characters/model_points.h"
#include "characters/soldier/steps.h"
#include "code/dcb_pool.h"
#include "mission/placement_rec.h"
#include "vehicles/draw/rope.h"
#include "weapons/local_player.h"

namespace {

using enum DcbFlag;

constexpr int32_t kFacingTheLadder = 0x2AAAAA80;  // 60 degrees
constexpr int32_t kFirstRung = 0x5000, kFirstRungCrouched = 0x9C00, kFirstRungProne = 0xEC00;
constexpr int32_t kJustBelowTheTop = 0x1000;
constexpr int32_t kPress = 0x1000, kTrooperPress = 0x800;
constexpr int32_t kStepBack = 0x8000, kStepAside = 0xE000, kHopAside = 0x4000, kStepOffTheEnd = 0x6000;
constexpr int32_t kLevelView = 0x1000;
constexpr int32_t kLastRungs = 0xC000;
constexpr int32_t kQueueAhead = 0x14000, kQueueWidth = 0x12000;

constexpr int32_t kRopeReach = 0x24000, kOnTheRope = 0x4000, kRopeEndZone = 0xC000;
constexpr int32_t kRopeGravity = 0xA7, kFastestSlide = -0x4800;
constexpr int32_t kFeetDown = kFixOne;  // his middle above the ground, when he lets go

// He faces the ladder and looks up to climb up. From above it takes whoever does not look up, on purpose.
bool MeansToClimb(const PersonDcb& player, const ClimbContact& ladder) {
    const int32_t to_top = ladder.top_z - player.prev_loc.pos.z;
    if (to_top >= 0 && math_AngleBetween(player.loc.yaw, ladder.heading) > kFacingTheLadder) return false;
    return (player.loc.pitch > 0) == (to_top > 0);
}

// A computer soldier never climbs down: who has come up and steps back would climb up for ever.
bool MayClimbUp(const PersonDcb& trooper, const ClimbContact& ladder) {
    return placement_Has(trooper, PlacementFlag::kMayClimb) && ladder.top_z > trooper.loc.pos.z;
}

int32_t FirstRung(const PersonDcb& soldier) {
    if (soldier.control_bits.Has(Control::kProne) && !soldier_IsRiding(soldier)) return kFirstRungProne;
    return soldier.control_bits.Has(Control::kCrouch) ? kFirstRungCrouched : kFirstRung;
}

void Mount(PersonDcb& soldier, const ClimbContact& ladder) {
    const int32_t z = soldier.loc.pos.z;
    soldier.loc.pos = {ladder.x, ladder.y, ladder.top_z > z ? z + FirstRung(soldier) : ladder.top_z - kJustBelowTheTop};
}

void StepOffSideways(PersonDcb& soldier, int32_t ladder_yaw, int32_t side) {
    soldier.loc.pos += math_AlongYaw(ladder_yaw + side, kStepAside) + FixVec3{0, 0, kHopAside};
    soldier_StepOffLadder(soldier, ladder_yaw);
}

bool SomebodyIsAbove(PersonDcb& climber) {
    const FixVec3 ahead = climber.loc.pos + math_AlongYaw(soldier_BodyYaw(climber), kQueueAhead);
    for (const PersonDcb& other : dcb_People()) {
        const FixVec3 offset = other.loc.pos - ahead;
        if (&other == &climber || other.flags.Has(kHidden) || soldier_IsDead(other)) continue;
        if (math_Abs(offset.x) > kQueueWidth || math_Abs(offset.y) > kQueueWidth) continue;
        if (offset.z >= 0 && offset.z <= other.bound_radius / 2 + climber.bound_radius / 2) return true;
    }
    return false;
}

bool HasFastRope(const DCB& carrier) { return carrier.def->attrib.Has(ItemAttrib::kFastRope) && carrier.ai; }

}  // namespace

bool soldier_GripLadder(PersonDcb& soldier, const ClimbContact& ladder, bool was_climbing) {
    const bool player = soldier.flags.Has(kPlayer);
    if (soldier_IsDead(soldier)) return false;
    if (!was_climbing) {
        if (player ? !MeansToClimb(soldier, ladder) : !MayClimbUp(soldier, ladder)) return false;
        Mount(soldier, ladder);
    }
    soldier.flags.Set(kOnLadder);

    if (player) {
        const int32_t turn = math_EaseStep(ladder.heading - soldier_BodyYaw(soldier), 4);
        soldier_BodyYaw(soldier) += turn;
        soldier_PlantLegs(soldier, soldier_BodyYaw(soldier));
    } else {
        soldier_FaceWholly(soldier, ladder.heading);
    }
    soldier.loc.pos += math_AlongYaw(ladder.heading, kPress);
    math_Ease(soldier.loc.pos.x, ladder.x, 6);
    math_Ease(soldier.loc.pos.y, ladder.y, 6);
    return true;
}

void player_LeaveLadderAtItsEnd(PersonDcb& soldier) {
    soldier.loc.pos += math_AlongYaw(soldier_BodyYaw(soldier), kStepOffTheEnd);
    if (!player_IsLocal(soldier)) return;
    LocalPlayer.saved_pitch = soldier.loc.pitch;
    soldier.flags2.Set(DcbFlag2::kPitchRecovery);
    soldier.target_pitch = kLevelView;
}

void player_ClimbByKeys(PersonDcb& soldier) {
    if (!soldier.flags.Has(kOnLadder) || soldier_IsDead(soldier)) return;
    soldier.vel.z = 0;
    soldier.flags.Clear(kAirborne);
    if (!soldier.control_bits.Has(Control::kMoving)) return soldier_SetAction(soldier, kAnimClimbIdle);

    const int direction = dcb_MoveDirection(soldier);
    if (direction <= kGoForwardLeft || direction == kGoForwardRight) {
        return soldier_SetAction(soldier, soldier.loc.pitch < -1 ? kAnimClimbDown : kAnimClimbUp);
    }

    const std::optional<ClimbContact> ladder = collide_ClimbProbe(soldier, soldier.loc.pos);
    const int32_t ladder_yaw = ladder ? ladder->heading : soldier_BodyYaw(soldier);
    if (direction == kGoLeft || direction == kGoRight) {
        StepOffSideways(soldier, ladder_yaw, direction == kGoLeft ? kQuarterTurn : -kQuarterTurn);
    } else {
        soldier_StepOffLadder(soldier, ladder_yaw);
    }
}

void soldier_StepOffLadder(PersonDcb& soldier, int32_t ladder_yaw) {
    soldier.loc.pos -= math_AlongYaw(ladder_yaw, kStepBack);
    soldier.flags.Clear(kOnLadder);
}

void trooper_Climb(PersonDcb& soldier, const ClimbContact& ladder) {
    soldier.vel.z = 0;
    if (soldier.anim_request != kAnimClimbTop && SomebodyIsAbove(soldier)) {
        soldier.anim_request = kAnimClimbIdle;
        return;
    }
    if (ladder.pitch == 0) soldier.loc.pos += math_AlongYaw(ladder.heading, kTrooperPress);
    const bool at_the_top = soldier.loc.pos.z > ladder.top_z - kLastRungs;
    soldier.anim_request = at_the_top ? soldier_ActionOr(soldier, kAnimClimbTop, kAnimClimbUp) : int32_t{kAnimClimbUp};
}

std::optional<FixVec3> trooper_FindRopeHold(const PersonDcb& soldier) {
    DCB* carrier = soldier.attached_to;
    if (!carrier || carrier == &soldier || soldier.attach_index == 0 || !carrier->def) return {};

    FixVec3 hold = model_FindNode(*carrier, "attach").value_or(carrier->loc).pos;
    if (HasFastRope(*carrier)) hold.z = carrier->ai->rope_end;
    return hold;
}

void trooper_GripRope(PersonDcb& soldier) {
    DCB& carrier = *soldier.attached_to;
    if (HasFastRope(carrier)) carrier.ai->rope_level = std::min(carrier.ai->rope_level, soldier.loc.pos.z);
    soldier.flags.Clear(kOnGuard);
}

bool trooper_HangOnRope(PersonDcb& soldier, FixVec3 hold) {
    FixVec3& at = soldier.loc.pos;
    const int32_t distance = math_FlatLength(hold - at);
    const DCB* carrier = soldier.attached_to;
    if (distance >= kRopeReach || !carrier || carrier == &soldier) return false;  // a post has just taken him off it
    if (at.z <= hold.z + kFeetDown && aiveh_RopeIsOnTheGround(*carrier)) {
        soldier.attached_to = nullptr;
        soldier.attach_index = 0;
        soldier.vel.z = 0;
        return false;
    }

    soldier.vel.x = soldier.vel.y = 0;
    if (distance < kOnTheRope) at = {hold.x, hold.y, at.z};
    math_Ease(at.x, hold.x, 4);
    math_Ease(at.y, hold.y, 4);

    if (at.z <= hold.z + kRopeEndZone) {
        math_Ease(at.z, hold.z, 3);
    } else {
        soldier.vel.z = std::max(soldier.vel.z - kRopeGravity, kFastestSlide);
        at.z += soldier.vel.z;
    }
    return true;
}
