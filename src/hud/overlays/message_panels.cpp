// hud/overlays/message_panels.cpp
//
// The panels of past messages, and the lines that the player types.
#include <algorithm>

#include "hud/overlays/overlay.h"
#include "netgame/net_game.h"
#include "session/input/action_ids.h"
#include "session/input/text_entry.h"
#include "session/messages.h"
#include "session/session.h"

namespace {

constexpr int kPanelLines = 16, kServerLines = 4;
constexpr uint32_t kCursorShownBits = 0x30;

// In pixels. Like the fonts, they go by the width of a 4:3 screen of this height when that is less.
struct Panel {
    int32_t first_line, step;
};

Panel DrawPanel(const char* title_item) {
    const int32_t width = std::min(HudScreen.width, HudScreen.height * 4 / 3);
    const int32_t top = HudLayoutValues.text_top + width * 120 / 1024;
    const Panel panel = {top + width * 10 / 1024, width * 12 / 640};
    const auto unscaled = [](int32_t y) { return hud_UnscaleXY({0, y}).y; };
    hud_DrawOverlayBox({8, unscaled(top) - 32, 1016, unscaled(top + kPanelLines * panel.step) + 32},
                       hud_OverlayText(title_item));
    return panel;
}

void DrawList(const Panel& panel, const MsgList& list, int32_t x, decltype(font_DrawLeft) draw) {
    for (int row = 0; row < kPanelLines; ++row) {
        const MsgLine& line = list.display[kPanelLines - 1 - row];
        if (!line.text.empty())
            draw(GameFonts.bold, {x, panel.first_line + row * panel.step}, line.color, line.text, kFontNoTags);
    }
}

std::string TypedText() { return input_TextEntry().line + (SessionClock.all_ticks & kCursorShownBits ? "_" : ""); }

std::optional<Argb> ChannelColor(int32_t action) {
    switch (action) {
        case kActionTeamChat: return kHudGreen;
        case kActionGlobalChat: return NetGame.has_local_player ? kHudLightBlue : kHudWhite;
        case kActionRedChat:
        case kActionBlueChat: return kHudLightBlue;
        case kActionCrewChat: return kHudCyan;
        case kActionSquadChat: return kHudMagenta;
        case kActionLocalChat: return kHudWhite;
        default: return std::nullopt;
    }
}

}  // namespace

void hud_DrawChatOverlay() {
    const Panel panel = DrawPanel("STROVER43");
    DrawList(panel, ChatLines, hud_ScaleX(32) + 2, font_DrawLeftOpaque);
    DrawList(panel, ConsoleLines, hud_ScaleX(990), font_DrawRightOpaque);
}

void hud_DrawConsoleMessages() {
    DrawList(DrawPanel("STROVR_CONSOLEMESSAGES"), ServerLines, hud_ScaleX(32) + 2, font_DrawLeftOpaque);
}

void hud_DrawInputLine(int32_t margin, int32_t y) {
    const TextEntryState& entry = input_TextEntry();
    const std::optional<Argb> color = input_IsTyping() ? ChannelColor(entry.id) : std::nullopt;
    hud_DrawOverlayBox({margin, y, kVirtualWidth - margin, y + 64}, input_IsTyping() ? entry.prompt : "",
                       color.value_or(kHudWhite));
    font_DrawLeftScaled(GameFonts.bold, {margin + 32, y + 24}, color.value_or(kHudGreen), TypedText(), kFontNoTags);
}

void hud_DrawSaveName() {
    // The longest names fit, also into the title, and on the smallest screen.
    hud_DrawOverlayBox({192, 332, 832, 436}, input_TextEntry().prompt);
    font_DrawLeftScaled(GameFonts.title, {232, 372}, kHudWhite, TypedText(), kFontNoTags);
}

void hud_DrawServerLines(GPoint at) {
    const MsgList& list = NetGame.has_local_player ? ConsoleLines : ChatLines;
    for (int row = 0; row < kServerLines; ++row) {
        const MsgLine& line = list.history[kServerLines - 1 - row];
        if (!line.text.empty())
            font_DrawLeftScaled(GameFonts.bold, {at.x, at.y + 8 + 24 * row}, line.color, line.text, kFontNoTags);
    }
}
