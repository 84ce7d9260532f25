// hud/overlays/overlay_frame.cpp
//
// Which overlays are drawn, and in which order; and the prompts that are a single line.
#include "cine/cinematics.h"
#include "code/dcb.h"
#include "core/state.h"
#include "core/text/text.h"
#include "hud/hud.h"
#include "hud/hud_mode.h"
#include "hud/instruments/message_lines.h"
#include "hud/instruments/status_texts.h"
#include "hud/kill_list.h"
#include "hud/layout.h"
#include "hud/overlays/overlay.h"
#include "menus/in_game_menu.h"
#include "netgame/client.h"
#include "netgame/net_game.h"
#include "session/game_flags.h"
#include "session/game_record.h"
#include "session/input/action_ids.h"
#include "session/input/input_frame.h"
#include "session/input/key_actions.h"
#include "session/input/key_names.h"
#include "session/input/player_state.h"
#include "session/input/text_entry.h"
#include "session/overlays.h"
#include "session/screens/key_help.h"
#include "session/session.h"
#include "session/spectator.h"
#include "vehicles/service_point.h"
#include "weapons/local_player.h"

namespace {

constexpr GPoint kPromptPlace = {512, 280};
constexpr int32_t kEntryMargin = 50;
constexpr uint32_t kNoticeTicks = 3 * kTicksPerSecond;
constexpr int32_t kTestCountdown = 999;

bool IsSparse() { return GameRecord.hud_detail == kHudDetailNone; }

void DrawPrompt(std::string_view text) { font_DrawCentreScaled(GameFonts.title, kPromptPlace, HudColor, text); }

void DrawFrameRate() {
    const LoopFigures& loop = LoopStats;
    font_DrawLeftScaled(GameFonts.bold, {10, 80}, HudColor,
                        text_Format("FR %2i  MN %2i MX %2i CPU %d", {loop.frames_per_second, loop.slowest_frame_rate,
                                                                     loop.fastest_frame_rate, loop.tick_load}));
}

void DrawMenuPrompt(const DCB& player) {
    if (MissionRun.end_sequence || cine_CoversScreen() || player.flags.Has(DcbFlag::kDead)) return;
    const auto draw = [](const char* form) {
        DrawPrompt(text_Format(form, {key_PromptText(input_Action(kActionUse))}));
    };
    if (GameRecord.switches.weapon_page_anywhere) {
        if (!menu_IsOpenInGame()) draw(hud_OverlayText("STROVER_ARMORY_INFO"));
        return;
    }
    const DCB* bay = player.flags.Has(DcbFlag::kInVehicleBay) ? player.parent : nullptr;
    if (bay && (bay->team == kNoTeam || bay->team == player.team))
        draw(hud_OverlayText("STROVER_VEHICLEBAY_INFO", "!Press '%s' to activate vehicle bay menu"));
}

bool IsAtRearmPoint(const DCB& player) {
    const bool steers = player.ride_state == SeatKind::kController || player.ride_state == SeatKind::kDriver;
    return steers && player.controlled && dcb_LinkTeamTest(*player.controlled);
}

void DrawRearmPrompt() {
    const uint8_t state = ClientSession.rearm_state;
    if (state == kNotRearming) return;
    DrawPrompt(state == 0 ? hud_OverlayText("STROVER_FARP_RELOADING")
                          : text_Format(hud_OverlayText("STROVER_FARP_WAIT"), {state}));
}

void DrawTextEntry(const TextEntryState& entry) {
    if (entry.mode == EntryMode::kSaveName)
        hud_DrawSaveName();
    else if (entry.mode != EntryMode::kNone)
        hud_DrawInputLine(kEntryMargin, HudLayoutValues.entry_line_y);
}

void DrawDisconnected() {
    hud_DrawOverlayBox({310, 100, 714, 200});
    font_DrawCentreScaled(GameFonts.title, {512, 140}, kHudRed, hud_OverlayText("STROVER6"));
}

}  // namespace

bool hud_ShowsMissionPrompt() {
    return OverlayState.mission_prompt && (input_ShowsServerScreen() || (HudLevel != 0 && !IsSparse()));
}

void hud_DrawOverlays() {
    if (HudLevel == 0) return;
    const DCB* player = LocalPlayer.dcb;
    if (!IsSparse()) {
        if (game_Flags.Has(GameFlag::kFrameRateLine)) DrawFrameRate();
        if (!MissionRun.end_sequence) hud_DrawBreathBar();
        hud_DrawConnectionStatus();
        hud_DrawStartTimer();
        if (player) DrawMenuPrompt(*player);
    }
    if (player && IsAtRearmPoint(*player)) DrawRearmPrompt();
    if (player && !player->flags.Has(DcbFlag::kDead) && !MissionRun.end_sequence && ClientSession.kill_list_shown)
        client_KillListDraw();
    if (OverlayState.briefing) NetGame.networked ? hud_DrawServerInfo() : hud_DrawBriefing();
    if (OverlayState.goals) hud_DrawObjectives({15, HudLayoutValues.hud_top + 240});
    key_HelpDraw();
    if (!hud_ShowsMissionPrompt() || input_TextEntry().mode == EntryMode::kSaveName) return;
    hud_DrawQuitPrompt();
    if (!NetGame.networked) hud_DrawSaveSlots();
}

void hud_DrawOverlays2() {
    const TextEntryState& entry = input_TextEntry();
    if (MissionRun.end_sequence && NetGame.networked) hud_GameOverScreen();
    if (OverlayState.score) hud_DrawScorePanel();
    if (OverlayState.messages)
        hud_DrawChatOverlay();
    else if (entry.mode == EntryMode::kLine && entry.id == kActionConsoleStayOpen && !IsSparse())
        hud_DrawConsoleMessages();
    if (!Spectator.on && OverlayState.emote_menu) hud_DrawEmoteMenu();
    if (!Spectator.on && OverlayState.radio_menu) hud_DrawRadioMenu();
    if (SessionClock.paused) hud_DrawPausedLabel();
    DrawTextEntry(entry);
    if (ClientSession.disconnected) DrawDisconnected();
    if (LocalPlayer.dcb) hud_DrawPlayerNotice();
}

void hud_ResetOverlays() {
    hud_ResetGameOver();
    OverlayState.briefing_page = 0;
    HudEndTexts = {.won = HudEndTexts.won};
    input_ClearState();
}

void hud_DrawStartTimer() {
    const int32_t seconds = HudAlternateDisplay ? kTestCountdown : ClientSession.start_countdown;
    if (seconds == 0) return;
    const auto [x, y, width, height] = HudPos.start_timer;
    hud_DrawOverlayBox({x, y, x + width, y + height});

    const GPoint middle = {hud_ScaleX(x) + hud_ScaleX(width) / 2, hud_ScaleY(y) + hud_ScaleY(height) / 2};
    font_DrawCentreOpaque(GameFonts.title, {middle.x, middle.y - font_CharHeight(GameFonts.title, '0')}, kHudGreen,
                          text_Format("%s %i:%02i", {hud_OverlayText("STROVER59"), seconds / 60, seconds % 60}));
    font_DrawCentreOpaque(GameFonts.title, middle, kHudGreen, hud_OverlayText("STROVER63"));
}

void hud_DrawPlayerNotice() {
    if (LocalPlayer.centre_text_tick == 0 || gameTick - LocalPlayer.centre_text_tick > kNoticeTicks) return;
    if (LocalPlayer.centre_text.empty()) return;
    const GSize pixels = font_Measure(GameFonts.title, LocalPlayer.centre_text);
    const GPoint size = hud_UnscaleXY({pixels.width, pixels.height});
    const int32_t width = size.x + 56, left = (kVirtualWidth - width) / 2;
    hud_DrawOverlayBox({left, 688 - size.y, left + width, kVirtualHeight});
    hud_DrawTextStyleScaled(GameFonts.title, {kVirtualWidth / 2, 728 - size.y}, kHudWhite, LocalPlayer.centre_text,
                            HudAlign::kCentre);
}
