// session/score/score_events.cpp
#include "session/score/score_events.h"

#include <optional>

#include "code/dcb.h"
#include "code/items/itemdef.h"
#include "code/weapons/weapondef.h"
#include "server/players.h"
#include "session/score/player_stats.h"

namespace {

using S = PlayerStats;
using Counter = int32_t PlayerStats::*;

constexpr uint32_t kInAZone = 0x1;

// Experience

PlayerStats* StatsOf(const DCB* soldier) {
    SrvPlayer* player = soldier ? server_FindPlayerByObject(*soldier) : nullptr;
    return player ? &player->stats : nullptr;
}

void AddExperience(PlayerStats& stats, int32_t points);

void CreditAssist(const DCB* helper, int32_t points) {
    if (PlayerStats* stats = StatsOf(helper)) {
        AddExperience(*stats, points);
        ++stats->assists;
    }
}

// Who drives him gets half, and who drives that one a quarter; they share in turn, until nothing is left.
// That counts as an assist also where the half or the quarter is no point, on purpose.
void AddExperience(PlayerStats& stats, int32_t points) {
    stats.experience += points;
    const DCB* driver = points > 0 && stats.object ? stats.object->holder : nullptr;
    if (!driver) return;
    CreditAssist(driver, points >> 1);
    CreditAssist(driver->holder, points >> 2);
}

void CountAt(auto& table, int32_t index) {
    if (static_cast<size_t>(index) < table.size()) ++table[index];
}

// One event

struct Party {
    const DCB* object;
    SrvPlayer* player;
    PlayerStats* team;

    Party(const DCB* of, GameType type)
        : object(of),
          player(of && of->flags.Has(DcbFlag::kPlayer) ? server_FindPlayerByObject(*of) : nullptr),
          team(of && game_IsTeamGame(type) ? stats_OfTeam(of->team) : nullptr) {}

    PlayerStats* Own() const { return player ? &player->stats : nullptr; }
    bool IsSpectator() const { return player && player->spectating; }
    bool IsInZoneOf(const Party& owner) const {
        const auto bit = static_cast<uint32_t>(owner.object->team);
        return owner.team && player->zone_bits > kInAZone && bit < 32 && (player->zone_bits >> bit & 1);
    }

    // For the player and for his team.
    void Each(auto count) const {
        for (PlayerStats* stats : {Own(), team}) {
            if (stats) count(*stats);
        }
    }
};

struct Scoring {
    const GameTypeRules& rules;
    GameType type;
    Party scorer, other;
    int32_t value;

    void Reward(PlayerStats& stats, Counter counter, ScoreVar points, int32_t amount = 1) const {
        if (counter) stats.*counter += amount;
        AddExperience(stats, rules.Var(points));
    }

    void Reward(Counter counter, ScoreVar points, int32_t amount = 1) const {
        scorer.Each([&](PlayerStats& stats) { Reward(stats, counter, points, amount); });
    }

    void RewardIf(bool condition, Counter counter, ScoreVar points) const {
        if (condition) Reward(counter, points);
    }
};

// Kills

int32_t StanceOf(const DCB& soldier) {
    const int32_t posture = soldier.control_bits.Has(Control::kCrouch)  ? 2
                            : soldier.control_bits.Has(Control::kProne) ? 3
                                                                        : 1;
    return posture + (soldier.flags.Has(DcbFlag::kWeaponRaised) ? 3 : 0);
}

void CountEnemyKill(const Scoring& s) {
    const DCB &killer = *s.scorer.object, &victim = *s.other.object;
    s.scorer.Each([&](PlayerStats& stats) {
        CountAt(stats.kills_of_class, victim.char_class);
        CountAt(stats.kills_as_class, killer.char_class);
        CountAt(stats.kills_by_stance, StanceOf(killer));
    });
    s.Reward(&S::enemy_kills, ScoreVar::kEnemyKill);
    s.RewardIf(victim.flags2.Has(DcbFlag2::kSharedKill), &S::multiple_kills, ScoreVar::kMultipleKill);
    s.RewardIf(victim.flags2.Has(DcbFlag2::kHeadShot), &S::headshot_kills, ScoreVar::kHeadshotKill);
    s.RewardIf(victim.flags2.Has(DcbFlag2::kKnifed), &S::knife_kills, ScoreVar::kKnifeKill);
}

void CountZoneKills(const Scoring& s) {
    const Party &me = s.scorer, &them = s.other;
    s.RewardIf(them.player->zone_bits & kInAZone, &S::them_in_zone_kills, ScoreVar::kThemInZoneKill);
    s.RewardIf(me.player->zone_bits & kInAZone, &S::me_in_zone_kills, ScoreVar::kMeInZoneKill);
    s.RewardIf(me.IsInZoneOf(me), &S::me_in_my_zone_kills, ScoreVar::kMeInMyZoneKill);
    s.RewardIf(them.IsInZoneOf(them), &S::them_in_their_zone_kills, ScoreVar::kThemInTheirZoneKill);
    s.RewardIf(me.team && me.IsInZoneOf(them), &S::me_in_their_zone_kills, ScoreVar::kMeInTheirZoneKill);
    s.RewardIf(them.team && them.IsInZoneOf(me), &S::them_in_my_zone_kills, ScoreVar::kThemInMyZoneKill);
}

void CountKillOfPlayer(const Scoring& s) {
    const DCB& victim = *s.other.object;
    if (&victim == s.scorer.object) return s.Reward(&S::suicides, ScoreVar::kSuicide);
    if (s.scorer.team && s.scorer.team == s.other.team) return s.Reward(&S::friendly_kills, ScoreVar::kFriendlyKill);
    CountEnemyKill(s);
    s.RewardIf(victim.flags2.Has(DcbFlag2::kBoreFlag), &S::flag_carrier_kills, ScoreVar::kFlagCarrierKill);
    s.RewardIf(victim.char_class == kClassSniper, nullptr, ScoreVar::kEnemySniperKill);
    CountZoneKills(s);
}

void CountKill(const Scoring& s) {
    const DCB *killer = s.scorer.object, *victim = s.other.object;
    if (!killer) return;
    // Who drives or mans the killer is paid. The victim is no friend of theirs: those are safe from all but players.
    if (!s.scorer.player) return CreditAssist(killer->holder, s.rules.Var(ScoreVar::kEnemyKill) >> 1);
    if (s.other.player) return CountKillOfPlayer(s);
    if (victim && dcb_IsPerson(*victim)) {
        if (killer->team != kNoTeam && victim->team != kNoTeam && killer->team != victim->team) CountEnemyKill(s);
        return;
    }
    s.scorer.Each([&](PlayerStats& stats) { CountAt(stats.deaths_as_class, killer->char_class); });
    s.Reward(&S::deaths, ScoreVar::kDeath);
}

// The other events that are more than a counter

void CountShot(const Scoring& s) {
    s.scorer.Each([&](PlayerStats& stats) { CountAt(stats.shots_by_weapon, s.value); });
    s.Reward(&S::shots_fired, ScoreVar::kFire);
}

// Without points, on purpose: a HIT in "score.ini" is read and counts for nothing.
void CountHit(const Scoring& s) {
    s.scorer.Each([&](PlayerStats& stats) {
        ++stats.hits;
        CountAt(stats.hits_by_weapon, s.value);
    });
    // Reports count it for who drives or mans what was hit, not for a soldier who is hit himself, on purpose.
    Party(s.other.object ? s.other.object->holder : nullptr, s.type).Each([&](PlayerStats& stats) {
        ++stats.hits_taken;
        CountAt(stats.hits_taken_by_weapon, s.value);
    });
}

// A team's flag scores for the other team, whoever brought it.
void CountCapture(const Scoring& s) {
    const int32_t flag = s.other.object && s.other.object->def ? s.other.object->def->type_id : 0;
    Party winner = s.scorer;
    winner.team = flag == kFlagOfTeam1    ? stats_OfTeam(2)
                  : flag == kFlagOfTeam2  ? stats_OfTeam(1)
                  : flag == kFlagOfNobody ? winner.team
                                          : nullptr;
    winner.Each([&](PlayerStats& stats) { s.Reward(stats, &S::flags_captured, ScoreVar::kFlagCapture); });
}

void CountItemPoints(const Scoring& s) {
    const ItemDefS* item = s.other.object ? s.other.object->def : nullptr;
    if (item) s.scorer.Each([&](PlayerStats& stats) { stats.item_points += item->score; });
}

// These count for the player alone.
void CountPersonal(const Scoring& s, ScoreEvent event, PlayerStats& stats) {
    const DCB& soldier = *s.scorer.object;
    if (event == ScoreEvent::kResult) stats.result = s.value;
    if (event == ScoreEvent::kKillWeapon) CountAt(stats.kills_by_weapon, s.value);
    if (event == ScoreEvent::kSample) {
        CountAt(stats.class_samples, soldier.char_class);
        if (soldier.cur_slot) CountAt(stats.weapon_samples, wpn_GetIndexOfRecord(soldier.cur_slot->weapon));
    }
    if (event == ScoreEvent::kAlive) {
        stats.alive_time += s.rules.Var(ScoreVar::kAliveQuantum);
        stats.experience += s.rules.Var(ScoreVar::kAlive);  // never shared
    }
}

constexpr struct {
    ScoreEvent event;
    Counter counter;
    ScoreVar points;
    bool counts_time = false;
} kPlainEvents[] = {
    {ScoreEvent::kHeal, &S::heals, ScoreVar::kMedicHeal},
    {ScoreEvent::kRevive, &S::medic_saves, ScoreVar::kMedicSave},
    {ScoreEvent::kFlagSaved, &S::flags_saved, ScoreVar::kFlagSave},
    {ScoreEvent::kFlagPickedUp, &S::flag_pickups, ScoreVar::kFlagPickup},
    {ScoreEvent::kTargetDestroyed, &S::targets_destroyed, ScoreVar::kDestroyTarget},
    {ScoreEvent::kPspAttempt, &S::psp_attempts, ScoreVar::kPspAttempt},
    {ScoreEvent::kPspTakeover, &S::psp_takeovers, ScoreVar::kPspTakeover},
    {ScoreEvent::kLfpTakeover, &S::lfp_takeovers, ScoreVar::kLfpTakeover},
    {ScoreEvent::kInZone, &S::zone_time, ScoreVar::kInZone, true},
    {ScoreEvent::kInAttackZone, &S::attack_zone_time, ScoreVar::kInAttackZone, true},
    {ScoreEvent::kInDefendZone, &S::defend_zone_time, ScoreVar::kInDefendZone, true},
};

bool CountPlain(const Scoring& s, ScoreEvent event) {
    for (const auto& row : kPlainEvents) {
        if (row.event != event) continue;
        s.Reward(row.counter, row.points, row.counts_time ? s.rules.Var(ScoreVar::kZoneQuantum) : 1);
        return true;
    }
    return false;
}

}  // namespace

bool score_Event(GameType type, const DCB* scorer, ScoreEvent event, const DCB* other, int32_t value) {
    const GameTypeRules* rules = score_GetGameTypeRules(type);
    if (!rules) return false;
    const Scoring s = {*rules, type, Party(scorer, type), Party(other, type), value};
    if (s.scorer.player) s.scorer.Own()->object = scorer;
    if (s.scorer.IsSpectator() || s.other.IsSpectator()) return true;

    switch (event) {
        case ScoreEvent::kShot: CountShot(s); break;
        case ScoreEvent::kHit: CountHit(s); break;
        case ScoreEvent::kKill: CountKill(s); break;
        case ScoreEvent::kFlagCaptured: CountCapture(s); break;
        case ScoreEvent::kItemPoints: CountItemPoints(s); break;
        case ScoreEvent::kResult:
        case ScoreEvent::kSample:
        case ScoreEvent::kKillWeapon:
        case ScoreEvent::kAlive:
            if (s.scorer.player) CountPersonal(s, event, *s.scorer.Own());
            break;
        default: return CountPlain(s, event);
    }
    return true;
}
