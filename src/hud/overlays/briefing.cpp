// hud/overlays/briefing.cpp
//
// The pages behind the briefing key: a mission's briefing, or a server's description, rules and scoring.
#include <climits>

#include "code/dcb.h"
#include "code/objects/objectives.h"
#include "core/text/text.h"
#include "glib/text/text_wrap.h"
#include "hud/overlays/overlay.h"
#include "netgame/game_standing.h"
#include "netgame/net_game.h"
#include "session/game_record.h"
#include "session/overlays.h"
#include "session/score/game_summary.h"
#include "weapons/local_player.h"

namespace {

constexpr int kServerPages = 4, kExplainedOnPage = 8;
constexpr int32_t kTabStop = 240;

constexpr struct {
    GameType type;
    const char* item;
    bool has_spawn_points;  // where players may come back, though nobody takes them over
} kRules[] = {
    {GameType::kDeathmatch, "STROVER_RULES_DM", false},
    {GameType::kKingOfTheHill, "STROVER_RULES_KOTH", false},
    {GameType::kTeamDeathmatch, "STROVER_RULES_TDM", true},
    {GameType::kTeamKingOfTheHill, "STROVER_RULES_TKOTH", true},
    {GameType::kCaptureTheFlag, "STROVER_RULES_CTF", false},
    {GameType::kSearchAndDestroy, "STROVER_RULES_SD", true},
    {GameType::kAttackAndDefend, "STROVER_RULES_AD", true},
    {GameType::kFlagball, "STROVER_RULES_FB", false},
    {GameType::kAdvanceAndSecure, "STROVER_RULES_AAS", false},
    {GameType::kConquerAndControl, "STROVER_RULES_CAC", false},
};

// Scoring values that are no points: how long something must last, and how far it must reach.
constexpr int kHoldInterval = 12, kAliveInterval = 36, kFirstDistance = 29, kSecondDistance = 30;
constexpr int kAttackZonePoints = 31, kDefendZonePoints = 32, kHillPoints = 33, kAlivePoints = 35;

const char* BriefingText(bool alternative) {
    if (NetGame.IsClient()) {
        const bool has_other = alternative && !GameStanding.other_briefing.empty();
        return has_other ? GameStanding.other_briefing.c_str() : GameStanding.briefing.c_str();
    }
    for (const char* item : {alternative ? "briefing3" : "briefing2", "briefing2"}) {
        if (const char* text = text_GetExtra("info", item); *text) return text;
    }
    return text_GetExtra("info", "briefing");
}

// The briefing's page that is shown.
TextBox BriefingPage() {
    return {.area = hud_ScaleRect({235, 75, 789, 693}),
            .skip_lines = OverlayState.briefing_marks[OverlayState.briefing_page]};
}

std::string Header(std::string_view mission) {
    // The variant has no name of its own.
    const GameType named =
        NetGame.game_type == GameType::kDeathmatchVariant ? GameType::kDeathmatch : NetGame.game_type;
    const uint32_t seconds = stats_GetPlayTime() / 1000;
    const std::string uptime =
        text_Format("%d %02d:%02d:%02d", {seconds / 86400, seconds / 3600 % 24, seconds / 60 % 60, seconds % 60});
    const std::pair<const char*, std::string> rows[] = {
        {hud_OverlayText("STROVER_SERVERNAME", "!Servername:"), GameSummary.server_name.c_str()},
        {hud_OverlayText("STROVER_MISSIONNAME", "!Missionname:"), std::string(mission)},
        {hud_OverlayText("STROVER_UPTIME", "!Uptime:"), uptime},
        {hud_OverlayText("STROVER_GAMETYPE", "!Gametype:"), game_GameTypeName(named, GameTypeForm::kLong)},
        {hud_OverlayText("STROVER_MAXPLAYERSALLOWED", "!Max Players:"), std::to_string(GameSummary.max_players)},
        {hud_OverlayText("STROVER_NUMPLAYERS", "!Num Players:"),
         std::to_string(NetGame.is_host ? NetGame.server_player_count : NetGame.client_player_count)},
    };
    std::string text;
    for (const auto& [label, value] : rows) text += text_Format("%s\t%s\r\n", {label, value});
    return text;
}

std::string WinConditions() {
    std::string text;
    for (const SummaryExtra& extra : GameSummary.extras.Items()) {
        text += text_Format("%s\t%s\r\n",
                            {text.empty() ? hud_OverlayText("STROVER_ENDGAMECOND_TITLEWIN", "!Win Condition:") : "",
                             hud_EndGameCondText(static_cast<int32_t>(extra.kind), extra.value, "%d")});
    }
    return text;
}

std::string ValueText(const char* stem, int index) {
    const std::string item = text_Format("%s%02d", {stem, index});
    return hud_OverlayText(item, ("!" + item).c_str());
}

// The tab names the penalties where there are none, and lists values without a name, too, on purpose.
enum class ScoreList { kPage, kTab };

// Empty for an interval that nothing is paid by.
std::string ScoreLine(int index, ScoreList list) {
    const ScoreValues& values = GameSummary.vars;
    const std::string name = ValueText("STROVER_STATVAR", index);
    const bool pays_holding = game_IsKingOfTheHill(NetGame.game_type)
                                  ? values[kHillPoints]
                                  : values[kAttackZonePoints] || values[kDefendZonePoints];
    if (name.empty() && list == ScoreList::kPage) return {};
    if ((index == kHoldInterval && !pays_holding) || (index == kAliveInterval && !values[kAlivePoints])) return {};
    if (index == kHoldInterval || index == kAliveInterval)
        return text_Format("%s:\t%d %s\r\n", {name, values[index], hud_OverlayText("SECONDS", "!seconds")});
    if (index == kFirstDistance || index == kSecondDistance)
        return text_Format("%s:\t%d %s\r\n", {name, values[index], hud_OverlayText("METERS", "!meters")});
    return text_Format("%s:\t%+d\r\n", {name, values[index]});
}

std::string Scoring(ScoreList list) {
    std::string points, penalties;
    for (int i = 0; i < std::ssize(GameSummary.vars); ++i) {
        if (GameSummary.vars[i] != 0) (GameSummary.vars[i] > 0 ? points : penalties) += ScoreLine(i, list);
    }
    points = text_Format("%s\r\n%s", {hud_OverlayText("STROVER_RULEPOINTS", "!Points:"), points});
    if (penalties.empty() && list == ScoreList::kPage) return points;
    return text_Format("%s\r\n%s\r\n%s", {points, hud_OverlayText("STROVER_RULEPENALTIES", "!Penalties:"), penalties});
}

std::string Explanations(int skipped, int most) {
    std::string text;
    int place = -skipped;
    for (const int sign : {1, -1}) {
        for (int i = 0; i < std::ssize(GameSummary.vars); ++i) {
            if (int64_t{GameSummary.vars[i]} * sign <= 0) continue;
            const std::string name = ValueText("STROVER_STATVAR", i);
            if (place >= 0 && place < most && !name.empty())
                text += text_Format("<b>%s<-b>\r\n%s\r\n\r\n", {name, ValueText("STROVER_STATVAREXP", i)});
            ++place;
        }
    }
    return text;
}

}  // namespace

void hud_DrawBriefing() {
    hud_DrawOverlayBox({200, 40, 824, 728});
    font_DrawWrappedScaled(GameFonts.bold, BriefingPage(), BriefingText(false));
}

void hud_TurnBriefingPage(int step) {
    const int page = OverlayState.briefing_page + step;
    if (page < 0 || page >= kBriefingPages) return;
    if (step > 0) {
        const int goes_on_at = font_FitWrappedScaled(GameFonts.bold, BriefingPage(), BriefingText(false));
        if (goes_on_at == 0) return;
        OverlayState.briefing_marks[page] = goes_on_at;
    }
    OverlayState.briefing_page = page;
}

void hud_DrawServerInfo() {
    hud_DrawOverlayBox({170, 76, 854, 692});
    if (!GameSummary.valid) return;
    const int page = OverlayState.briefing_page;
    font_SetTabWidth(GameFonts.bold, hud_ScaleX(kTabStop));
    const std::string mission = text_Format("%s (%s)", {GameSummary.mission_name.view(), GameRecord.mission_file});
    font_DrawWrappedScaled(GameFonts.bold, {.area = hud_ScaleRect({212, 114, 812, 644})},
                           page < 2 ? Header(mission) + "\r\n\r\n\r\n\r\n\r\n" +
                                          (page == 0 ? hud_RulesText(false) : Scoring(ScoreList::kPage))
                                    : Explanations((page - 2) * kExplainedOnPage, kExplainedOnPage));

    const int32_t top = HudLayoutValues.hud_top;
    font_DrawCentreScaled(GameFonts.bold, {512, top + 700}, kHudWhite,
                          text_Format(text_GetAlt2("Text", "PAGE", "!Page %i of %i"), {page + 1, kServerPages}));
    font_DrawCentreScaled(GameFonts.bold, {512, top + 720}, kHudWhite,
                          text_GetAlt2("Text", "CHANGE_SCREEN", "!PgUp and PgDn to change pages"));
}

std::string hud_GameInfoText() {
    constexpr const char* kGap = "\r\n\r\n\r\n";
    return Header(GameSummary.mission_name) + WinConditions() + kGap + hud_RulesText(false) + "\r\n" + kGap +
           Scoring(ScoreList::kTab) + kGap + Explanations(0, INT_MAX);
}

std::string hud_RulesText(bool alternative) {
    const int team = LocalPlayer.dcb ? LocalPlayer.dcb->team : kNoTeam;
    std::string text;
    for (const auto& [type, item, has_spawn_points] : kRules) {
        if (type != NetGame.game_type) continue;
        text = hud_OverlayText(item + std::string(!game_IsTeamGame(type) ? ""
                                                  : team == 1            ? "_B"
                                                  : team == 2            ? "_R"
                                                                         : "_G"),
                               "!");
        if (has_spawn_points && !dcb_Objectives().empty())
            text += std::string("\r\n\r\n") + hud_OverlayText("STROVER_RULES_PSPGAMES", "!");
    }
    return text + (game_IsCoop(NetGame.game_type) ? "" : "\r\n") + BriefingText(alternative);
}

std::string hud_EndGameCondText(int32_t kind, int32_t value, std::string_view form) {
    constexpr const char* kKinds[] = {"XP",    "ENEMYKILLS", "ZONETIME", "BLUETGTS",  "REDTGTS",
                                      "FLAGS", "BLUEFLAGS",  "REDFLAGS", "TIMELIMIT", "OBJECTIVES"};
    if (kind >= 0 && kind < std::ssize(kKinds))
        form = hud_OverlayText(std::string("STROVER_ENDGAMECOND_") + kKinds[kind], "!?? %ld");
    return text_Format(form, {value});
}
