// characters/soldier/player_tick.cpp
//
// One tick of a player's soldier, on whichever machine.
#include "characters/chase_camera.h"
#include "characters/local_view.h"
#include "characters/soldier.h"
#include "characters/soldier/steps.h"
#include "code/seats/seats.h"
#include "session/session.h"
#include "session/spectator.h"
#include "weapons/collide.h"
#include "weapons/local_player.h"

namespace {

void ChangeSeatIfAsked(PersonDcb& soldier) {
    if (!soldier.flags.Has(DcbFlag::kSeatChangeAsked)) return;
    soldier.flags.Clear(DcbFlag::kSeatChangeAsked);
    seat_UseVehicleKey(soldier);
}

void LookAndListen(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    player_HearRain(soldier);
    player_SoundLock(soldier);
    player_LookKeys();
    player_ViewSway();
    if (ChaseCamera.mode == kCameraChase && soldier_Steers(soldier)) soldier.loc.pitch /= 2;
}

void Think(PersonDcb& soldier) {
    if (soldier.think_timer <= 0 && soldier.ai_fn) soldier.ai_fn(soldier, ThinkEvent::kThink, {});
    --soldier.think_timer;
}

void Aim(const SoldierTick& tick) {
    if (tick.Every(16)) {
        player_TraceAim(tick.soldier);
        player_LockTarget(tick.soldier);
    }
    player_AddMotionError(tick.soldier);
    player_Breathe(tick);
}

void MoveOnFoot(SoldierTick& tick) {
    soldier_PlaceHead(tick);
    soldier_TiltBody(tick);
    if (tick.Every(4)) player_ChooseBodyAction(tick);
    player_ClimbByKeys(tick.soldier);
    if (tick.Every(2)) soldier_PlayMarkerSounds(tick);
    player_Locomote(tick);
}

}  // namespace

SoldierTick soldier_BeginTick(PersonDcb& soldier, uint32_t beat, bool of_player) {
    soldier.prev_loc.pos = soldier.loc.pos;
    if (soldier.controlled) soldier.parent = soldier.controlled;
    return {soldier, beat, of_player, anim_UpdateDcb(soldier)};
}

void soldier_MoveOrg2(DCB& object) {
    const bool local = player_IsLocal(object);
    if (local && Spectator.on) {
        collide_ResolveObject(object);  // he hears and sees as one does in the room through which he flies
        if (const PersonDcb* watched = AsPerson(ChaseCamera.target)) player_HearRain(*watched);
        return Spectator.Follows() ? spectate_GoAlong() : player_FreeFly();
    }
    PersonDcb* person = dcb_RequirePerson(object);
    if (!person || !object.def || !object.anim_main || object.flags.Has(DcbFlag::kHidden)) return;
    PersonDcb& soldier = *person;

    SoldierTick tick = soldier_BeginTick(soldier, gameTick, true);
    ChangeSeatIfAsked(soldier);
    if (!soldier_FollowNetwork(tick)) return;

    soldier_ShowActionOnFace(soldier);
    player_CountTimers(tick);
    player_UseAir(tick);
    if (local) LookAndListen(tick);
    player_TurnBodyAfterView(tick);
    player_LimitViewPitch(soldier);

    Think(soldier);
    if (!soldier_DieOrDecay(tick)) return;

    soldier_MoveWithCarrier(tick);
    if (local) Aim(tick);
    soldier_ShakeOffRecoil(soldier);
    player_SettleView(soldier);
    soldier_RollHead(tick);

    if (tick.Every(16)) {
        player_ChooseUpperAction(soldier);
        soldier_NoteDriver(soldier);
        player_FeelSurroundings(soldier);
    }

    if (soldier_IsSeated(soldier)) {
        soldier_HoldSeat(tick);
        soldier_PlaceHead(tick);
    } else {
        MoveOnFoot(tick);
    }
}
