// server/targets.h
//
// Shots as the host takes them, and the targets that players look at or mark for others.
#pragma once

#include <array>
#include <cstdint>

#include "core/types.h"
#include "server/players.h"

struct FiredRound;
struct Shot;

// Scores the shot, fires its round, and tells the other machines.
void server_ClientFiredRound(const Shot& shot);

// Once a tick: remembers where the player's shots leave from.
void server_NoteMuzzle(SrvPlayer& player);

// The same for a shot that a player's machine has fired. Refused when it cannot be his: from where he was not, with a
// weapon that he does not hold, without a round for it, while he still reloads it, or faster than it fires.
void server_TakeRemoteShot(SrvPlayer& player, const FiredRound& fired);

// He begins to reload a weapon of that holder: himself, or the gun that he mans. The rounds are in the clip at once.
void server_TakeReload(SrvPlayer& player, DCB& holder, int slot_number);

// What a burst adds to the pitch of its shots. No weapon has such a table.
constexpr int32_t server_LookupRoundTable(int /*weapon_index*/, int /*shot_number*/) { return 0; }

// He has marked a place, `radius` metres wide, for so many ticks: his team sees it.
void server_TrackFire(int32_t radius, DCB& shooter, const Placement& place, int32_t ticks);

// He reports the enemy whom he sees best: his team learns where that is, for so long.
void server_ReportEnemy(const DCB& spotter, int32_t seconds, int32_t report_kind);

// The soldiers and vehicles that are most in his view, best first.
std::array<RankedTarget, kRankedTargets> obj_RankTargetsInView(const DCB& viewer);
