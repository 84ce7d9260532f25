// server/players/squads.h
//
// Squads of a team game. A player may follow another of his side, who is then his leader; the leader splits those who
// follow him into the fire teams 1 to 3, and gives them orders. Everybody learns who follows whom from the players'
// entries (server/players/player_entries.h).
//
// Other players come as their numbers, which may name nobody. What a player may not do is ignored.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

struct PlayerWaypoint;
struct SrvPlayer;
enum class OrderKind : uint8_t;

// Whether one leads the other, or both follow the same player.
bool server_AreInOneSquad(const SrvPlayer& a, const SrvPlayer& b);

// A squad has one leader: who takes a player into it, or is joined, may be any of them. Whom a player leads come along.

// Takes a player who follows nobody.
void server_Recruit(SrvPlayer& member, int player_no);

// Goes over to that player's squad, or with his own number follows nobody any more.
void server_JoinSquad(SrvPlayer& player, int member_no);

void server_SetFireTeam(const SrvPlayer& leader, int fire_team, std::span<const uint8_t> members);

// Nobody follows him, nor he anybody: he goes, or changes sides.
void server_LeaveSquads(SrvPlayer& player);

// He has his soldier for this mission. Those who are on different sides now part.
void server_PartFromEnemies(SrvPlayer& player);

// He has come into the mission, where his squad may have plans already.
void server_TellPlans(const SrvPlayer& player);

// What players say to their squads. A text with a word of "filter.txt" stays unheard.
void server_RelayOrder(SrvPlayer& leader, std::string_view text, OrderKind kind, std::span<const uint8_t> members);
void server_RelayGoCode(const SrvPlayer& leader, uint8_t code);
void server_RelayWaypoint(SrvPlayer& owner, int to, const PlayerWaypoint& waypoint);
void server_RelayWaypointRemoval(SrvPlayer& owner, uint16_t waypoint);
