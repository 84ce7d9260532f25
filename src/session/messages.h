// session/messages.h
//
// The lines of text that the player reads during a game, in three lists. Each list keeps the texts as they came, and
// beside them the lines as the HUD shows them, wrapped to its box. Both are newest first.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "core/fixed_text.h"
#include "core/types.h"

inline constexpr int kMsgListLines = 40;
inline constexpr Argb kMsgWhite = 0xFFFFFFFF;
inline constexpr int32_t kMsgTicks = 930;
inline constexpr int32_t kMsgShortTicks = 310;

struct MsgLine {
    FixedText<119> text;
    Argb color;
    int32_t ticks;  // that it is still shown
};

struct MsgList {
    uint32_t texts = 0;  // that it was ever given
    std::array<MsgLine, kMsgListLines> history;
    std::array<MsgLine, kMsgListLines> display;  // line 0 is the end of the newest text
};

inline MsgList ChatLines;     // chat, and what the mission says
inline MsgList ConsoleLines;  // answers and status
inline MsgList ServerLines;   // the answers alone, for the console's panel; they never run out

// A text stays at least three seconds longer than the one before it. Only the chat list takes an empty one.
void msg_AddChatLine(std::string_view text, Argb color = kMsgWhite, int32_t ticks = kMsgTicks);
void msg_AddConsoleLine(std::string_view text, Argb color = kMsgWhite, int32_t ticks = kMsgTicks);
void msg_AddServerLine(std::string_view text, Argb color = kMsgWhite, int32_t ticks = kMsgTicks);

// Answers what was typed at the console: among the status lines, and in its panel.
void msg_Answer(std::string_view text);

// The texts of the console list since the last call; no more than the last 256.
std::vector<std::string> msg_TakeConsoleTexts();

// Wraps the chat and the console list anew, after their boxes or the font have changed. Their lines have then run out.
void msg_RewrapLines();

// Call once a tick, also while paused.
void msg_TickLineTimers();

void msg_ClearAllLines();
