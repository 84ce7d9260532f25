// server/players/player_entries.cpp
#include "server/players/player_entries.h"

#include "code/dcb_pool.h"
#include "netgame/messages/to_clients.h"
#include "server/players.h"
#include "session/session.h"

namespace {

ServerPlayerEntry EntryOf(const SrvPlayer& player) {
    return {.player_no = player.number,
            .in_use = true,
            .name = player.name,
            .team = player.team,
            .soldier = dcb_GetHandle(player.LiveSoldier()),
            .spectator = player.spectating,
            .leader = player.leader,
            .fire_team = player.fire_team,
            .revive_seconds = static_cast<uint8_t>(player.medic_ticks / kTicksPerSecond),
            .calls_medic = player.calls_medic};
}

// Those who still load are told too: they have the list already.
void TellEverybody(const ServerPlayerEntry& entry) {
    for (const SrvPlayer* listener : server_Players()) net_SendMessage(ToPlayer(*listener), entry);
}

}  // namespace

void server_AnnouncePlayer(const SrvPlayer& player) { TellEverybody(EntryOf(player)); }
void server_AnnounceDeparture(const SrvPlayer& player) {
    TellEverybody({.player_no = player.number, .soldier = kNoHandle, .leader = kNoLeader});
}

void server_SendPlayerList(const SrvPlayer& to) {
    for (const SrvPlayer* player : server_Players()) net_SendMessage(ToPlayer(to), EntryOf(*player));
}
