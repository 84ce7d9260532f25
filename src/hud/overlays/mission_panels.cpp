// hud/overlays/mission_panels.cpp
//
// The mission's objectives and their announcements, its tally, and the prompt that leaves it or loads a saved game.
#include <algorithm>
#include <numeric>
#include <vector>

#include "core/text/text.h"
#include "glib/shapes/shapes.h"
#include "hud/mission_messages.h"
#include "hud/overlays/overlay.h"
#include "mission/events/events.h"
#include "mission/mission_header.h"
#include "netgame/net_game.h"
#include "server/objects.h"
#include "server/rules/mission_counters.h"
#include "session/messages.h"
#include "session/saved_game.h"
#include "session/session.h"

namespace {

constexpr int32_t kCheckBox = 16, kSlotStep = 24;
constexpr Argb kCheckBoxColor = 0xFFE0E0E0, kCrossColor = 0xFFFF0000, kDoneColor = 0xFF808080;

struct Objective {
    const char* text;
    bool is_met;
};

std::vector<Objective> ShownObjectives() {
    std::vector<Objective> shown;
    for (int slot = 1; slot <= mission_WinObjectiveCount(BmsHeader); ++slot) {
        if (!(MissionEvents.wins_shown >> slot & 1)) continue;
        shown.push_back({text_GetExtra("WinConditions", text_Format("STRWINCOND%03i", {BmsHeader.win_texts[slot - 1]})),
                         (MissionEvents.wins_met >> slot & 1) != 0});
    }
    return shown;
}

void DrawCheckBox(GPoint at, bool is_crossed) {
    const auto [x, y] = at;
    hud_DrawFrameScaled({x, y, x + kCheckBox, y + kCheckBox}, kCheckBoxColor);
    for (int32_t beside = -1; is_crossed && beside <= 1; ++beside) {
        hud_DrawLineScaled({{x + beside, y}, {x + beside + kCheckBox, y + kCheckBox}}, kCrossColor);
        hud_DrawLineScaled({{x + beside, y + kCheckBox}, {x + beside + kCheckBox, y}}, kCrossColor);
    }
}

std::string_view Directive(int32_t slot, bool win) {
    if (slot < 1 || slot > kMissionConditions) return {};
    return win ? text_GetExtra("WinConditions", text_Format("STRWINDIRECTIVE%03i", {BmsHeader.win_texts[slot - 1]}))
               : text_GetExtra("LoseConditions", text_Format("STRLOSEDIRECTIVE%03i", {BmsHeader.lose_texts[slot - 1]}));
}

std::vector<std::string> g_saved_games;  // as hud_ListSavedGames has read them

bool HasReader() { return NetGame.has_local_player || !NetGame.networked; }

// Empty for a slot without a saved game that this mission can take.
std::string hud_SaveSlotInfo(int32_t slot) {
    const std::optional<SaveHeader> saved = save_InSlot(slot);
    if (!saved) return {};
    const uint32_t seconds = saved->game_tick / kTicksPerSecond;
    return text_Format(hud_OverlayText("STROVER_SLOTINFO"),
                       {slot, saved->description, seconds / 3600, seconds / 60 % 60, seconds % 60});
}

}  // namespace

void hud_DrawObjectives(GPoint at) {
    if (!game_IsCoop(NetGame.game_type)) return;
    const char* title = hud_OverlayText("STROVER_MISSIONOBJECTIVES");
    const auto size_of = [](const char* text) {
        const GSize pixels = font_Measure(GameFonts.title, text);
        return hud_UnscaleXY({pixels.width, pixels.height});
    };
    const std::vector<Objective> objectives = ShownObjectives();
    GPoint content = {size_of(title).x, 0};
    for (const Objective& objective : objectives)
        content = {std::max(content.x, size_of(objective.text).x), content.y + size_of(objective.text).y};

    hud_DrawOverlayBox({at.x, at.y - 24, at.x + 72 + content.x, at.y + 48 + content.y});
    font_DrawLeftScaled(GameFonts.bold, {at.x + 24, at.y}, kHudWhite, title);
    int32_t y = at.y + 24;
    for (const auto& [text, is_met] : objectives) {
        DrawCheckBox({at.x + 24, y}, is_met);
        font_DrawLeftScaled(GameFonts.title, {at.x + 48, y - 2}, is_met ? kDoneColor : kHudWhite, text);
        y += size_of(text).y;
    }
}

void hud_AnnounceObjective(bool shown, int32_t slot, bool win, uint8_t extra) {
    if (shown && HasReader()) {
        msg_AddChatLine(text_Get("Misc", "STRMISC_NEWOBJECTIVE"));
        if (const std::string_view text = Directive(slot, win); text.size() > 1) msg_AddChatLine(text);
    }
    if (NetGame.IsNetworkHost()) server_SendHudObjective(slot, win, shown, extra);
}

void hud_ShowSystemMessage(std::string_view text, int32_t kind, std::string_view key) {
    if (HasReader() && !text.empty()) msg_AddChatLine(text);
    if (NetGame.IsNetworkHost()) server_SendHudMessage(kind, key);
}

void hud_DrawScorePanel() {
    const MissionStats& stats = MissionCounters.stats;
    const auto sum = [](const auto& counts) { return std::accumulate(counts.begin(), counts.end(), int64_t{0}); };
    const int64_t enemies = std::min<int64_t>(std::max<int64_t>(sum(stats.enemies), 0), stats.enemy_total);
    const std::pair<const char*, std::string> rows[] = {
        {"STREPILOG_OBJECTIVEBONUS", text_Format("%d/%d", {stats.bonus_earned, stats.bonus_possible})},
        {"STREPILOG_ENEMYUNITS", text_Format("%d/%d", {enemies, stats.enemy_total})},
        {"STREPILOG_TEAMUNITS", std::to_string(sum(stats.team_units))},
        {"STREPILOG_FRIENDLYUNITS", std::to_string(sum(stats.friendly_units))},
    };

    int32_t y = MissionRun.end_sequence && MissionRun.result == MissionResult::kWon ? 140 : 280;
    hud_DrawOverlayBox({128, y, 896, y + 340}, text_Get("Score", "SCORE_TITLE"));
    for (const auto& [item, value] : rows) {
        y += 48;
        font_DrawLeftScaled(GameFonts.title, {200, y}, kHudWhite, text_Get("Epilog", item));
        font_DrawRightScaled(GameFonts.title, {620, y}, kHudWhite, value);
    }
}

void hud_DrawQuitPrompt() {
    const char* item = !NetGame.networked ? "STROVER5" : NetGame.is_host ? "STROVER_QUITSERVER" : "STROVER_QUITCLIENT";
    hud_DrawOverlayBox({280, 340, 744, 428});
    font_DrawCentreScaled(GameFonts.large, {512, 364}, kHudGreen, hud_OverlayText(item));
}

std::vector<std::string> hud_SavedGames() {
    std::vector<std::string> lines;
    for (int slot = 1; slot <= MissionCounters.saves_allowed; ++slot) lines.push_back(hud_SaveSlotInfo(slot));
    if (std::ranges::all_of(lines, &std::string::empty)) lines.clear();
    return lines;
}

void hud_ListSavedGames() { g_saved_games = hud_SavedGames(); }

void hud_DrawSaveSlots() {
    if (g_saved_games.empty()) return;

    // The box is as high as there are saved games, and each stands at the line of its slot, on purpose.
    const auto empty = static_cast<int32_t>(std::ranges::count(g_saved_games, ""));
    const int32_t height = kSlotStep * (static_cast<int32_t>(g_saved_games.size()) - empty);
    int32_t y = 104;
    hud_DrawOverlayBox({128, 60, 896, 140 + height}, hud_OverlayText("STROVER_SLOTTITLE_LOAD"));
    for (const std::string& line : g_saved_games) {
        font_DrawLeftScaled(GameFonts.bold, {200, y}, kHudGreen, line);
        y += kSlotStep;
    }
}
