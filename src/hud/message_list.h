// hud/message_list.h
//
// The latest few lines of some running commentary, numbered, at the left of the screen. They leave one by one after
// eight seconds. The network client keeps such a list for the debug messages that a server sends.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "platform/time.h"

struct MessageLine {
    uint32_t time_added;  // pl_Ticks
    int32_t number;       // from 1
    char text[128];
};

struct MessageList {
    std::array<MessageLine, 16> lines = {};  // oldest first
    int32_t count = 0;
    bool shown = true;
    int32_t last_number = 0;
};

// Those messages. The console command "CLIENTDEBUGMESSAGELIST" hides them, and shows them again.
inline MessageList ClientDebugMessages;

// A full list drops its oldest line, and a long text its end.
const MessageLine& msglist_Add(MessageList& list, std::string_view text, uint32_t now = pl_Ticks());

void msglist_RemoveOldest(MessageList& list);

// Lets at most one line expire, then draws with the HUD's font. A list that is not shown does neither.
void msglist_Draw(MessageList& list, uint32_t now = pl_Ticks());
