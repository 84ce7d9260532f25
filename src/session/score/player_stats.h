// session/score/player_stats.h
//
// What a player, or a team, has done in this mission. Only the host keeps these records, and only score_Event
// (session/score/score_events.h) counts into them. Plain data: `stats = {}` starts afresh.
#pragma once

#include <array>
#include <cstdint>

#include "netgame/game_type.h"
#include "session/score/score_rules.h"

struct DCB;

inline constexpr int32_t kResultPlayed = 1;
inline constexpr int32_t kResultWon = 2;

// No event raises `skill_kills` and `revives`: whom a medic has brought back counts as `medic_saves`. Hosts may show
// their columns all the same.
struct PlayerStats {
    const DCB* object = nullptr;  // his soldier when he last scored; a team has none

    int32_t shots_fired = 0, hits = 0, hits_taken = 0;
    int32_t friendly_kills = 0, enemy_kills = 0, suicides = 0, deaths = 0;
    int32_t multiple_kills = 0, headshot_kills = 0, knife_kills = 0, skill_kills = 0, flag_carrier_kills = 0;
    int32_t them_in_zone_kills = 0, them_in_my_zone_kills = 0, them_in_their_zone_kills = 0;
    int32_t me_in_zone_kills = 0, me_in_my_zone_kills = 0, me_in_their_zone_kills = 0;
    int32_t heals = 0, medic_saves = 0, revives = 0, assists = 0;
    int32_t flags_saved = 0, flags_captured = 0, flag_pickups = 0, targets_destroyed = 0;
    int32_t psp_attempts = 0, psp_takeovers = 0, lfp_takeovers = 0;
    int32_t zone_time = 0, attack_zone_time = 0, defend_zone_time = 0, alive_time = 0;  // seconds
    int32_t experience = 0, item_points = 0;
    int32_t result = kResultPlayed;

    // For the reports to the online service.
    using ByWeapon = std::array<int32_t, 255>;
    using ByClass = std::array<int32_t, 16>;
    ByWeapon shots_by_weapon = {}, hits_by_weapon = {}, hits_taken_by_weapon = {}, kills_by_weapon = {};
    ByWeapon weapon_samples = {};  // how often he was seen with it
    ByClass kills_of_class = {}, kills_as_class = {}, deaths_as_class = {}, class_samples = {};
    std::array<int32_t, 7> kills_by_stance = {};  // 1 standing, 2 crouching, 3 prone; 3 more when aiming
};

inline std::array<PlayerStats, 70> TeamStatsTable;

// Null for a team that has no record.
PlayerStats* stats_OfTeam(int team);

// What the score table shows in that column of the running game.
int32_t stats_GetFieldValue(const PlayerStats& stats, ScoreField field);

// What that game type ranks by. King of the hill goes by the time that the caller has measured.
int32_t stats_GetRankValue(GameType type, const PlayerStats& stats, int32_t zone_value);

// Adds the counters, not the tables by weapon, class and stance.
void stats_AddCounters(const PlayerStats& from, PlayerStats& to);
