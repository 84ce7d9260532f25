// characters/hit_reaction.cpp
#include "characters/hit_reaction.h"

#include "characters/soldier/body.h"
#include "code/ammo/ammodef.h"
#include "netgame/net_game.h"
#include "session/game_record.h"
#include "terrain/sky/env_def.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kStunFlash = 128, kWoundLevel = 20;
constexpr int32_t kAlarmOfAHit = 10, kFullAlarm = 25;

constexpr int32_t kAlreadyFlying = 0x1000;
constexpr int32_t kThrow = 0x2400, kThrowUp = 0x1400, kShoveOfABody = 0x900, kNudge = 0x400;
constexpr int32_t kBlindness = 0xA000, kBlack = 0x8000;  // levels of dimming

bool Wounds(const AMMODEF& ammo) {
    return ammo.kz_type == KillZone::kNone || (ammo.kz_type != KillZone::kMedic && ammo.kz_damage > 0);
}

bool SharesGroup(const DCB& victim, const DCB* attacker) {
    return attacker && attacker->mission_group == victim.mission_group;
}

// `severity` is 4 from the front and 3 from behind. His own side's flash wears off sooner.
void Blind(const DCB& victim, const DCB* attacker, int32_t severity) {
    const bool has_team_mates = !NetGame.networked || NetGame.IsTeamGame();
    const bool friendly =
        attacker == &victim || (has_team_mates && SharesGroup(victim, attacker) && attacker->team == victim.team);
    if (friendly && NetGame.networked && GameRecord.attributes.Has(GameAttribute::kNoFriendlyFire)) return;

    LocalPlayer.whiteout = kFullFlash;
    EnvDef.dim_level = kBlindness;
    // In an enemy's flash the severity cancels out, on purpose.
    EnvDef.dim_decay = friendly ? kBlack / (31 * severity) : 8192 * severity / (155 * severity / 2);
}

void Push(DCB& victim, Knockback kind, int32_t away) {
    FixVec3& velocity = victim.vel;
    const bool dead = soldier_IsDead(victim);
    const auto fling = [&](int32_t along, int32_t up) { velocity += math_AlongYaw(away, along) + FixVec3{0, 0, up}; };

    if (kind == Knockback::kBlast && velocity.z < kAlreadyFlying) {
        fling(dead ? kThrow / 2 : kThrow, dead ? kThrowUp / 2 : kThrowUp);
    } else if (kind == Knockback::kShove && math_Abs(velocity.x) + math_Abs(velocity.y) < kAlreadyFlying) {
        fling(dead ? kShoveOfABody : kThrow, 0);
    } else if (kind == Knockback::kNudge && velocity.z < kAlreadyFlying) {
        fling(kNudge, kNudge);
    }
}

}  // namespace

void soldier_HitReaction(DCB& victim, const AMMODEF* ammo, DCB* attacker) {
    PersonDcb* soldier = AsPerson(&victim);
    if (!soldier) return;

    if (ammo && player_IsLocal(victim)) {
        if (Knockback{ammo->kz_physics} == Knockback::kStun)
            LocalPlayer.whiteout = std::max(LocalPlayer.whiteout, kStunFlash);
        if (Wounds(*ammo)) LocalPlayer.hurt_level = std::min(LocalPlayer.hurt_level + kWoundLevel, kFullFlash);
    }
    if (attacker == &victim) return;
    soldier->alert = true;
    if (soldier->alert_count < kFullAlarm) soldier->alert_count += kAlarmOfAHit;
    soldier->last_attacker = attacker;
}

void soldier_HitKnockback(uint8_t reaction, DCB& victim, Knockback kind, FixVec3 source, const DCB* attacker) {
    PersonDcb* soldier = AsPerson(&victim);
    if (!soldier) return;
    const int32_t away = math_Bearing(victim.loc.pos - source);
    const int32_t severity = math_AngleBetween(victim.loc.yaw, away) > kQuarterTurn ? 4 : 3;

    if (reaction != 0 && !soldier_IsDead(victim)) {
        soldier->hit_reaction = reaction;
        victim.state_timer = victim.flags.Has(DcbFlag::kPlayer) ? 1
                             : SharesGroup(victim, attacker)    ? severity / 2
                                                                : 12 * severity;
    }
    if (victim.flags.Has(DcbFlag::kOnGuard)) return;
    if (kind == Knockback::kStun && player_IsLocal(victim)) Blind(victim, attacker, severity);
    Push(victim, kind, away);
}
