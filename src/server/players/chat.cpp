// server/players/chat.cpp
#include "server/players/chat.h"

#include <string>

#include "browser/word_filter.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/seats/seats.h"
#include "core/math/geometry.h"
#include "core/text/text.h"
#include "hud/voice_macros.h"
#include "mission/areas.h"
#include "mission/object_record.h"
#include "mission/script/wac.h"
#include "netgame/messages/to_clients.h"
#include "netgame/net_game.h"
#include "server/players.h"
#include "server/players/squads.h"
#include "server/targets.h"
#include "session/chat.h"

namespace {

constexpr int32_t kEarshot = 50 * kFixOne;
constexpr uint8_t kMenuEntries = 10;
constexpr int32_t kPassesOfACall = 3;  // for which the mission's script can hear a radio call

const DCB* VehicleOf(const DCB* soldier) { return soldier ? seat_VehicleOf(soldier->controlled) : nullptr; }

bool Hears(const SrvPlayer& listener, const SrvPlayer& speaker, ChatChannel channel) {
    const DCB *here = speaker.LiveSoldier(), *there = listener.LiveSoldier();
    const bool himself = &listener == &speaker;
    switch (channel) {
        case ChatChannel::kAll:
        case ChatChannel::kHiddenAction: return true;
        case ChatChannel::kTeam: return himself || (NetGame.IsTeamGame() && listener.team == speaker.team);
        case ChatChannel::kCrew: return himself || (VehicleOf(here) && VehicleOf(here) == VehicleOf(there));
        case ChatChannel::kSquad: return himself || server_AreInOneSquad(listener, speaker);
        case ChatChannel::kLocal: return here && there && math_WithinSphere(there->loc.pos - here->loc.pos, kEarshot);
        default: return false;
    }
}

// The first parameter of a call is its reach in metres, where 0 is any distance. Mere words have none.
bool Concerns(const SrvPlayer& listener, const SrvPlayer& speaker, const MacroRecord* call) {
    const int32_t reach = call ? call->parameters[0] : 0;
    const DCB* there = listener.LiveSoldier();
    return reach == 0 || (there && math_Distance(there->loc.pos, speaker.soldier->loc.pos) / kFixOne <= reach);
}

void SendOn(ChatChannel channel, const SrvPlayer& speaker, const auto& message) {
    for (const SrvPlayer* listener : server_Players()) {
        if (listener->IsInGame() && Hears(*listener, speaker, channel)) net_SendMessage(ToPlayer(*listener), message);
    }
}

// The name of the nearest place around him; empty where there is none.
std::string_view PlaceOf(const DCB& soldier) {
    std::string_view name;
    int32_t nearest = INT32_MAX;
    for (const DCB& marker : dcb_Objects(PoolId::kMarkers)) {
        if (!marker.def || marker.def->type_id != kLocationMarkerId || marker.location < 0 ||
            marker.location >= MissionPlaces.location_count)
            continue;
        const int32_t distance = math_Distance(marker.loc.pos, soldier.loc.pos);
        if (distance > marker.bound_radius || distance >= nearest) continue;
        nearest = distance;
        name = MissionPlaces.location_names[marker.location];
    }
    return name;
}

// His team reads where he is.
std::string SpeakerName(const SrvPlayer& speaker, ChatChannel channel) {
    const DCB* soldier = speaker.LiveSoldier();
    const std::string_view place = soldier && channel == ChatChannel::kTeam ? PlaceOf(*soldier) : "";
    return place.empty() ? std::string(speaker.name.view()) : text_Format("%s (%s)", {speaker.name.view(), place});
}

}  // namespace

bool server_MaySay(std::string_view text) {
    constexpr int kReadings = 4;  // enough for a disguise that others can still read
    wordfilter_SetLevel(kReadings);
    return !wordfilter_Filter(text).Any();
}

std::string server_PlainText(std::string_view text) {
    std::string plain(text);
    std::erase_if(plain, [](char c) { return static_cast<uint8_t>(c) < ' '; });
    return plain;
}

void server_RelayChat(SrvPlayer& speaker, ChatChannel channel, std::string_view text) {
    const std::string plain = server_PlainText(text), line = SpeakerName(speaker, channel) + ": " + plain;
    const ServerText message = {.sender = speaker.number, .channel = channel, .text = AsFixedText{line}};
    if (!speaker.muted && server_MaySay(plain)) {
        SendOn(channel, speaker, message);
        // Whoever sits at a server by itself has no soldier who hears it.
        if (NetGame.IsDedicated() && Hears(speaker, speaker, channel))
            chat_AddPlayerLine(speaker.number, channel, line);
    } else if (Hears(speaker, speaker, channel)) {
        // Only he himself gets to read it, so he has no reason to look for another disguise.
        net_SendMessage(ToPlayer(speaker), message);
    }
}

void server_TellPlayer(const SrvPlayer& player, std::string_view text) {
    net_SendMessage(ToPlayer(player),
                    ServerText{.sender = kServerSender, .channel = ChatChannel::kServer, .text = AsFixedText{text}});
}

void server_SpeakToTeam(ChatChannel channel, std::string_view text) {
    if (channel != ChatChannel::kRedTeam && channel != ChatChannel::kBlueTeam) return;
    const int team = channel == ChatChannel::kBlueTeam ? 1 : 2;
    const ServerText message = {.sender = kServerSender, .channel = channel, .text = AsFixedText{text}};
    for (const SrvPlayer* listener : server_Players()) {
        if (listener->IsInGame() && listener->team == team) net_SendMessage(ToPlayer(*listener), message);
    }
}

void server_RelayVoice(SrvPlayer& speaker, uint8_t entry, bool emote) {
    if (speaker.muted || entry < 1 || entry > kMenuEntries || speaker.soldier->flags.Has(DcbFlag::kDead)) return;
    const MacroRecord* call = emote ? nullptr : hud_FindMacroMessage(*speaker.soldier, entry);
    for (const SrvPlayer* listener : server_Players()) {
        if (!listener->IsInGame() || !Hears(*listener, speaker, emote ? ChatChannel::kLocal : ChatChannel::kTeam))
            continue;
        net_SendMessage(ToPlayer(*listener),
                        ServerRadioVoice{.speaker = dcb_GetHandle(speaker.soldier),
                                         .entry = entry,
                                         .emote = emote,
                                         .concerns = !emote && Concerns(*listener, speaker, call)});
    }
    if (call && call->parameters[1] > 0) server_ReportEnemy(*speaker.soldier, call->parameters[1], call->parameters[2]);
    if (!emote) wac_PostSquadEvent(wac_ObjectValue(speaker.soldier), speaker.number, entry, kPassesOfACall);
}
