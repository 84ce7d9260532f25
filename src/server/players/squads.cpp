// server/players/squads.cpp
#include "server/players/squads.h"

#include <algorithm>
#include <string>

#include "netgame/messages/to_clients.h"
#include "netgame/messages/to_host.h"
#include "netgame/net_game.h"
#include "server/players.h"
#include "server/players/chat.h"
#include "server/players/player_entries.h"

namespace {

constexpr int kMostFireTeam = 3;
constexpr int kGoCodes = 6;

// Null when the number names nobody whom he could have in his squad.
SrvPlayer* TeamMate(const SrvPlayer& player, int player_no) {
    SrvPlayer* other = server_FindPlayerByNumber(player_no);
    const bool may = NetGame.IsTeamGame() && other && other != &player && other->team == player.team &&
                     !other->spectating && !player.spectating;
    return may ? other : nullptr;
}

// A ring of leaders would have nobody at its head.
bool LeadsTo(const SrvPlayer& follower, const SrvPlayer& leader) {
    const SrvPlayer* above = &leader;
    for (int steps = 0; above && steps < kMaxPlayers; ++steps) {
        if (above == &follower) return true;
        above = server_FindPlayerByNumber(above->leader);
    }
    return false;
}

void Follow(SrvPlayer& player, uint8_t leader_no) {
    player.leader = leader_no;
    player.fire_team = 0;
    server_AnnouncePlayer(player);
}

void Tell(const SrvPlayer& sender, int to, const auto& message) {
    for (const SrvPlayer* listener : server_Players()) {
        const bool meant = to == kWholeSquad || to == listener->number;
        if (meant && listener->IsInGame() && listener != &sender && server_AreInOneSquad(sender, *listener))
            net_SendMessage(ToPlayer(*listener), message);
    }
}

}  // namespace

bool server_AreInOneSquad(const SrvPlayer& a, const SrvPlayer& b) {
    return net_AreInOneSquad(a.number, a.leader, b.number, b.leader);
}

void server_Recruit(SrvPlayer& leader, int player_no) {
    SrvPlayer* recruit = TeamMate(leader, player_no);
    if (recruit && recruit->leader == kNoLeader && !LeadsTo(*recruit, leader)) Follow(*recruit, leader.number);
}

void server_JoinSquad(SrvPlayer& player, int leader_no) {
    if (leader_no == player.number) return Follow(player, kNoLeader);
    const SrvPlayer* leader = TeamMate(player, leader_no);
    if (leader && !LeadsTo(player, *leader)) Follow(player, leader->number);
}

void server_SetFireTeam(const SrvPlayer& leader, int fire_team, std::span<const uint8_t> members) {
    if (fire_team < 0 || fire_team > kMostFireTeam) return;
    for (const uint8_t number : members) {
        SrvPlayer* member = server_FindPlayerByNumber(number);
        if (!member || member->leader != leader.number || member->fire_team == fire_team) continue;
        member->fire_team = static_cast<uint8_t>(fire_team);
        server_AnnouncePlayer(*member);
    }
}

void server_LeaveSquads(SrvPlayer& player) {
    if (player.leader != kNoLeader) Follow(player, kNoLeader);
    for (SrvPlayer* follower : server_Players()) {
        if (follower->leader == player.number) Follow(*follower, kNoLeader);
    }
}

void server_PartFromEnemies(SrvPlayer& player) {
    const auto parted = [](const SrvPlayer& follower, const SrvPlayer* leader) {
        return leader && follower.soldier && leader->soldier && follower.team != leader->team;
    };
    if (parted(player, server_FindPlayerByNumber(player.leader))) Follow(player, kNoLeader);
    for (SrvPlayer* follower : server_Players()) {
        if (follower->leader == player.number && parted(*follower, &player)) Follow(*follower, kNoLeader);
    }
}

void server_RelayOrder(const SrvPlayer& leader, std::string_view text, OrderKind kind,
                       std::span<const uint8_t> members) {
    if (!server_MaySay(text)) return;
    const ServerOrder order = {.line = kind == OrderKind::kToPlayer ? uint8_t{0} : uint8_t{1},
                               .text = AsFixedText{server_PlainText(text)}};
    for (const uint8_t number : members) {
        const SrvPlayer* member = server_FindPlayerByNumber(number);
        if (member && member->leader == leader.number) net_SendMessage(ToPlayer(*member), order);
    }
}

void server_RelayGoCode(const SrvPlayer& leader, uint8_t code) {
    if (code < kGoCodes) Tell(leader, kWholeSquad, ServerGoCode{.player_no = leader.number, .code = code});
}

void server_RelayWaypoint(const SrvPlayer& owner, int to, const PlayerWaypoint& waypoint) {
    if (!server_MaySay(waypoint.name)) return;
    PlayerWaypoint clean = waypoint;
    clean.name = server_PlainText(waypoint.name);
    Tell(owner, to, ServerWaypoint{.player_no = owner.number, .waypoint = clean});
}

void server_RelayWaypointRemoval(const SrvPlayer& owner, uint16_t waypoint) {
    Tell(owner, kWholeSquad, ServerRemoveWaypoint{.player_no = owner.number, .waypoint = waypoint});
}
