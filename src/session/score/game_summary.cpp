// session/score/game_summary.cpp
#include "session/score/game_summary.h"

#include "mission/mission_header.h"
#include "netgame/net_game.h"
#include "platform/time.h"
#include "server/host.h"
#include "server/settings.h"

namespace {

// The summary as it travels.
struct WireSummary {
    GameSummaryRecord summary;
    uint8_t game_type;

    void Fields(auto& io) {
        io(summary.server_name, summary.mission_name, game_type, summary.rules_slot, summary.max_players,
           summary.elapsed, summary.vars, summary.extras);
    }
};

void AddGoals(GameSummaryRecord& summary) {
    using enum GameType;
    const auto add = [&](SummaryKind kind, int32_t value) { summary.extras.Add({kind, value}); };
    const auto add_count = [&](SummaryKind kind, int32_t count) {
        if (count > 0) add(kind, count);
    };
    const auto add_limit = [&](SummaryKind kind, int32_t limit, int32_t no_limit) {
        if (limit < no_limit) add(kind, limit);
    };
    const GameType type = summary.game_type;
    if (game_IsCoop(type)) add_count(SummaryKind::kObjectives, mission_WinObjectiveCount(BmsHeader));
    if (type == kDeathmatch || type == kTeamDeathmatch)
        add_limit(SummaryKind::kKillLimit, ServerSettings.max_kills, kNoScoreLimit);
    if (game_IsKingOfTheHill(type)) add_limit(SummaryKind::kZoneLimit, ServerSettings.koth_limit, kNoKothLimit);
    if (type == kSearchAndDestroy || type == kAttackAndDefend) {
        add_count(SummaryKind::kTargetsOfTeam1, Server.targets[0]);
        add_count(SummaryKind::kTargetsOfTeam2, Server.targets[1]);
    }
    if (type == kCaptureTheFlag) {
        add_count(SummaryKind::kFlagsOfTeam2, Server.flags[1]);
        add_count(SummaryKind::kFlagsOfTeam1, Server.flags[0]);
    }
    if (type == kFlagball || type == kDeathmatchVariant)
        add_limit(SummaryKind::kMaxScore, ServerSettings.max_score, kNoScoreLimit);
    if (NetGame.networked && type != kCoopVariant) add_count(SummaryKind::kTimeLimit, ServerSettings.time_limit);
}

}  // namespace

void stats_GameSummary() {
    GameSummary = {};
    if (!NetGame.is_host) return;
    const uint32_t now = pl_Ticks();
    const GameTypeRules* rules = score_GetGameTypeRules(NetGame.game_type);
    GameSummary = {.valid = true,
                   .server_name = AsFixedText{ServerSettings.game_name},
                   .mission_name = AsFixedText{BmsHeader.name},
                   .game_type = NetGame.game_type,
                   .rules_slot = static_cast<uint8_t>(score_RulesSlot(NetGame.game_type)),
                   .max_players = static_cast<uint8_t>(ServerSettings.mpmaxplayers),
                   .elapsed = Server.start_mark != 0 ? now - Server.start_mark : 0,
                   .made = now,
                   .vars = rules ? rules->vars : ScoreValues()};
    AddGoals(GameSummary);
}

bool stats_PackGameSummary(const GameSummaryRecord& summary, BoundedWriter& out) {
    if (summary.valid) tarn_WriteFields(out, WireSummary{summary, static_cast<uint8_t>(summary.game_type)});
    return summary.valid && out.Ok();
}

GameSummaryRecord stats_UnpackGameSummary(ByteSpan bytes) {
    const WireSummary wire = tarn_ReadFields<WireSummary>(bytes);
    GameSummaryRecord summary = wire.summary;
    summary.valid = true;
    summary.game_type = static_cast<GameType>(wire.game_type);
    summary.made = pl_Ticks();
    summary.extras = {};
    for (const SummaryExtra& extra : wire.summary.extras.Items()) {
        if (extra.kind <= SummaryKind::kObjectives) summary.extras.Add(extra);
    }
    return summary;
}

uint32_t stats_GetPlayTime() { return GameSummary.valid ? pl_Ticks() + GameSummary.elapsed - GameSummary.made : 0; }
