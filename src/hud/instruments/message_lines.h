// hud/instruments/message_lines.h
//
// Lines that come and go: the chat and the console (hud_DrawMessageLog), the host's orders, a spectator's camera.
// The texts with which a mission ends are kept here too, for the screen that shows them.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "core/fixed_text.h"

inline std::array<FixedText<127>, 2> HudOrders = {};

// Any other line than 0 and 1 is ignored.
void hud_SetOrder(unsigned line, std::string_view text);

void hud_DrawOrders();
void hud_DrawSpecModeLabel();

// Set through hud/mission_messages.h; the overlays' reset empties both texts. Only the first is shown.
struct MissionEndTexts {
    FixedText<1023> lose_message = {}, result = {};
    bool won = false;
};
inline MissionEndTexts HudEndTexts;

// A line of the radio or the emote menu; the key itself when there is none.
std::string hud_GetMacroText(std::string_view key);
