// server/players/squads.cpp
#include "server/players/squads.h"

#include <algorithm>
#include <string>

#include "core/text/text.h"
#include "menus/command_map/waypoints.h"
#include "netgame/messages/to_clients.h"
#include "netgame/messages/to_host.h"
#include "netgame/net_game.h"
#include "server/players.h"
#include "server/players/chat.h"
#include "server/players/player_entries.h"
#include "session/game_text.h"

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

void Follow(SrvPlayer& player, uint8_t leader_no) {
    player.leader = leader_no;
    player.fire_team = 0;
    player.plans.order = "";
    player.plans.team_orders = {};
    server_AnnouncePlayer(player);
}

void Tell(const SrvPlayer& sender, int to, const auto& message) {
    for (const SrvPlayer* listener : server_Players()) {
        const bool meant = to == kWholeSquad || to == listener->number;
        if (meant && listener->IsInGame() && listener != &sender && server_AreInOneSquad(sender, *listener))
            net_SendMessage(ToPlayer(*listener), message);
    }
}

// The others' machines send him their waypoints themselves.
void Join(SrvPlayer& player, uint8_t leader_no) {
    Follow(player, leader_no);
    for (const PlayerWaypoint& waypoint : player.plans.waypoints)
        Tell(player, kWholeSquad, ServerWaypoint{.player_no = player.number, .waypoint = waypoint});
}

// He and those who follow him.
void ComeInto(const SrvPlayer& member, SrvPlayer& player) {
    const uint8_t leader = member.leader == kNoLeader ? member.number : member.leader;
    if (leader == player.number || leader == player.leader) return;
    Join(player, leader);
    for (SrvPlayer* follower : server_Players()) {
        if (follower->leader == player.number) Join(*follower, leader);
    }
}

void TellOrder(const SrvPlayer& member, OrderKind kind, const FixedText<127>& order) {
    const uint8_t line = kind == OrderKind::kToPlayer ? 0 : 1;
    if (member.IsInGame()) net_SendMessage(ToPlayer(member), ServerOrder{.line = line, .text = order});
}

void TellTeamOrder(const SrvPlayer& member) {
    const SrvPlayer* leader = server_FindPlayerByNumber(member.leader);
    if (!leader || member.fire_team == 0) return;
    const FixedText<127>& order = leader->plans.team_orders[member.fire_team];
    if (!order.empty()) TellOrder(member, OrderKind::kToFireteam, order);
}

}  // namespace

bool server_AreInOneSquad(const SrvPlayer& a, const SrvPlayer& b) {
    return net_AreInOneSquad(a.number, a.leader, b.number, b.leader);
}

void server_Recruit(SrvPlayer& member, int player_no) {
    SrvPlayer* recruit = TeamMate(member, player_no);
    if (!recruit || recruit->leader != kNoLeader) return;
    ComeInto(member, *recruit);
    const SrvPlayer* leader = server_FindPlayerByNumber(recruit->leader);
    if (leader && recruit->IsInGame())
        server_TellPlayer(*recruit, text_Format(text_Get("Server", "STRSRV_RECRUITED"), {leader->name.view()}));
}

void server_JoinSquad(SrvPlayer& player, int member_no) {
    if (member_no == player.number) return Follow(player, kNoLeader);
    if (const SrvPlayer* member = TeamMate(player, member_no)) ComeInto(*member, player);
}

void server_SetFireTeam(const SrvPlayer& leader, int fire_team, std::span<const uint8_t> members) {
    if (fire_team < 0 || fire_team > kMostFireTeam) return;
    for (const uint8_t number : members) {
        SrvPlayer* member = server_FindPlayerByNumber(number);
        if (!member || member->leader != leader.number || member->fire_team == fire_team) continue;
        member->fire_team = static_cast<uint8_t>(fire_team);
        server_AnnouncePlayer(*member);
        TellTeamOrder(*member);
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
        return leader && follower.soldier && leader->soldier &&
               (follower.team != leader->team || !NetGame.IsTeamGame());
    };
    if (parted(player, server_FindPlayerByNumber(player.leader))) Follow(player, kNoLeader);
    for (SrvPlayer* follower : server_Players()) {
        if (follower->leader == player.number && parted(*follower, &player)) Follow(*follower, kNoLeader);
    }
}

void server_TellPlans(const SrvPlayer& player) {
    if (!player.plans.order.empty()) TellOrder(player, OrderKind::kToPlayer, player.plans.order);
    TellTeamOrder(player);
    for (const SrvPlayer* mate : server_Players()) {
        if (mate == &player || !server_AreInOneSquad(*mate, player)) continue;
        for (const PlayerWaypoint& waypoint : mate->plans.waypoints)
            net_SendMessage(ToPlayer(player), ServerWaypoint{.player_no = mate->number, .waypoint = waypoint});
    }
}

void server_RelayOrder(SrvPlayer& leader, std::string_view text, OrderKind kind, std::span<const uint8_t> members) {
    if (leader.muted || !server_MaySay(text)) return;
    FixedText<127> order = {};
    if (!text.empty()) order = std::string(leader.name.view()) + ": " + server_PlainText(text);
    for (const uint8_t number : members) {
        SrvPlayer* member = server_FindPlayerByNumber(number);
        if (!member || member->leader != leader.number) continue;
        (kind == OrderKind::kToPlayer ? member->plans.order : leader.plans.team_orders[member->fire_team]) = order;
        TellOrder(*member, kind, order);
    }
}

void server_RelayGoCode(const SrvPlayer& leader, uint8_t code) {
    if (leader.muted || code >= kGoCodes) return;
    Tell(leader, kWholeSquad, ServerGoCode{.player_no = leader.number, .code = code});
}

void server_RelayWaypoint(SrvPlayer& owner, int to, const PlayerWaypoint& waypoint) {
    if (owner.muted || !server_MaySay(waypoint.name)) return;
    PlayerWaypoint clean = waypoint;
    clean.name = server_PlainText(waypoint.name);
    std::vector<PlayerWaypoint>& known = owner.plans.waypoints;
    std::erase_if(known, [&](const PlayerWaypoint& other) { return other.handle == clean.handle; });
    if (known.size() < kMostUserWaypoints) known.push_back(clean);
    Tell(owner, to, ServerWaypoint{.player_no = owner.number, .waypoint = clean});
}

void server_RelayWaypointRemoval(SrvPlayer& owner, uint16_t waypoint) {
    std::erase_if(owner.plans.waypoints, [=](const PlayerWaypoint& known) { return known.handle == waypoint; });
    Tell(owner, kWholeSquad, ServerRemoveWaypoint{.player_no = owner.number, .waypoint = waypoint});
}
