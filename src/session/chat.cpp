// session/chat.cpp
#include "session/chat.h"

#include <algorithm>
#include <string>
#include <vector>

#include "audio/named_sounds.h"
#include "audio/sound_effects.h"
#include "hud/context.h"
#include "hud/hud_colors.h"
#include "hud/markers.h"
#include "hud/message_list.h"
#include "netgame/client.h"
#include "netgame/messages/to_clients.h"
#include "netgame/messages/to_host.h"
#include "netgame/net_game.h"
#include "netgame/player_list.h"
#include "session/game_text.h"
#include "session/input/input_frame.h"
#include "session/input/player_state.h"
#include "session/input/text_entry.h"
#include "session/messages.h"
#include "session/session.h"
#include "session/spectator.h"

namespace {

constexpr int kChatLineSize = 60;
constexpr uint32_t kRepeatTicks = 1281;  // 20 seconds
constexpr size_t kRememberedLines = 16;
constexpr uint32_t kRestTicks = 8;  // so that the Enter which sends a line does not open the next

struct Channel {
    int32_t action;
    const char* prompt;
    EntryDone send;
};

constexpr Channel kChannels[] = {
    {kActionTeamChat, "STRMISC_TALKTEAM", key_ChatSend},     {kActionGlobalChat, "STRMISC_TALKGLOBAL", chat_SendAll},
    {kActionCrewChat, "STRMISC_TALKCREW", chat_SendCrew},    {kActionSquadChat, "STRMISC_TALKSQUAD", chat_SendSquad},
    {kActionLocalChat, "STRMISC_TALKLOCAL", chat_SendLocal}, {kActionRedChat, "STRMISC_TALKRED", chat_SendRed},
    {kActionBlueChat, "STRMISC_TALKBLUE", chat_SendBlue},
};

struct SentLine {
    std::string text;
    uint32_t tick;
};

std::vector<SentLine> g_sent;  // oldest first
uint32_t g_last_sent_tick = 0;
int32_t g_last_channel = kActionLocalChat;

bool MayTalkAsPlayer(int32_t action) {
    if (!NetGame.networked || ClientSession.disconnected) return false;
    if (action == kActionTeamChat && !NetGame.IsTeamGame()) return false;
    if (action == kActionSquadChat && NetGame.connect_type != ConnectType::kOnline) return false;
    if (action == kActionCrewChat && !input_HasCrew()) {
        sfx_PlayUI(sfx_RefusalSound());
        return false;
    }
    key_CapsLockOff();
    return SessionClock.all_ticks - g_last_sent_tick > kRestTicks;
}

Argb ColorOfRefused(ChatChannel channel) {
    if (channel == ChatChannel::kLocal) return kHudWhite;
    return channel == ChatChannel::kTeam || channel == ChatChannel::kCrew ? kHudGreen : kHudLightBlue;
}

// Spectators may have their say when the game is over, but have nobody around them.
bool MaySend(const char* text, ChatChannel channel) {
    if (!text || *text == '\0') return false;
    const bool needs_soldier = channel == ChatChannel::kLocal || channel == ChatChannel::kCrew;
    if (Spectator.on && (needs_soldier || !MissionRun.end_sequence)) return false;
    if (con_ChatRepeatFilter(text)) return true;
    msg_AddChatLine(text, ColorOfRefused(channel));
    return false;
}

void SendToHost(ChatChannel channel, const char* text) {
    ClientChat message = {.channel = channel};
    message.text = text;
    net_SendToHost(message);
    g_last_sent_tick = SessionClock.all_ticks;
}

void Announce(const char* text) {
    ServerText message = {.sender = kServerSender, .channel = ChatChannel::kServer};
    message.text = text;
    net_SendMessage(kToPlayers, message);
    chat_AddPlayerLine(kServerSender, ChatChannel::kServer, text);
}

void SendAsPlayer(ChatChannel channel, const char* text) {
    if (MaySend(text, channel)) SendToHost(channel, text);
}

void SendAsAnybody(ChatChannel channel, const char* text) {
    if (!MaySend(text, channel)) return;
    if (NetGame.has_local_player) return SendToHost(channel, text);
    if (NetGame.is_host) Announce(text);
}

void SendAsServer(ChatChannel channel, const char* text) {
    if (MaySend(text, channel) && !NetGame.has_local_player) SendToHost(channel, text);
}

// The colours in which the lines are typed.
Argb ColorOf(ChatChannel channel) {
    switch (channel) {
        case ChatChannel::kTeam: return kHudGreen;
        case ChatChannel::kAll:
        case ChatChannel::kRedTeam:
        case ChatChannel::kBlueTeam: return kHudLightBlue;
        case ChatChannel::kCrew: return kHudCyan;
        case ChatChannel::kSquad: return kHudMagenta;
        default: return kHudWhite;
    }
}

}  // namespace

void chat_OpenLine(int32_t action) {
    const bool servers_own = action == kActionRedChat || action == kActionBlueChat;
    // What nobody would hear is said to all.
    const bool unheard = NetGame.IsDedicated() ? action == kActionLocalChat || action == kActionTeamChat
                                               : action == kActionLocalChat && Spectator.on;
    if (unheard) action = kActionGlobalChat;
    const auto channel = std::ranges::find(kChannels, action, &Channel::action);
    if (channel == std::end(kChannels) || (Spectator.on && !input_InCinematic())) return;

    if (!(servers_own ? NetGame.IsDedicated() : MayTalkAsPlayer(action))) return;
    if (!servers_own) g_last_channel = action;
    input_BeginTextEntry(kChatLineSize, text_Get("Misc", channel->prompt), "", channel->send, action);
}

void chat_OpenLastLine() {
    if (g_last_channel == kActionCrewChat && !input_HasCrew()) g_last_channel = kActionLocalChat;
    key_DoAction({g_last_channel});
}

void chat_SendAll(const char* text) { SendAsAnybody(ChatChannel::kAll, text); }
void key_ChatSend(const char* text) { SendAsPlayer(ChatChannel::kTeam, text); }
void chat_SendCrew(const char* text) { SendAsPlayer(ChatChannel::kCrew, text); }
void chat_SendSquad(const char* text) { SendAsAnybody(ChatChannel::kSquad, text); }
void chat_SendLocal(const char* text) { SendAsPlayer(ChatChannel::kLocal, text); }
void chat_SendRed(const char* text) { SendAsServer(ChatChannel::kRedTeam, text); }
void chat_SendBlue(const char* text) { SendAsServer(ChatChannel::kBlueTeam, text); }

void chat_AddPlayerLine(uint8_t sender, ChatChannel channel, std::string_view text) {
    const ClientPlayerEntry* entry = client_EntryAt(sender);
    // On the result everybody is read again, on purpose: nobody is disturbed any more, and all say their farewells.
    if (entry && entry->text_ignored && !MissionRun.end_sequence) return;
    if (channel == ChatChannel::kDebug) {
        msglist_Add(ClientDebugMessages, text);
    } else {
        msg_AddChatLine(sender == kServerSender ? chat_ApplyCodes(text) : std::string(text), ColorOf(channel));
    }
    // Nobody gives his place away by a line that enemies read, too.
    if (entry && entry->soldier && hud_IsFriend(*entry->soldier)) hud_SetTargetObject(entry->soldier);
}

std::string chat_ApplyCodes(std::string_view text) {
    std::string shown(text);
    if (std::erase(shown, '\a') > 0) sfx_PlayUI(sfx_NamedSound("PU_STATMESSAGE"));
    return shown;
}

bool con_ChatRepeatFilter(std::string_view text) {
    text = text.substr(0, kChatLineSize - 1);  // also of the map's longer lines, on purpose: an ending makes none new
    const auto earlier = std::ranges::find(g_sent, text, &SentLine::text);
    if (earlier != g_sent.end()) {
        if (SessionClock.all_ticks - earlier->tick < kRepeatTicks) return false;
        g_sent.erase(earlier);
    }
    if (g_sent.size() == kRememberedLines) g_sent.erase(g_sent.begin());
    g_sent.push_back({std::string(text), SessionClock.all_ticks});
    return true;
}

void chat_Reset() {
    g_sent.clear();
    g_last_sent_tick = SessionClock.all_ticks;
    g_last_channel = kActionLocalChat;
}
