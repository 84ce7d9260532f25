// characters/computer/computer_tick.cpp
//
// One tick of a computer soldier. A client only follows the host's states, and animates him.
#include "characters/computer/decision.h"
#include "characters/soldier.h"
#include "netgame/net_game.h"
#include "session/session.h"

namespace {

constexpr uint32_t kBeatShift = 36;  // for each step of `ssn`

void WakeWithHisSpawner(PersonDcb& soldier) {
    if (NetGame.is_host && soldier.spawner && !trooper_IsLockedOut(soldier)) soldier.flags.Clear(DcbFlag::kHidden);
}

void Ride(const SoldierTick& tick) {
    soldier_HoldSeat(tick);
    trooper_FireMountedGun(tick);
    if (tick.Every(8) && tick.soldier.controlled) {
        soldier_GroundContact(tick.soldier, tick.motion);
        tick.soldier.parent = tick.soldier.controlled;
    }
    soldier_PlaceHead(tick);
}

void MoveOnFoot(SoldierTick& tick, bool fires, std::optional<FixVec3> rope_hold) {
    trooper_Turn(tick);
    soldier_PlaceHead(tick);
    if (!tick.Every(2)) soldier_PlayMarkerSounds(tick);
    trooper_Fire(tick, fires);
    if (!rope_hold || !trooper_HangOnRope(tick.soldier, *rope_hold)) trooper_Locomote(tick);
}

SoldierTick BeginTick(PersonDcb& soldier) {
    soldier.anim_upper_request = soldier.anim_request;
    soldier.anim_upper_queued = soldier.anim_queued;
    return soldier_BeginTick(soldier, gameTick + kBeatShift * static_cast<uint32_t>(soldier.ssn), false);
}

}  // namespace

void soldier_MoveOrg0(DCB& object) {
    PersonDcb* soldier = AsPerson(&object);
    if (soldier && object.def && object.anim_main && object.hit_points <= 0 && !SessionClock.frozen)
        soldier_DieOrDecay(BeginTick(*soldier));
}

void soldier_MoveOrg1(DCB& object) {
    PersonDcb* person = dcb_RequirePerson(object);
    if (!person || !object.def || !object.anim_main || SessionClock.frozen) return;
    PersonDcb& soldier = *person;
    WakeWithHisSpawner(soldier);
    if (soldier.flags.Has(DcbFlag::kHidden)) return;

    SoldierTick tick = BeginTick(soldier);
    // The host forgets a body when its time is up, and tells nobody. So it goes by itself, however late it was heard
    // of.
    const bool is_known = soldier_FollowNetwork(tick);
    if ((!is_known && !soldier_IsDead(soldier)) || !soldier_DieOrDecay(tick) || !is_known) return;

    if (tick.Every(8)) soldier_TiltBody(tick);
    const std::optional<FixVec3> rope_hold = trooper_FindRopeHold(soldier);
    if (rope_hold) trooper_GripRope(soldier);
    soldier_MoveWithCarrier(tick);

    const bool decides = tick.Every(kDecisionTicks) && NetGame.is_host && !soldier_IsDead(soldier);
    const bool fires = decides && trooper_Decide(tick, rope_hold);
    soldier_ShakeOffRecoil(soldier);
    soldier_RollHead(tick);

    if (soldier_IsRiding(soldier)) {
        Ride(tick);
    } else {
        MoveOnFoot(tick, fires, rope_hold);
    }
}
