// characters/soldier/death.cpp
//
// A soldier falls, his body lies for its item's "deathtime", and then it stays, goes or gets up again elsewhere.
#include "audio/positional.h"
#include "audio/sound_profiles.h"
#include "characters/animation/body_parts.h"
#include "characters/animation/skeleton.h"
#include "characters/soldier.h"
#include "characters/soldier/steps.h"
#include "code/objects/carrying.h"
#include "code/objects/lifetime.h"
#include "code/seats/seats.h"
#include "core/math/math_float.h"
#include "effects/effect_instance.h"
#include "mission/mission_header.h"
#include "netgame/net_game.h"
#include "server/objects.h"
#include "server/rules/mission_counters.h"
#include "server/rules/scoring.h"
#include "session/session.h"
#include "weapons/line_of_sight.h"
#include "weapons/local_player.h"
#include "weapons/player/aim.h"

namespace {

using enum DcbFlag;

constexpr int32_t kShatteredGoesSooner = 61;
constexpr int32_t kDeathEffectAt = 186;  // ticks before the end
constexpr int16_t kEndlessRespawns = 100;

// Without its pelvis there is no body, only pieces.
bool IsWhole(const DCB& soldier) { return !(soldier.hit_parts & PartBit(kPartPelvis)); }

void CryOut(const SoldierTick& tick) {
    const PersonDcb& soldier = tick.soldier;
    const bool night = BmsHeader.flags.Has(MissionFlag::kNight);
    if (tick.of_player) {
        const VoiceKey cry = night ? VoiceKey::kDeathByKnife : VoiceKey::kDeath;
        sfx_Play3DFull(&soldier, sfx_VoiceSound(&soldier, cry), soldier.loc.pos);
    } else {
        soldier_PlaySound(soldier, night ? SoundSlotNamed("SSNightDead") : kSoundSlotDeath);
    }
}

void LetGo(PersonDcb& soldier) {
    soldier.flags2.SetIf(soldier.carried && dcb_IsGameFlag(*soldier.carried), DcbFlag2::kBoreFlag);
    dcb_DropCarried(soldier);
    if (!player_IsLocal(soldier)) return;
    LocalPlayer.death_tick = soldier.death_tick;
    LocalPlayer.scope_range = 0;
    player_LowerAim();
}

void BeginToDie(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    if (soldier.controlled) seat_LeaveIfHost(soldier);

    soldier.state_timer = soldier.def->death_time;
    if (IsWhole(soldier)) {
        CryOut(tick);
    } else {
        soldier.respawns = 0;
        soldier.state_timer -= kShatteredGoesSooner;
    }

    if (soldier.death_action == kAnimReset) {
        soldier.death_action = kAnimDeathPungi;
        soldier.killer = nullptr;
        if (!tick.of_player) soldier_Perish(soldier, nullptr);
    }
    soldier_SetAction(soldier, soldier.flags.Has(kInWater) ? int32_t{kAnimDeathDrown} : soldier.death_action);
    soldier.death_action = kAnimReset;
    soldier.death_tick = static_cast<int32_t>(gameTick);
    soldier.flags.Set(kDead);
    soldier.flags.Clear({kOnGuard, kHoldsHeight});
    soldier.attached_to = nullptr;
    soldier.attach_index = 0;

    server_SendRemoved(soldier);
    if (tick.of_player) LetGo(soldier);
}

// By the collar.
void BeDragged(PersonDcb& body) {
    DCB* dragger = body.drag_link;
    if (!dragger || dragger->type_index == 0 || dragger->flags.HasAny({kDead, kHidden})) return;
    if (!anim_HasAction(body, kAnimDraggee)) return;

    body.loc.pos += math_VecFromD3DMatrixPos(anim_ComputeBodyPoints(*dragger).hand) -
                    math_VecFromD3DMatrixPos(anim_ComputeBodyPoints(body).head);
    body.heading = body.aim_yaw = body.step_target_a = body.step_target_b = soldier_BodyYaw(*dragger);
    soldier_SetAction(body, kAnimDraggee);
}

// True when his time is up.
bool CountDown(PersonDcb& body) {
    if (IsWhole(body) && body.def->attrib.Has(ItemAttrib::kLeaveCorpse)) return false;
    if (body.state_timer > 0) --body.state_timer;

    const int32_t effect = body.def->effects.death.effect;
    if (body.state_timer == kDeathEffectAt && IsWhole(body) && effect != 0) {
        ptl_DetachFromObject(body);
        body.effect = ptl_SpawnEffectAt(body.loc.pos, effect, &body);
    }
    return body.state_timer <= 0;
}

// Alone, nobody appears or vanishes before the player's eyes.
bool IsWatched(const PersonDcb& body, FixVec3 place) {
    const DCB* player = LocalPlayer.dcb;
    return !NetGame.networked && player && los_TraceFrom({player->loc.pos, player}, {place, &body}, 0);
}

void Respawn(PersonDcb& soldier) {
    if (soldier.respawns < kEndlessRespawns) --soldier.respawns;
    soldier.loc.pos = soldier.respawn_loc;
    soldier.loc.yaw = soldier.respawn_yaw;
    soldier.flags = soldier.respawn_flags;
    soldier_Reset(soldier);
    if (NetGame.is_host) server_TallyObject(soldier);
}

// These answer whether the body is to be freed.

bool DecayAsPlayer(PersonDcb& body) {
    if (!body.flags.Has(kAirborne)) body.target_pitch = soldier_BodyPitch(body);
    body.loc.yaw = soldier_BodyYaw(body);
    body.flags.Clear({kParachuteOpen, kOnGuard});
    return CountDown(body) && !IsWhole(body);
}

bool DecayAsTrooper(PersonDcb& body) {
    BeDragged(body);
    body.flags.Clear(kOnGuard);
    if (!CountDown(body)) return false;

    if (body.respawns <= 0) {
        if (body.def->effects.death.effect != 0 || !IsWatched(body, body.loc.pos)) return true;
        body.state_timer = kTicksPerSecond;
    } else if (trooper_IsLockedOut(body)) {
        body.flags.Set(kHidden);
    } else if (IsWatched(body, body.respawn_loc)) {
        body.state_timer = kTicksPerSecond;
    } else {
        Respawn(body);
    }
    return false;
}

}  // namespace

bool soldier_DieOrDecay(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    if (soldier.hit_points <= 0 && !soldier_IsDead(soldier)) BeginToDie(tick);
    if (!soldier_IsDead(soldier)) return true;

    const bool gone = tick.of_player ? DecayAsPlayer(soldier) : DecayAsTrooper(soldier);
    if (gone) dcb_Free(&soldier);
    return !gone;
}

void soldier_Perish(PersonDcb& soldier, DCB* killer) {
    const bool was_alive = soldier.hit_points > 0;
    soldier.hit_points = std::min<int16_t>(soldier.hit_points, 0);
    soldier.killer = killer;
    if (was_alive && killer) server_ScoreTeamEvent(soldier, killer);
    soldier.death_action = kAnimDeathPungi;
    if (soldier.ai_fn) soldier.ai_fn(soldier, ThinkEvent::kRoundHit, {});
}

bool trooper_IsLockedOut(const PersonDcb& soldier) {
    const DCB* spawner = soldier.spawner;
    return spawner && (spawner->team != soldier.team || spawner->capture < kFullyCaptured);
}
