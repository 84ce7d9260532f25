// session/score/player_stats.cpp
#include "session/score/player_stats.h"

#include "netgame/net_game.h"

namespace {

using S = PlayerStats;

// The columns that show one counter as it is.
constexpr struct {
    ScoreField field;
    int32_t PlayerStats::*counter;
} kColumns[] = {
    {ScoreField::kSuicides, &S::suicides},
    {ScoreField::kFriendlyKills, &S::friendly_kills},
    {ScoreField::kEnemyKills, &S::enemy_kills},
    {ScoreField::kDeaths, &S::deaths},
    {ScoreField::kFlagsCaptured, &S::flags_captured},
    {ScoreField::kFlagsSaved, &S::flags_saved},
    {ScoreField::kTargetsDestroyed, &S::targets_destroyed},
    {ScoreField::kShotsFired, &S::shots_fired},
    {ScoreField::kMedicSaves, &S::medic_saves},
    {ScoreField::kRevives, &S::revives},
    {ScoreField::kPspAttempts, &S::psp_attempts},
    {ScoreField::kPspTakeovers, &S::psp_takeovers},
    {ScoreField::kFlagCarrierKills, &S::flag_carrier_kills},
    {ScoreField::kMultipleKills, &S::multiple_kills},
    {ScoreField::kHeadshotKills, &S::headshot_kills},
    {ScoreField::kKnifeKills, &S::knife_kills},
    {ScoreField::kThemInZoneKills, &S::them_in_zone_kills},
    {ScoreField::kExperience, &S::experience},
    {ScoreField::kItemPoints, &S::item_points},
    {ScoreField::kMeInZoneKills, &S::me_in_zone_kills},
    {ScoreField::kThemInMyZoneKills, &S::them_in_my_zone_kills},
    {ScoreField::kMeInMyZoneKills, &S::me_in_my_zone_kills},
    {ScoreField::kThemInTheirZoneKills, &S::them_in_their_zone_kills},
    {ScoreField::kMeInTheirZoneKills, &S::me_in_their_zone_kills},
    {ScoreField::kSkillKills, &S::skill_kills},
    {ScoreField::kAssists, &S::assists},
    {ScoreField::kLfpTakeovers, &S::lfp_takeovers},
};

constexpr int32_t PlayerStats::*kCountersWithoutColumn[] = {
    &S::hits,
    &S::hits_taken,
    &S::heals,
    &S::flag_pickups,
    &S::zone_time,
    &S::attack_zone_time,
    &S::defend_zone_time,
    &S::alive_time,
};

}  // namespace

PlayerStats* stats_OfTeam(int team) {
    return team >= 0 && team < std::ssize(TeamStatsTable) ? &TeamStatsTable[team] : nullptr;
}

int32_t stats_GetFieldValue(const PlayerStats& stats, ScoreField field) {
    switch (field) {
        case ScoreField::kSecondsInZone:
            return game_IsKingOfTheHill(NetGame.game_type) ? stats.zone_time
                                                           : stats.attack_zone_time + stats.defend_zone_time;
        case ScoreField::kShotsPerKill: return stats.enemy_kills > 0 ? stats.shots_fired / stats.enemy_kills : -1;
        case ScoreField::kThemInFlagZoneKills: return stats.them_in_zone_kills;
        case ScoreField::kMeInFlagZoneKills: return stats.me_in_zone_kills;
        default: break;
    }
    for (const auto& column : kColumns) {
        if (column.field == field) return stats.*column.counter;
    }
    return 0;
}

int32_t stats_GetRankValue(GameType type, const PlayerStats& stats, int32_t zone_value) {
    const ScoreField field = score_DecidingField(type);
    return field == ScoreField::kSecondsInZone ? zone_value : stats_GetFieldValue(stats, field);
}

void stats_AddCounters(const PlayerStats& from, PlayerStats& to) {
    for (const auto& column : kColumns) to.*column.counter += from.*column.counter;
    for (const auto counter : kCountersWithoutColumn) to.*counter += from.*counter;
}
