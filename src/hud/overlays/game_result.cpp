// hud/overlays/game_result.cpp
//
// The end of a game over the network, and the roster that stands beside its menu.
#include <utility>

#include "code/avatars/charattr.h"
#include "code/dcb.h"
#include "core/text/text.h"
#include "hud/hud.h"
#include "hud/overlays/overlay.h"
#include "menus/in_game_menu.h"
#include "netgame/game_standing.h"
#include "netgame/net_game.h"
#include "netgame/player_list.h"
#include "platform/time.h"
#include "session/overlays.h"
#include "session/session.h"
#include "session/spectator.h"
#include "weapons/local_player.h"

namespace {

constexpr uint32_t kResultMs = 6000;
constexpr InGamePage kStatisticsPage = {"STAT", "stat.mnu"};
constexpr int32_t kLineStep = 32, kWidestLine = 976;
constexpr int32_t kRosterEnd = 692;
constexpr Argb kClassColor = 0xFFFFFFA0;

// Numbers of "STROVER" texts.
struct Outcomes {
    int team_draw, draw, tie, in_time, at_the_limit;
};

struct OverlayLatches {
    bool result_shown = false, statistics_opened = false;
};
OverlayLatches g_latches;

const char* Numbered(int number) { return hud_OverlayText("STROVER" + std::to_string(number)); }

std::optional<Outcomes> OutcomesOf(GameType type) {
    using enum GameType;
    switch (type) {
        case kDeathmatch:
        case kTeamDeathmatch: return Outcomes{108, 115, 116, 106, 107};
        case kKingOfTheHill:
        case kTeamKingOfTheHill: return Outcomes{105, 117, 118, 103, 104};
        case kDeathmatchVariant:
        case kCaptureTheFlag:
        case kFlagball: return Outcomes{111, 119, 120, 109, 110};
        case kAttackAndDefend:
        case kSearchAndDestroy: return Outcomes{114, 114, 0, 112, 113};
        case kAdvanceAndSecure:
        case kConquerAndControl: return Outcomes{102, 102, 0, 100, 101};
        default: return std::nullopt;
    }
}

const char* SideName(int side) {
    return side == 1 ? hud_OverlayText("STROVER_BLUETEAM", "!Ironmere Team")
                     : hud_OverlayText("STROVER_REDTEAM", "!Rebel Team");
}

bool IsTie() {
    const auto& leaders = GameOverResult.leaders;
    const bool can_tie = !NetGame.IsTeamGame() && !GameOverResult.no_winner;
    return can_tie && !leaders[1].name.empty() && leaders[0].score == leaders[1].score;
}

// In co-operative missions it names a team too, on purpose: the second line says what that means for the player.
std::string Headline() {
    constexpr int kByWinner[] = {32, 33, 61, 62};
    const auto& first = GameOverResult.leaders[0].name;
    if (GameOverResult.no_winner) return Numbered(34);
    if (IsTie()) return Numbered(35);
    if (!NetGame.IsTeamGame())
        return first.empty() ? "" : text_Format(hud_OverlayText("STROVER_PLAYERWIN"), {first.view()});
    return GameOverResult.winner >= 1 && GameOverResult.winner <= 4 ? Numbered(kByWinner[GameOverResult.winner - 1])
                                                                    : "";
}

std::string SecondLine() {
    const GameOverValues& result = GameOverResult;
    if (NetGame.game_type == GameType::kCoopVariant) {
        if (result.no_winner || Spectator.on || !LocalPlayer.dcb) return {};
        return Numbered(LocalPlayer.dcb->team == result.winner ? 1 : 2);
    }
    const std::optional<Outcomes> texts = OutcomesOf(NetGame.game_type);
    if (!texts) return {};
    if (result.no_winner) return Numbered(NetGame.IsTeamGame() ? texts->team_draw : texts->draw);
    if (IsTie())
        return text_Format(Numbered(texts->tie), {result.leaders[0].name.view(), result.leaders[1].name.view()});
    const bool side_won = result.winner == 1 || result.winner == 2;
    const std::string_view winner = !NetGame.IsTeamGame() ? result.leaders[0].name.view()
                                    : side_won            ? SideName(result.winner)
                                                          : "";
    return winner.empty() ? ""
                          : text_Format(Numbered(missionTimer != 0 ? texts->in_time : texts->at_the_limit), {winner});
}

}  // namespace

void hud_ResetGameOver() { g_latches = {}; }

void hud_StepGameOver() {
    const bool is_time_for_statistics = GameOverResult.has_statistics && pl_Ticks() - GameOverResult.time >= kResultMs;
    if (is_time_for_statistics ? g_latches.statistics_opened : std::exchange(g_latches.result_shown, true)) return;

    menu_ResetFlags();
    menu_InGameToggle();  // at once, so that the next picture shows no other page
    if (!is_time_for_statistics) return input_ClearState();
    if (menu_IsOpenInGame()) return;  // the options wait for a key or an answer
    g_latches.statistics_opened = true;
    menu_OpenInGame(kStatisticsPage);
    menu_InGameToggle();
}

void hud_GameOverScreen() {
    if (g_latches.statistics_opened || menu_IsOpenInGame()) return;
    hud_DrawGameResult();
}

void hud_DrawGameResult() {
    hud_DrawOverlayBox({8, HudLayoutValues.hud_top + 8, 1015, HudLayoutValues.hud_bottom - 8});
    const int32_t line_step = std::max(kLineStep, hud_UnscaleXY({0, font_CharHeight(GameFonts.large, '0')}).y);
    int32_t y = 300;
    const auto write = [&](std::string_view text, uint32_t flags = 0) {
        FontRef font = GameFonts.large;  // narrower when two long names would not fit
        const int32_t width = hud_UnscaleXY({font_MeasureScaled(font, text), 0}).x;
        font.scale_x *= std::min(1.0f, static_cast<float>(kWidestLine) / static_cast<float>(std::max(width, 1)));
        font_DrawCentreScaled(font, {kVirtualWidth / 2, y}, kHudGreen, text, flags);
    };
    const auto write_score = [&](std::string_view name, int32_t score) {
        write(text_Format("%s : %d", {name, score}), kFontNoTags);
        y += line_step;
    };

    const std::string headline = Headline(), second = SecondLine();
    write(headline.empty() ? hud_OverlayText("STROVER1", "!Mission Completed") : headline);
    if (!second.empty()) y = std::max(350, y + line_step), write(second);
    y += line_step;
    if (NetGame.IsTeamGame() && NetGame.game_type != GameType::kCoopVariant) {
        for (const int side : {1, 2}) write_score(SideName(side), GameOverResult.side_scores[side - 1]);
    } else if (!NetGame.IsTeamGame()) {
        for (const auto& [name, score] : GameOverResult.leaders) {
            if (!name.empty()) write_score(name, score);
        }
    }
    if (missionTimer < 0) return;  // no limit
    y += line_step;
    const int32_t seconds = missionTimer / kTicksPerSecond;
    write(text_Format("%s : %d:%02d:%02d", {hud_OverlayText("STROVER_GAMETIME", "!Game time"), seconds / 3600,
                                            seconds / 60 % 60, seconds % 60}));
}

// His own side's players; who only watches sees everybody.
void hud_DrawTeamRoster() {
    constexpr const char* kSides[] = {"strcli05", "strcli06", "strcli17", "strcli18"};
    constexpr const char* kClasses[] = {"STROVR_MEDIC", "STROVR_SNIPER", "STROVR_GUNNER", "STROVR_RIFLEMAN",
                                        "STROVR_ENGINEER"};
    if (!NetGame.IsTeamGame()) return;
    const int side = LocalPlayer.dcb ? LocalPlayer.dcb->team : kNoTeam;
    hud_DrawOverlayBox({24, 64, 240, 704}, side >= 1 && side <= 4 ? text_Get("client", kSides[side - 1]) : "");

    int32_t y = 93;
    for (int i = 0; i < std::ssize(kClasses) && y < kRosterEnd; ++i, y += 10) {
        font_DrawLeftScaled(GameFonts.bold, {64, y}, kClassColor, hud_OverlayText(kClasses[i]));
        y += 18;
        for (const ClientPlayerEntry& player : client_PlayerList) {
            const DCB* soldier = player.in_use && y < kRosterEnd ? player.soldier : nullptr;
            const bool listed = soldier && (side == kNoTeam || soldier->team == side);
            if (!listed || soldier->flags.Has(DcbFlag::kHidden) || soldier->char_class != kClassMedic + i) continue;
            font_DrawLeftScaled(GameFonts.bold, {64, y}, kHudGreen, soldier->name, kFontNoTags);
            y += 16;
        }
    }
}
