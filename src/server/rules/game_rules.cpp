// server/rules/game_rules.cpp
#include "server/rules/game_rules.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "core/text/text.h"
#include "netgame/game_standing.h"
#include "netgame/messages/to_clients.h"
#include "netgame/net_game.h"
#include "platform/time.h"
#include "server/administration/server_log.h"
#include "server/host.h"
#include "server/players.h"
#include "server/players/respawning.h"
#include "server/settings.h"
#include "session/score/player_stats.h"
#include "session/score/score_texts.h"
#include "session/session.h"
#include "session/team_spawn.h"

namespace {

constexpr int kNobody = 0;
constexpr int kEnemyOfPlayers = 2;  // in co-operative missions

constexpr int EnemyOf(int team) { return 3 - team; }

// How the sides stand

bool IsWonByHolding(GameType type) {
    return type == GameType::kAdvanceAndSecure || type == GameType::kConquerAndControl;
}

bool IsWonByDestroying(GameType type) {
    return type == GameType::kSearchAndDestroy || type == GameType::kAttackAndDefend;
}

int32_t ScoreOf(const SrvPlayer& player) {
    return stats_GetRankValue(NetGame.game_type, player.stats, player.zone_seconds);
}

// He lives, or may come back.
bool Stands(const SrvPlayer& player) {
    const DCB* soldier = player.IsInGame() ? player.LiveSoldier() : nullptr;
    const bool has_fallen = !soldier || player.is_out || soldier->flags.Has(DcbFlag::kDead);
    return soldier && (!has_fallen || server_MayComeBack());
}

// The best first.
std::vector<const SrvPlayer*> Ranking() {
    std::vector<const SrvPlayer*> players(server_Players().begin(), server_Players().end());
    std::erase_if(players, [](const SrvPlayer* player) { return player->OnlyWatches(); });
    std::ranges::stable_sort(players, std::ranges::greater(), [](const SrvPlayer* player) { return ScoreOf(*player); });
    return players;
}

bool HasTargets(int team) {
    for (const PoolId pool : {PoolId::kPeople, PoolId::kVehicles, PoolId::kStatics}) {
        for (const DCB& object : dcb_Objects(pool)) {
            const bool is_target = object.def && object.def->attrib.Has(ItemAttrib::kSearchAndDestroy);
            if (is_target && object.team == team && !object.flags.Has(DcbFlag::kDead)) return true;
        }
    }
    return false;
}

// Who has won. Nothing while the game is open

// The score that wins at once; 0 = none does.
int32_t Goal(int team) {
    using enum GameType;
    switch (NetGame.game_type) {
        case kDeathmatch:
        case kTeamDeathmatch: return ServerSettings.max_kills;
        case kKingOfTheHill:
        case kTeamKingOfTheHill: return ServerSettings.koth_limit * 60;
        case kDeathmatchVariant:
        case kFlagball: return ServerSettings.max_score;
        case kCaptureTheFlag: return Server.flags[EnemyOf(team) - 1];
        default: return 0;
    }
}

bool HasWon(int team) {
    const int enemy = EnemyOf(team);
    if (IsWonByHolding(NetGame.game_type)) return spawn_AllSameTeam() == team;
    if (IsWonByDestroying(NetGame.game_type)) return Server.targets[enemy - 1] > 0 && !HasTargets(enemy);
    return Goal(team) > 0 && server_TeamScore(team) >= Goal(team);
}

int LeadingTeam() {
    // Who attacks has lost when the time is up.
    if (NetGame.game_type == GameType::kAttackAndDefend && (Server.targets[0] == 0) != (Server.targets[1] == 0))
        return Server.targets[0] > 0 ? 1 : 2;
    const int32_t first = server_TeamScore(1), second = server_TeamScore(2);
    return first == second ? kNobody : first > second ? 1 : 2;
}

struct Muster {
    int players = 0, standing = 0;  // who live, or may come back
};

// Of all teams for kNobody. Who still loads stands: it ends with the mission's start, or the host puts him out.
Muster Count(int team) {
    Muster muster;
    for (const SrvPlayer* player : server_Players()) {
        const bool is_of_team = team == kNobody || player->team == team || player->team == kNoTeam;
        const bool takes_part = !player->IsInGame() || player->LiveSoldier();
        if (player->OnlyWatches() || !is_of_team || !takes_part) continue;
        ++muster.players;
        muster.standing += !player->IsInGame() || Stands(*player);
    }
    return muster;
}

// Where the fallen don't come back, the last ones standing have won.
std::optional<int> LastStanding() {
    const Muster all = Count(kNobody), blue = Count(1), red = Count(2);
    if (all.standing == all.players) return std::nullopt;
    if (!NetGame.IsTeamGame()) return all.standing <= 1 ? std::optional(kNobody) : std::nullopt;
    if (all.standing == 0) return LeadingTeam();
    if (blue.players == 0 || red.players == 0) return std::nullopt;
    return blue.standing == 0 ? std::optional(2) : red.standing == 0 ? std::optional(1) : std::nullopt;
}

std::optional<int> Winner() {
    if (const std::optional<int> last = LastStanding()) return last;
    const bool time_is_up = missionTimer == 0;
    if (!NetGame.IsTeamGame()) {
        const std::vector<const SrvPlayer*> players = Ranking();
        const bool reached = !players.empty() && Goal(1) > 0 && ScoreOf(*players.front()) >= Goal(1);
        return reached || time_is_up ? std::optional(kNobody) : std::nullopt;
    }
    const bool first = HasWon(1), second = HasWon(2);
    if (first != second) return first ? 1 : 2;
    return first || time_is_up ? std::optional(LeadingTeam()) : std::nullopt;
}

// A co-operative mission has no time limit. But a server must not stay for weeks with one that everybody has left, and
// that whoever comes next may find half done: there the limit counts while nobody is in it.
bool IsDeserted() {
    static uint32_t last_company = 0;
    if (last_company > gameTick) last_company = 0;  // that was another mission
    if (std::ranges::any_of(server_Players(), &SrvPlayer::IsInGame)) last_company = gameTick;
    const uint32_t limit = server_MinutesToTheEnd() * 60 * kTicksPerSecond;
    return NetGame.IsDedicated() && gameTick - last_company >= limit;
}

// No event of the mission need notice that nobody is left who could go on.
std::optional<int> CoopWinner() {
    const Muster all = Count(kNobody);
    const bool lost = all.players > 0 && all.standing == 0;
    return IsDeserted() || lost ? std::optional(kEnemyOfPlayers) : std::nullopt;
}

// The result

void NoteStatistics(const std::vector<const SrvPlayer*>& players) {
    const GameTypeRules* rules = score_GetGameTypeRules(NetGame.game_type);
    if (!rules) return;
    for (const ScoreColumn& column : rules->columns) {
        if (column.shown) GameOverResult.fields.push_back(static_cast<int32_t>(column.field));
    }
    for (const SrvPlayer* player : players) {
        GameOverValues::PlayerRow row = {std::string(player->name.view()), player->team, {}};
        for (const int32_t field : GameOverResult.fields)
            row.values.push_back(stats_GetFieldValue(player->stats, ScoreField{field}));
        GameOverResult.players.push_back(std::move(row));
    }
}

void TellResult() {
    const GameOverValues& result = GameOverResult;
    for (const GameOverValues::PlayerRow& player : result.players) {
        ServerPlayerResult row = {.name = AsFixedText{player.name}, .team = static_cast<int8_t>(player.team)};
        for (const int32_t value : player.values) row.values.Add(value);
        net_SendMessage(kToOthers, row);
    }
    ServerGameResult told = {.winner = static_cast<int8_t>(result.winner),
                             .no_winner = result.no_winner,
                             .side_scores = result.side_scores,
                             .leaders = result.leaders};
    for (const int32_t field : result.fields) told.fields.Add(static_cast<uint8_t>(field));
    net_SendMessage(kToOthers, told);
}

std::string Outcome() {
    const int32_t winner = GameOverResult.winner;
    const bool is_coop = game_IsCoop(NetGame.game_type);
    if (!NetGame.IsTeamGame() || (is_coop && winner == kNobody)) return "the mission is over";
    if (is_coop) return winner == kEnemyOfPlayers ? "the mission has failed" : "the mission is completed";
    const auto& [blue, red] = GameOverResult.side_scores;
    const char* name = winner == 1 ? "the blue team" : winner == 2 ? "the red team" : "nobody";
    return text_Format("%s has won, %s to %s", {name, score_StandingText(blue), score_StandingText(red)});
}

void LogResult() {
    std::string line = Outcome();
    for (const auto& [name, score] : GameOverResult.leaders) {
        if (!name.empty()) line += text_Format("; %s %s", {name.view(), score_StandingText(score)});
    }
    server_Log(line);
}

void TellDeeds() {
    for (const SrvPlayer* player : server_Players()) {
        ServerPlayerStats told = {};
        told.deeds.Add({AsFixedText{"KILLS"}, player->stats.enemy_kills});
        told.deeds.Add({AsFixedText{"DEATHS"}, player->stats.deaths});
        net_SendMessage(ToPlayer(*player), told);
    }
}

}  // namespace

int32_t server_TeamScore(int team) {
    if (IsWonByHolding(NetGame.game_type)) return spawn_CountTeam(team);
    return stats_GetRankValue(NetGame.game_type, *stats_OfTeam(team), GameStanding.holds[team - 1].seconds);
}

bool server_CountsWins() {
    using enum GameType;
    const GameType type = NetGame.game_type;
    return type == kTeamDeathmatch || type == kTeamKingOfTheHill || type == kCaptureTheFlag;
}

void server_TickGameRules() {
    const bool is_open = NetGame.IsNetworkHost() && server_GameGoesOn();
    if (!is_open || gameTick % kTicksPerSecond != 0) return;
    const std::optional<int> winner = game_IsCoop(NetGame.game_type) ? CoopWinner() : Winner();
    if (winner) server_MissionEnd(*winner);
}

void server_ShowResult(int32_t winner) {
    std::vector<const SrvPlayer*> players = Ranking();
    GameOverResult = {.winner = winner, .side_scores = {server_TeamScore(1), server_TeamScore(2)}, .time = pl_Ticks()};
    const bool stands_last = !NetGame.IsTeamGame() && LastStanding() == winner && Count(winner).standing > 0;
    if (stands_last) std::ranges::stable_partition(players, [](const SrvPlayer* player) { return Stands(*player); });
    for (size_t i = 0; i < std::min(players.size(), GameOverResult.leaders.size()); ++i)
        GameOverResult.leaders[i] = {AsFixedText{players[i]->name.view()}, ScoreOf(*players[i])};
    GameOverResult.no_winner =
        NetGame.IsTeamGame() ? winner == kNobody : !stands_last && GameOverResult.leaders[0].score <= 0;
    NoteStatistics(players);
    GameOverResult.has_statistics = true;
    LogResult();
    TellResult();
    if (NetGame.connect_type == ConnectType::kOnline) TellDeeds();
}
