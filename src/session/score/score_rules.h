// session/score/score_rules.h
//
// The scoring rules of the game types: which columns the score table has, and what each deed is worth.
// A host may change them in "score.ini".
#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <vector>

#include "netgame/game_type.h"

// The columns.
enum class ScoreField : int32_t {
    kSuicides = 1,
    kFriendlyKills,
    kEnemyKills,
    kDeaths,
    kSecondsInZone,
    kFlagsCaptured,
    kFlagsSaved,
    kTargetsDestroyed,
    kShotsFired,
    kMedicSaves,
    kRevives,
    kPspAttempts,
    kPspTakeovers,
    kFlagCarrierKills,
    kMultipleKills,
    kHeadshotKills,
    kKnifeKills,
    kThemInZoneKills,
    kExperience,
    kItemPoints,
    kShotsPerKill,
    kMeInZoneKills,
    kThemInMyZoneKills,
    kMeInMyZoneKills,
    kThemInTheirZoneKills,
    kMeInTheirZoneKills,
    kSkillKills,
    kThemInFlagZoneKills,
    kMeInFlagZoneKills,
    kAssists,
    kEnemySniperKills,
    kLfpTakeovers,
};
inline constexpr size_t kScoreFields = 33;

// The values: experience points, but for the two quanta (seconds) and the two distances.
enum class ScoreVar : int32_t {
    kFire,
    kHit,
    kFriendlyKill,
    kEnemyKill,
    kSuicide,
    kDeath,
    kMedicHeal,
    kMedicSave,
    kRespawn,
    kFlagSave,
    kFlagCapture,
    kFlagPickup,
    kZoneQuantum,
    kDestroyTarget,
    kPspAttempt,
    kPspTakeover,
    kMultipleKill,
    kHeadshotKill,
    kKnifeKill,
    kSkillKill,
    kFlagCarrierKill,
    kThemInZoneKill,
    kMeInZoneKill,
    kThemInMyZoneKill,
    kMeInMyZoneKill,
    kThemInTheirZoneKill,
    kMeInTheirZoneKill,
    kAssists,
    kEnemySniperKill,
    kSniperSkillKillDistanceMin,
    kSniperSkillKillDistanceMax,
    kInAttackZone,
    kInDefendZone,
    kInZone,
    kLfpTakeover,
    kAlive,
    kAliveQuantum,
};
inline constexpr int kScoreVars = 38;
using ScoreValues = std::array<int32_t, kScoreVars>;

struct ScoreColumn {
    ScoreField field;
    uint8_t shown;  // 0 = only in the table's small layout

    bool operator==(const ScoreColumn&) const = default;
    void Fields(auto& io) { io(field, shown); }
};
inline constexpr size_t kMaxScoreColumns = 34;

struct GameTypeRules {
    std::string_view name;
    std::vector<ScoreColumn> columns;
    ScoreValues vars = {};

    int32_t Var(ScoreVar var) const { return vars[static_cast<size_t>(var)]; }
};

// Gains of experience from which on the second and the third fanfare play; 0 = none plays.
struct ScoreFanfare {
    uint8_t low = 0, high = 0;
};

// Replaces the rules by the defaults and what the file says. A file that is missing or of another version is
// written anew. Runs before the heaps exist.
void score_CreateRules();
void score_FreeRules();

// 1 to 11, or 12 for the game type that has no rules.
int score_RulesSlot(GameType type);

// Null without rules.
const GameTypeRules* score_GetGameTypeRules(GameType type);

// What a game of that type is won by, and ranks its players by.
ScoreField score_DecidingField(GameType type);

// Of the running game; 0 without rules.
int32_t score_GetVar(ScoreVar var);

ScoreFanfare score_GetFanfare();

// The columns of the HUD's score table. score_SelectGameRules makes them the running game's, and answers its slot.
inline std::vector<ScoreColumn> hud_ScoreTable;
int score_SelectGameRules();
