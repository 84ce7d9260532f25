// session/score/score_rules.cpp
#include "session/score/score_rules.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <span>
#include <string>

#include "core/byte_reader.h"
#include "core/files/file.h"
#include "core/files/file_copy.h"
#include "core/files/parse.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "netgame/net_game.h"
#include "platform/files.h"

namespace {

constexpr char kFile[] = "score.ini";
constexpr int32_t kVersion = 36;
constexpr size_t kLongestLine = 2047;
constexpr int kCoopSlot = 2;
constexpr int kSlotWithoutRules = 12;

// clang-format off
constexpr std::string_view kFieldWords[] = {  // from ScoreField::kSuicides
    "NUMSUICIDES", "NUMFRIENDLYKILLS", "NUMENEMYKILLS", "NUMDEATHS", "NUMSECONDSINZONE", "NUMFLAGSCAPTURED",
    "NUMFLAGSSAVED", "NUMTARGETSDESTROYED", "NUMSHOTSFIRED", "NUMMEDICSAVES", "NUMREVIVES", "NUMPSPATTEMPTS",
    "NUMPSPTAKEOVERS", "NUMFLAGCARRIERKILLS", "NUMMULTIPLEKILLS", "NUMHEADSHOTKILLS", "NUMKNIFEKILLS",
    "NUMTHEMINZONEKILLS", "EXPERIENCEPOINTS", "ITEMPOINTS", "NUMSHOTSPERKILL", "NUMMEINZONEKILLS",
    "NUMTHEMINMYZONEKILLS", "NUMMEINMYZONEKILLS", "NUMTHEMINTHEIRZONEKILLS", "NUMMEINTHEIRZONEKILLS", "NUMSKILLKILL",
    "NUMTHEMINFLAGZONEKILLS", "NUMMEINFLAGZONEKILLS", "NUMASSISTS", "NUMENEMYSNIPERKILLS", "NUMLFPTAKEOVERS",
};

constexpr std::string_view kVarWords[] = {
    "FIRE", "HIT", "FRIENDLYKILL", "ENEMYKILL", "SUICIDE", "DEATH", "MEDICHEAL", "MEDICSAVE", "RESPAWN", "FLAGSAVE",
    "FLAGCAPTURE", "FLAGPICKUP", "ZONEQUANTUM", "DESTROYTARGET", "PSPATTEMPT", "PSPTAKEOVER", "MULTIPLEKILL",
    "HEADSHOTKILL", "KNIFEKILL", "SKILLKILL", "FLAGCARRIERKILL", "THEMINZONEKILL", "MEINZONEKILL", "THEMINMYZONEKILL",
    "MEINMYZONEKILL", "THEMINTHEIRZONEKILL", "MEINTHEIRZONEKILL", "ASSISTS", "ENEMYSNIPERKILL",
    "SNIPERSKILLKILLDISTANCEMIN", "SNIPERSKILLKILLDISTANCEMAX", "INAZONE", "INDZONE", "INZONE", "LFPTAKEOVER", "ALIVE",
    "ALIVEQUANTUM",
};
// clang-format on
static_assert(std::size(kFieldWords) == static_cast<size_t>(ScoreField::kLfpTakeovers));
static_assert(std::size(kVarWords) == static_cast<size_t>(ScoreVar::kAliveQuantum) + 1);

// By slot, from 1.
constexpr GameType kSlotTypes[] = {
    GameType::kTeamDeathmatch,    GameType::kCoopVariant,      GameType::kTeamKingOfTheHill,
    GameType::kKingOfTheHill,     GameType::kSearchAndDestroy, GameType::kAttackAndDefend,
    GameType::kCaptureTheFlag,    GameType::kFlagball,         GameType::kAdvanceAndSecure,
    GameType::kConquerAndControl, GameType::kDeathmatch,       GameType::kDeathmatchVariant,
};

struct ScoreRules {
    ScoreFanfare fanfare;
    std::vector<GameTypeRules> slots;  // from slot 1
};

std::unique_ptr<ScoreRules> g_rules;

// The defaults

using Columns = std::vector<ScoreColumn>;
using Values = std::initializer_list<std::pair<ScoreVar, int32_t>>;

Columns operator+(Columns first, const Columns& second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

// The columns stand between the experience and the shots for a kill.
GameTypeRules Rules(std::string_view name, const Columns& columns, Values values) {
    GameTypeRules rules = {name,
                           Columns{{ScoreField::kExperience, 1}} + columns + Columns{{ScoreField::kShotsPerKill, 1}}};
    using enum ScoreVar;
    for (const Values& list :
         {Values{{kEnemyKill, 5}, {kMultipleKill, 10}, {kHeadshotKill, 5}, {kKnifeKill, 1}}, values}) {
        for (const auto& [var, value] : list) rules.vars[static_cast<size_t>(var)] = value;
    }
    return rules;
}

GameTypeRules TeamRules(std::string_view name, const Columns& columns, Values values) {
    GameTypeRules rules = Rules(name, columns, values);
    rules.vars[static_cast<size_t>(ScoreVar::kMedicHeal)] = 1;
    rules.vars[static_cast<size_t>(ScoreVar::kMedicSave)] = 2;
    // Also for games in which nobody can take one, on purpose: so the hosts' files have it, and its columns.
    rules.vars[static_cast<size_t>(ScoreVar::kPspTakeover)] = 12;
    return rules;
}

std::vector<GameTypeRules> DefaultRules() {
    using F = ScoreField;
    using enum ScoreVar;
    const Columns alone = {{F::kEnemyKills, 1}, {F::kDeaths, 1}, {F::kSuicides, 0}};
    const Columns team = {{F::kEnemyKills, 1}, {F::kFriendlyKills, 0}, {F::kDeaths, 1}, {F::kSuicides, 0},
                          {F::kAssists, 1},    {F::kMedicSaves, 1},    {F::kRevives, 0}};
    const Columns coop = {
        {F::kEnemyKills, 1}, {F::kDeaths, 1}, {F::kAssists, 1}, {F::kMedicSaves, 1}, {F::kRevives, 1}};
    const Columns skill = {{F::kHeadshotKills, 0}, {F::kKnifeKills, 0}, {F::kSkillKills, 0}};
    const Columns feats = Columns{{F::kMultipleKills, 0}} + skill;
    const Columns points = {{F::kPspAttempts, 0}, {F::kPspTakeovers, 1}};
    const Columns minor_points = {{F::kPspAttempts, 0}, {F::kPspTakeovers, 0}};
    const Columns front = Columns{{F::kLfpTakeovers, 1}} + points;
    const Columns hill = {{F::kSecondsInZone, 1}, {F::kMeInZoneKills, 1}, {F::kThemInZoneKills, 1}};
    const Columns targets = {{F::kTargetsDestroyed, 1}};
    const Columns flags = {{F::kFlagsCaptured, 1}, {F::kFlagsSaved, 1}, {F::kFlagCarrierKills, 1}};
    const Columns ball = {
        {F::kFlagsCaptured, 1}, {F::kFlagCarrierKills, 1}, {F::kMeInFlagZoneKills, 1}, {F::kThemInFlagZoneKills, 1}};
    const Values advance = {
        {kZoneQuantum, 5}, {kMeInMyZoneKill, 2}, {kMeInTheirZoneKill, 2}, {kInAttackZone, 1}, {kLfpTakeover, 15}};
    return {
        TeamRules("TDM", team + minor_points + skill, {}),
        TeamRules("COOP", coop, {}),
        TeamRules("TKOTH", hill + team + points + feats,
                  {{kEnemyKill, 2}, {kZoneQuantum, 10}, {kThemInZoneKill, 5}, {kMeInZoneKill, 5}, {kInZone, 1}}),
        Rules("KOTH", hill + alone + feats,
              {{kEnemyKill, 2}, {kZoneQuantum, 5}, {kThemInZoneKill, 5}, {kMeInZoneKill, 5}, {kInZone, 1}}),
        TeamRules("SD", targets + team + points + feats,
                  {{kDestroyTarget, 50}, {kMeInMyZoneKill, 2}, {kMeInTheirZoneKill, 2}}),
        TeamRules("AD", targets + team + points + feats,
                  {{kDestroyTarget, 50}, {kThemInMyZoneKill, 1}, {kMeInMyZoneKill, 2}}),
        TeamRules("CTF", flags + team + minor_points + feats,
                  {{kFlagSave, 10}, {kFlagCapture, 20}, {kFlagPickup, 2}, {kFlagCarrierKill, 5}}),
        TeamRules("FB", ball + team + minor_points + feats,
                  {{kFlagCapture, 40}, {kFlagPickup, 2}, {kFlagCarrierKill, 5}}),
        TeamRules("AAS", team + front + feats, advance),
        // With the columns of "FB" and not its sibling's, on purpose: so the hosts' files have it.
        TeamRules("CAC", ball + team + front + feats, advance),
        Rules("DM", alone + feats, {}),
    };
}

// The file

std::string BlockText(const GameTypeRules& rules) {
    std::string text = text_Format("\n\nGAMETYPE \"%s\"\n\n", {rules.name});
    for (const ScoreColumn& column : rules.columns) {
        text += text_Format("FIELD \"%s\" %d\n", {kFieldWords[static_cast<size_t>(column.field) - 1], column.shown});
    }
    text += '\n';
    for (size_t var = 0; var < std::size(kVarWords); ++var)
        text += text_Format("VAR \"%s\" %d\n", {kVarWords[var], rules.vars[var]});
    return text;
}

void SaveIni(const ScoreRules& rules) {
    const std::string dashes = "//" + std::string(51, '-');
    std::string text = text_Format("%s\n// Tharbonic Score INI file\n%s\n\nVERSION %d\n\nEXP_FANFARE %d %d\n\n",
                                   {dashes, dashes, kVersion, rules.fanfare.low, rules.fanfare.high});
    for (const std::string_view word : kFieldWords) text += text_Format("// FIELD \"%s\"\n", {word});
    text += '\n' + BlockText(rules.slots[kCoopSlot - 1]);  // a second time below, on purpose: that one holds
    for (const GameTypeRules& slot : rules.slots) text += BlockText(slot);
    pl_WriteTextFile(kFile, text);
}

using Words = std::vector<std::string>;

std::vector<Words> Statements(std::string_view text) {
    std::vector<Words> statements;
    while (!text.empty()) {
        const std::string_view line = text.substr(0, std::min(text.find_first_of({"\r\n\0", 3}), kLongestLine));
        text.remove_prefix(std::min(line.size() + 1, text.size()));
        // A single slash is enough, in either of the first two places, on purpose.
        if (line.substr(0, 2).find('/') != std::string_view::npos) continue;
        if (Words words = str_SplitArgs(line); words.size() >= 2) statements.push_back(std::move(words));
    }
    return statements;
}

bool Is(const Words& words, std::string_view keyword) { return str_EqualNoCase(words[0], keyword); }

std::optional<size_t> IndexOf(std::span<const std::string_view> keywords, std::string_view word) {
    const auto found = std::ranges::find_if(keywords, [&](std::string_view k) { return str_EqualNoCase(k, word); });
    return found == keywords.end() ? std::nullopt : std::optional<size_t>(found - keywords.begin());
}

struct IniReader {
    ScoreRules& rules;
    GameTypeRules* block = nullptr;
    bool has_own_columns = false;

    void BeginBlock(const Words& words) {
        const auto found =
            std::ranges::find_if(rules.slots, [&](auto& slot) { return str_EqualNoCase(slot.name, words[1]); });
        block = found == rules.slots.end() ? nullptr : &*found;
        has_own_columns = false;
    }

    void AddColumn(size_t word_index, int32_t shown) {
        if (!std::exchange(has_own_columns, true)) block->columns.clear();
        if (block->columns.size() == kMaxScoreColumns) return;
        block->columns.push_back({static_cast<ScoreField>(word_index + 1), static_cast<uint8_t>(shown)});
    }

    void Read(const Words& words) {
        if (Is(words, "GAMETYPE")) return BeginBlock(words);
        if (words.size() < 3) return;
        const int32_t value = parse_Int(words[2]);
        if (Is(words, "EXP_FANFARE")) {
            const ScoreFanfare pair = {static_cast<uint8_t>(parse_Int(words[1])), static_cast<uint8_t>(value)};
            if (pair.low != 0 && pair.low < pair.high) rules.fanfare = pair;
        } else if (block && Is(words, "FIELD")) {
            if (const auto index = IndexOf(kFieldWords, words[1])) AddColumn(*index, value);
        } else if (block && Is(words, "VAR")) {
            if (const auto index = IndexOf(kVarWords, words[1])) block->vars[*index] = value;
        }
    }
};

// A file that cannot be read is left as it is.
void LoadIni(ScoreRules& rules) {
    const std::optional<std::vector<uint8_t>> bytes = pl_ReadFile(kFile);
    if (!bytes) return;
    const std::vector<Words> statements = Statements(AsText(*bytes));
    int32_t version = 0;
    for (const Words& words : statements) {
        if (Is(words, "VERSION")) version = parse_Int(words[1]);
    }
    if (version != kVersion) {
        sys_SetFileAside(kFile, text_Format("it lacks the line \"VERSION %d\"", {kVersion}));
        return SaveIni(rules);
    }
    IniReader reader = {rules};
    for (const Words& words : statements) reader.Read(words);
}

}  // namespace

void score_CreateRules() {
    g_rules = std::make_unique<ScoreRules>(ScoreRules{.slots = DefaultRules()});
    file_IsSingleFile(kFile) ? LoadIni(*g_rules) : SaveIni(*g_rules);
}

void score_FreeRules() { g_rules.reset(); }

int score_RulesSlot(GameType type) {
    const auto found = std::ranges::find(kSlotTypes, type);
    return found == std::end(kSlotTypes) ? kCoopSlot : static_cast<int>(found - kSlotTypes) + 1;
}

const GameTypeRules* score_GetGameTypeRules(GameType type) {
    const int slot = score_RulesSlot(type);
    return g_rules && slot != kSlotWithoutRules ? &g_rules->slots[slot - 1] : nullptr;
}

ScoreField score_DecidingField(GameType type) {
    using enum GameType;
    switch (type) {
        case kCoop:
        case kCoopVariant: return ScoreField::kExperience;
        case kAdvanceAndSecure:
        case kConquerAndControl: return ScoreField::kLfpTakeovers;
        case kDeathmatch:
        case kTeamDeathmatch: return ScoreField::kEnemyKills;
        case kKingOfTheHill:
        case kTeamKingOfTheHill: return ScoreField::kSecondsInZone;
        case kSearchAndDestroy:
        case kAttackAndDefend: return ScoreField::kTargetsDestroyed;
        case kCaptureTheFlag:
        case kFlagball:
        case kDeathmatchVariant: return ScoreField::kFlagsCaptured;
    }
    return {};
}

int32_t score_GetVar(ScoreVar var) {
    const GameTypeRules* rules = score_GetGameTypeRules(NetGame.game_type);
    return rules && static_cast<size_t>(var) < rules->vars.size() ? rules->Var(var) : 0;
}

ScoreFanfare score_GetFanfare() { return g_rules ? g_rules->fanfare : ScoreFanfare(); }

int score_SelectGameRules() {
    const GameTypeRules* rules = score_GetGameTypeRules(NetGame.game_type);
    hud_ScoreTable = rules ? rules->columns : Columns();
    return score_RulesSlot(NetGame.game_type);
}
