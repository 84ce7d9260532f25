// server/players.cpp
#include "server/players.h"

#include <algorithm>
#include <set>
#include <vector>

#include "code/dcb.h"
#include "netgame/messages/joining.h"
#include "netgame/net_game.h"
#include "netgame/sessions.h"
#include "platform/time.h"
#include "tarn/udp_link.h"

namespace {

std::array<std::unique_ptr<SrvPlayer>, kMaxPlayers> g_by_number;
std::vector<SrvPlayer*> g_players;  // the same without the gaps
std::set<uint32_t> g_muted_addresses;

SrvPlayer* FindPlayer(auto matches) {
    const auto found = std::ranges::find_if(g_players, matches);
    return found == g_players.end() ? nullptr : *found;
}

void ListPlayers() {
    g_players.clear();
    for (const std::unique_ptr<SrvPlayer>& player : g_by_number) {
        if (player) g_players.push_back(player.get());
    }
    NetGame.server_player_count = static_cast<int32_t>(g_players.size());
}

}  // namespace

DCB* SrvPlayer::LiveSoldier() const {
    return soldier && soldier->type_index != 0 && soldier->flags.Has(DcbFlag::kPlayer) ? soldier : nullptr;
}

bool SrvPlayer::IsLocal() const { return connection->State() == TarnState::kLocal; }
uint32_t SrvPlayer::Ip() const { return connection->Link() ? connection->Link()->Peer().ip : 0; }

std::span<SrvPlayer* const> server_Players() { return g_players; }

SrvPlayer* server_FindPlayerByObject(const DCB& soldier) {
    return FindPlayer([&](const SrvPlayer* player) { return player->soldier == &soldier; });
}

SrvPlayer* server_FindPlayerByNumber(int number) {
    return FindPlayer([&](const SrvPlayer* player) { return player->number == number; });
}

SrvPlayer* server_FindPlayerByConnection(const TarnNPConnection& connection) {
    return FindPlayer([&](const SrvPlayer* player) { return player->connection.get() == &connection; });
}

SrvPlayer* server_LocalPlayer() {
    return FindPlayer([](const SrvPlayer* player) { return player->IsLocal(); });
}

SrvPlayer* server_PlayerAdd(const JoinRecord& join, std::shared_ptr<TarnNPConnection> connection) {
    const auto place = std::ranges::find(g_by_number, nullptr, &std::unique_ptr<SrvPlayer>::get);
    if (place == g_by_number.end()) return nullptr;

    SrvPlayer* player = (*place = std::make_unique<SrvPlayer>()).get();
    player->number = static_cast<uint8_t>(place - g_by_number.begin());
    player->net_id = connection->Id();
    player->connection = std::move(connection);
    player->came_at = pl_Ticks();
    player->name = join.player_name;
    player->sides = join.sides;
    player->wanted_team = static_cast<int8_t>(std::clamp(join.wanted_team, 0, 2));
    player->clan = static_cast<int8_t>(join.clan);
    player->spectating = join.spectate;
    player->auto_medic = join.auto_medic;
    player->online_id = join.online_id;
    player->muted = g_muted_addresses.contains(player->Ip());
    ListPlayers();
    return player;
}

void server_Mute(SrvPlayer& player, bool muted) {
    player.muted = muted;
    if (player.IsLocal()) return;
    if (muted) {
        g_muted_addresses.insert(player.Ip());
    } else {
        g_muted_addresses.erase(player.Ip());
    }
}

void server_PlayerRemove(SrvPlayer& player, NetReason reason) {
    player.connection->Close({.code = static_cast<int32_t>(reason)});
    g_by_number[player.number].reset();
    ListPlayers();
}

void server_ClearPlayerSlots() {
    while (!g_players.empty()) server_PlayerRemove(*g_players.back(), NetReason::kGameEnded);
    g_muted_addresses.clear();
}

int32_t server_PlayerCountPercent() {
    constexpr int32_t kPercent[] = {10, 10, 50, 80, 100};
    const ptrdiff_t playing = std::ranges::count(g_players, PlayerState::kPlaying, &SrvPlayer::state);
    return kPercent[std::min(playing, std::ssize(kPercent) - 1)];
}
