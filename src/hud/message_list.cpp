// hud/message_list.cpp
#include "hud/message_list.h"

#include <algorithm>
#include <cstdio>

#include "core/text/strings.h"
#include "glib/screen.h"
#include "glib/text/font.h"
#include "hud/hud_font.h"

namespace {

constexpr uint32_t kLifetimeMs = 8000;
constexpr GPoint kFirstLine = {32, 100};  // on the virtual screen
constexpr int kLineStep = 16;
constexpr Argb kWhite = 0xFF7F7F7F;
constexpr GTextScale kScale = {0.5f, 0.5f};

}  // namespace

const MessageLine& msglist_Add(MessageList& list, std::string_view text, uint32_t now) {
    if (list.count == std::ssize(list.lines)) msglist_RemoveOldest(list);
    MessageLine& line = list.lines[list.count++];
    line = {now, ++list.last_number};
    str_CopyN(line.text, text);
    return line;
}

void msglist_RemoveOldest(MessageList& list) {
    if (list.count == 0) return;
    std::shift_left(list.lines.begin(), list.lines.begin() + list.count--, 1);
}

void msglist_Draw(MessageList& list, uint32_t now) {
    if (list.count == 0 || !list.shown) return;
    if (now - list.lines[0].time_added > kLifetimeMs) msglist_RemoveOldest(list);

    for (int i = 0; i < list.count; ++i) {
        char text[sizeof MessageLine::text + 16];
        std::snprintf(text, sizeof text, "%5.5d : %s", list.lines[i].number, list.lines[i].text);
        const GPoint at = hud_ScaleXY({kFirstLine.x, kFirstLine.y + kLineStep * i});
        GLib::DrawText(HudFont.font, ToFloat(at), kWhite, text, {.scale = kScale, .z = kOverlayDepth});
    }
}
