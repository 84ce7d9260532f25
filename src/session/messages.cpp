// session/messages.cpp
#include "session/messages.h"

#include <algorithm>
#include <deque>
#include <string>
#include <utility>
#include <vector>

#include "glib/text/text_wrap.h"
#include "hud/hud.h"
#include "session/screens/game_fonts.h"

namespace {

constexpr int32_t kReadingTicks = 186;  // that a text outlasts the one before it
constexpr size_t kMostTextsKept = 256;

std::deque<std::string> g_console_texts;  // that nobody has taken yet

// First line first. Without a font to measure by, as on a dedicated server, a text is one line.
std::vector<std::string> Wrap(std::string_view text, const MessageBoxEdges& box) {
    std::string pieces(text.substr(0, text.find('\0')));
    const int count = font_Fit(GameFonts.bold, pieces.data(), box.right - box.left + 4, 0);

    std::vector<std::string> lines;
    for (size_t at = 0; std::ssize(lines) < std::clamp(count, 1, kMsgListLines) && at <= pieces.size();) {
        const std::string_view piece = pieces.c_str() + at;
        lines.push_back((lines.empty() ? "" : "  ") + std::string(piece));
        at += piece.size() + 1;
    }
    return lines;
}

void Push(std::array<MsgLine, kMsgListLines>& lines, std::string_view text, Argb color, int32_t ticks) {
    std::shift_right(lines.begin(), lines.end(), 1);
    lines[0].text = text;
    lines[0].color = color;
    lines[0].ticks = ticks;
}

void Add(MsgList& list, const MessageBoxEdges& box, std::string_view text, Argb color, int32_t ticks) {
    ++list.texts;
    const int32_t shown_ticks = std::max(ticks, list.display[0].ticks + kReadingTicks);
    const std::vector<std::string> lines = Wrap(text, box);
    Push(list.history, std::string(text), color, ticks);  // a copy: the text may be one of the list's own
    for (const std::string& line : lines) Push(list.display, line, color, shown_ticks);
}

void Rewrap(MsgList& list, const MessageBoxEdges& box) {
    list.display = {};
    for (auto entry = list.history.rbegin(); entry != list.history.rend(); ++entry) {
        for (const std::string& line : Wrap(entry->text, box)) Push(list.display, line, entry->color, 0);
    }
}

}  // namespace

void msg_AddChatLine(std::string_view text, Argb color, int32_t ticks) {
    Add(ChatLines, HudChatBox, text, color, ticks);
}

void msg_AddConsoleLine(std::string_view text, Argb color, int32_t ticks) {
    if (text.empty()) return;
    if (g_console_texts.size() == kMostTextsKept) g_console_texts.pop_front();
    g_console_texts.emplace_back(text);
    Add(ConsoleLines, HudConsoleBox, text, color, ticks);
}

void msg_AddServerLine(std::string_view text, Argb color, int32_t ticks) {
    if (!text.empty()) Add(ServerLines, HudConsoleBox, text, color, ticks);
}

void msg_Answer(std::string_view text) {
    msg_AddConsoleLine(text);
    msg_AddServerLine(text);
}

std::vector<std::string> msg_TakeConsoleTexts() {
    const std::deque<std::string> taken = std::exchange(g_console_texts, {});
    return {taken.begin(), taken.end()};
}

void msg_RewrapLines() {
    Rewrap(ChatLines, HudChatBox);
    Rewrap(ConsoleLines, HudConsoleBox);
}

void msg_TickLineTimers() {
    for (auto* lines : {&ChatLines.history, &ChatLines.display, &ConsoleLines.history, &ConsoleLines.display}) {
        for (MsgLine& line : *lines) line.ticks -= line.ticks > 0;
    }
}

void msg_ClearAllLines() { ChatLines = ConsoleLines = ServerLines = {}; }
