// server/chat.cpp
#include "server/chat.h"

#include <string>

#include "browser/word_filter.h"
#include "code/dcb_pool.h"
#include "core/math/geometry.h"
#include "netgame/messages/to_clients.h"
#include "netgame/net_game.h"
#include "server/players.h"

namespace {

constexpr int32_t kEarshot = 50 * kFixOne;
constexpr uint8_t kMenuEntries = 10;

// What he rides in, be it at a gun on it.
const DCB* VehicleOf(const DCB* soldier) {
    const DCB* seat = soldier ? soldier->controlled : nullptr;
    return seat && !dcb_IsVehicle(*seat) && seat->parent ? seat->parent : seat;
}

bool Hears(const SrvPlayer& listener, const SrvPlayer& speaker, ChatChannel channel) {
    const DCB *here = speaker.LiveSoldier(), *there = listener.LiveSoldier();
    const bool himself = &listener == &speaker;
    switch (channel) {
        case ChatChannel::kAll:
        case ChatChannel::kHiddenAction: return true;
        case ChatChannel::kTeam: return himself || (NetGame.IsTeamGame() && listener.team == speaker.team);
        case ChatChannel::kCrew: return himself || (VehicleOf(here) && VehicleOf(here) == VehicleOf(there));
        case ChatChannel::kSquad: return himself;
        case ChatChannel::kLocal: return here && there && math_WithinSphere(there->loc.pos - here->loc.pos, kEarshot);
        default: return false;
    }
}

bool HasListedWord(std::string_view text) {
    constexpr int kReadings = 4;  // enough for a disguise that others can still read
    wordfilter_SetLevel(kReadings);
    return wordfilter_Filter(text).Any();
}

void SendOn(ChatChannel channel, const SrvPlayer& speaker, const auto& message) {
    for (const SrvPlayer* listener : server_Players()) {
        if (listener->IsInGame() && Hears(*listener, speaker, channel)) net_SendMessage(ToPlayer(*listener), message);
    }
}

}  // namespace

void server_RelayChat(const SrvPlayer& speaker, ChatChannel channel, std::string_view text) {
    std::string line = std::string(speaker.name.view()) + ": " + std::string(text);
    std::erase_if(line, [](char c) { return static_cast<uint8_t>(c) < ' '; });
    const ServerText message = {.sender = speaker.number, .channel = channel, .text = AsFixedText{line}};
    if (!HasListedWord(text)) return SendOn(channel, speaker, message);
    // Only he himself gets to read it, so he has no reason to look for another disguise.
    if (Hears(speaker, speaker, channel)) net_SendMessage(ToPlayer(speaker), message);
}

void server_RelayVoice(const SrvPlayer& speaker, uint8_t entry, bool emote) {
    if (entry < 1 || entry > kMenuEntries || speaker.soldier->flags.Has(DcbFlag::kDead)) return;
    SendOn(emote ? ChatChannel::kLocal : ChatChannel::kTeam, speaker,
           ServerRadioVoice{.speaker = dcb_GetHandle(speaker.soldier), .entry = entry, .emote = emote});
}
