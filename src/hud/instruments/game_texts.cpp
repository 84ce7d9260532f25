// hud/instruments/game_texts.cpp
//
// The texts about the game: its clock, its players and teams, and who holds what.
#include "code/dcb.h"
#include "core/text/text.h"
#include "hud/context.h"
#include "hud/draw.h"
#include "hud/hud.h"
#include "hud/hud_colors.h"
#include "hud/instruments/status_texts.h"
#include "hud/layout.h"
#include "hud/map/radar.h"
#include "netgame/game_standing.h"
#include "netgame/net_game.h"
#include "netgame/status_icons.h"
#include "server/settings.h"
#include "session/game_text.h"
#include "session/screens/game_fonts.h"
#include "session/session.h"
#include "session/spectator.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kQuietSeconds = 3, kTestSeconds = 999;
constexpr GPoint kDefaultPausedPlace = {1000, 4};
constexpr Argb kTeam1Leads = 0xFF4060FF, kTeam2Leads = 0xFFFF2020;
constexpr int32_t kSpectatedLabelRise = 20;  // above the health bar

constexpr struct {
    const char* item;
    Argb color;
} kTeams[] = {
    {"strcli19", kHudGreen},  {"strcli05", kHudLightBlue}, {"strcli06", kHudRed},
    {"strcli17", 0xFFFFFF00}, {"strcli18", 0xFFFF027F},
};

void DrawLine(const HudTextPlace& place, int row, Argb color, std::string_view text) {
    GPoint at = hud_ScaleXY(place.at);
    at.y += row * font_CharHeight(GameFonts.bold, '0');
    hud_DrawTextFont(GameFonts.bold, at, color, text, place.align);
}

void DrawZoneLine() {
    if (!hud_Shows(HudGroup::kZone) || !game_IsKingOfTheHill(NetGame.game_type)) return;
    if (hud_ZoneDepth(*LocalPlayer.dcb) == 0) return;
    const auto [first, second] = GameStanding.holds;
    const Argb color = first.seconds == second.seconds  ? kHudGreen
                       : first.seconds > second.seconds ? kTeam1Leads
                                                        : kTeam2Leads;
    hud_DrawTextScaled(GameFonts.title, HudPos.zone_info.at, color, text_Get("Overlays", "STROVER53"),
                       HudPos.zone_info.align);
}

// What is left to hold; without a limit, what was held.
void DrawHoldTimes() {
    const int32_t minutes = NetGame.is_host ? ServerSettings.koth_limit : GameStanding.koth_limit;
    for (int row = 0; row < std::ssize(GameStanding.holds); ++row) {
        const ZoneHold& hold = GameStanding.holds[row];
        const int32_t shown = minutes < kNoKothLimit ? minutes * 60 - hold.seconds : hold.seconds;
        std::string line =
            text_Format("%2i:%02i %s", {shown / 60, shown % 60, text_Get("Client", kTeams[row + 1].item)});
        if (hold.soldiers != 0) line += text_Format(" (%i)", {hold.soldiers});
        DrawLine(HudPos.game_info, row, kHudWhite, line);
    }
}

const char* SideText() {
    if (GameStanding.defending_team == kNoTeam || HudContext.team == kNoTeam) return "";
    return text_Get("client", HudContext.team == GameStanding.defending_team ? "strcli21" : "strcli20");
}

void DrawPlayerName(GPoint at, Argb color, std::string_view name, HudAlign align) {
    const auto draw = align == HudAlign::kRight    ? font_DrawRightOpaque
                      : align == HudAlign::kCentre ? font_DrawCentreOpaque
                                                   : font_DrawLeftOpaque;
    draw(GameFonts.bold, at, color, name, kFontNoTags);
}

}  // namespace

void hud_DrawConnectionStatus() {
    if (MissionRun.end_sequence) return;
    const int32_t seconds = HudAlternateDisplay ? kTestSeconds : NetGame.IsClient() ? net_SecondsSinceReceive() : 0;
    if (seconds < kQuietSeconds) return;
    DrawLine(HudPos.connection, 0, kHudWhite, text_Format("%s (%i)", {text_Get("Overlays", "STROVER54"), seconds}));
}

void hud_DrawPausedLabel() {
    const GPoint at = HudPos.paused.x != 0 && HudPos.paused.y != 0 ? HudPos.paused : kDefaultPausedPlace;
    font_DrawRightScaled(GameFonts.large, at, kHudGreen, text_Get("Overlays", "STROVER7"));
}

void hud_DrawFlagCarrier() {
    const DCB* carrier = GameStanding.flag_carrier;
    const auto [place, hidden, align] = HudPos.flag_carrier;
    if (hidden || !carrier) return;
    if (NetGame.game_type != GameType::kFlagball && NetGame.game_type != GameType::kDeathmatchVariant) return;

    const char* label = text_Get("Overlays", "STROVER_FLAGCARRIER");
    GPoint joint = hud_ScaleXY(place);  // where the label ends and the name begins
    if (align == HudAlign::kLeft) joint.x += font_MeasureScaled(GameFonts.bold, label);
    if (align == HudAlign::kRight) joint.x -= font_MeasureScaled(GameFonts.bold, carrier->name);
    const bool has_color = carrier->team == 1 || carrier->team == 2;
    font_DrawRightOpaque(GameFonts.bold, joint, HudPos.text_color, label);
    DrawPlayerName(joint, has_color ? hud_TeamColor(carrier->team) : HudPos.text_color, carrier->name, HudAlign::kLeft);
}

void hud_DrawPlayerCount() {
    if (!NetGame.networked || HudPos.player_count.hidden) return;
    const auto draw = [](int row, const char* item, int32_t count) {
        DrawLine(HudPos.player_count, row, HudPos.text_color, text_Format("%s %i", {text_Get("Client", item), count}));
    };
    if (GameStanding.counts_survivors)
        draw(0, "STRCLI25", GameStanding.survivors);
    else
        draw(0, "STRCLI04", GameStanding.listed - GameStanding.spectators);
    if (GameStanding.spectators != 0) draw(1, "STRCLI23", GameStanding.spectators);
}

void hud_DrawMissionClock() {
    if (!NetGame.networked || missionTimer < 0) return;
    const int32_t seconds = missionTimer / kTicksPerSecond;
    const std::string line = text_Format(
        "%s %i:%02i:%02i", {text_Get("Overlays", "STROVER50"), seconds / 3600, seconds / 60 % 60, seconds % 60});
    hud_DrawTextAt(HudPos.text_color, line, HudPos.clock, HudAlign::kRight);
}

void hud_DrawGameInfo() {
    if (HudPos.game_info.hidden) return;
    DrawZoneLine();
    if (NetGame.game_type == GameType::kTeamKingOfTheHill) DrawHoldTimes();
}

void hud_DrawTeamLabel() {
    HudTextPlace place = HudPos.team;
    if (place.hidden || !NetGame.networked || !NetGame.IsTeamGame()) return;
    if (Spectator.on) place.at.y = HudPos.health.top - kSpectatedLabelRise;

    const auto team = static_cast<size_t>(HudContext.team);
    const bool is_known = team < std::size(kTeams);
    const std::string name = text_Get("client", is_known ? kTeams[team].item : "strcli01");
    const Argb color = is_known ? kTeams[team].color : HudPos.text_color;
    if (Spectator.on && !name.empty()) {
        GPoint above = hud_ScaleXY(place.at);
        above.y -= font_Measure(GameFonts.bold, name).height;
        DrawPlayerName(above, color, HudContext.object->name, place.align);
    }
    DrawLine(place, 0, color, name + SideText());
}
