// hud/instruments/message_lines.cpp
#include "hud/instruments/message_lines.h"

#include <algorithm>

#include "audio/named_sounds.h"
#include "audio/sound_effects.h"
#include "core/text/text.h"
#include "hud/draw.h"
#include "hud/hud.h"
#include "hud/hud_colors.h"
#include "hud/layout.h"
#include "hud/mission_messages.h"
#include "session/game_flags.h"
#include "session/game_record.h"
#include "session/game_text.h"
#include "session/messages.h"
#include "session/screens/game_fonts.h"
#include "session/session.h"
#include "session/spectator.h"

namespace {

constexpr int kShownLines = 3;
constexpr int32_t kLineStep = 18;
constexpr int32_t kFadeTicks = 3 * kTicksPerSecond;

uint32_t FadeAlpha(int32_t ticks_left) { return std::clamp(ticks_left, 0, kFadeTicks) * 255 / kFadeTicks; }

enum class Fades : bool { kNo, kYes };

// The newest at the bottom.
void DrawLines(const MsgList& list, GPoint place, Fades fades) {
    GPoint at = hud_ScaleXY(place);
    for (int i = kShownLines - 1; i >= 0; --i) {
        const MsgLine& line = list.display[i];
        const uint32_t alpha = FadeAlpha(line.ticks);
        if (alpha == 0) continue;
        font_DrawLeft(GameFonts.bold, at, fades == Fades::kYes ? hud_WithAlpha(line.color, alpha) : line.color,
                      line.text, kFontNoTags);
        at.y += hud_ScaleY(kLineStep);
    }
}

}  // namespace

void hud_DrawMessageLog() {
    if (!hud_Shows(HudGroup::kChat) || (ChatLines.display[0].ticks == 0 && ConsoleLines.display[0].ticks == 0)) return;
    DrawLines(ChatLines, HudPos.chat, Fades::kYes);
    DrawLines(ConsoleLines, HudPos.system_text, Fades::kNo);
}

void hud_DrawMessageLog(const gfx::Rect& window) {
    const int step = std::max(font_CharHeight(GameFonts.bold, 'W'), 1);
    GPoint at = {window.left, window.bottom - step};
    for (const MsgLine& line : ChatLines.display) {
        if (at.y < window.top) return;
        font_DrawLeftOpaque(GameFonts.bold, at, line.color, line.text, kFontNoTags);
        at.y -= step;
    }
}

void hud_SetOrder(unsigned line, std::string_view text) {
    if (line >= HudOrders.size()) return;
    HudOrders[line] = text;
    if (!text.empty()) sfx_PlayUI(sfx_NamedSound("MP_COMMAND1"));
}

void hud_DrawOrders() {
    if (GameRecord.hud_detail == kHudDetailNone) return;
    GPoint at = hud_ScaleXY(HudPos.orders);
    for (const auto& order : HudOrders) {
        if (!order.empty()) font_DrawRight(GameFonts.bold, at, kHudYellow, order, kFontNoTags);
        at.y += hud_ScaleY(kLineStep);
    }
}

void hud_DrawSpecModeLabel() {
    constexpr const char* kItems[] = {"HUD_SPECMODE_FREE", "HUD_SPECMODE_CHASE", "HUD_SPECMODE_1STP"};
    if (!Spectator.on) return;
    const uint32_t alpha = FadeAlpha(Spectator.label_ticks);
    const auto mode = static_cast<size_t>(Spectator.mode);
    if (alpha == 0 || mode >= std::size(kItems)) return;
    font_DrawCentre(GameFonts.title, hud_ScaleXY(HudPos.spectator_label), hud_WithAlpha(kHudYellow, alpha),
                    text_Get("HUD", kItems[mode]), kFontNoTags);
}

void hud_SetLoseMessage(std::string_view text) { HudEndTexts.lose_message = text; }

void hud_SetMissionResult(std::string_view text, bool won) {
    HudEndTexts.result = text;
    HudEndTexts.won = won;
}

std::string hud_GetMacroText(std::string_view key) {
    if (game_Flags.Has(GameFlag::kTextMarkers)) return "&";
    const char* text = text_Find(GameTexts.voice_macros.get(), "macrotext", key);
    return std::string(text ? text : key);
}
