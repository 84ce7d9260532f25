// server/players/respawning.cpp
#include "server/players/respawning.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "code/dcb_pool.h"
#include "code/objects/objectives.h"
#include "code/seats/seats.h"
#include "mission/mission_header.h"
#include "netgame/messages/to_clients.h"
#include "netgame/messages/to_host.h"
#include "netgame/net_game.h"
#include "server/players.h"
#include "server/players/player_life.h"
#include "server/players/starts.h"
#include "server/settings.h"
#include "server/world_state.h"
#include "session/session.h"
#include "session/spectator.h"

namespace {

struct Leaver {
    std::string machine_id, name;
    uint32_t ip;
};
std::vector<Leaver> g_left_fallen;  // in this mission

// Where several may play from one machine, their names tell them apart.
bool IsHe(const Leaver& leaver, const SrvPlayer& player) {
    const bool same_name = ServerSettings.mphostpuntplayerswithsamepcids || player.name.view() == leaver.name;
    return same_name && leaver.machine_id == player.machine_id &&
           (!leaver.machine_id.empty() || leaver.ip == player.Ip());
}

int32_t TicksToLie(const SrvPlayer& player) {
    if (player.choosing) return 0;
    const int32_t wait = std::max(ServerSettings.timeout, 0) * kTicksPerSecond + player.penalty_ticks;
    return std::max(wait - player.dead_ticks, 0);
}

// All who wait at a point come in together.
int32_t TicksToNextMen(const DCB* point) {
    if (!point) return 0;
    const int32_t seconds =
        point->objective_no != 0 ? ServerSettings.spawnregulator_lfp : ServerSettings.spawnregulator_psp;
    if (seconds <= 0) return 0;
    const int32_t interval = seconds * kTicksPerSecond, since = static_cast<int32_t>(gameTick % interval);
    return since == 0 ? 0 : interval - since;
}

const DCB* PointOf(const SrvPlayer& player) {
    return player.waits_to_return ? server_OpenPoint(player, player.return_point) : nullptr;
}

uint16_t SecondsOf(int32_t ticks) {
    return static_cast<uint16_t>(std::min((ticks + kTicksPerSecond - 1) / kTicksPerSecond, UINT16_MAX + 0));
}

void ComeBack(SrvPlayer& player) {
    if (NetGame.networked && GameRecord.realism.no_respawn_with_primary) server_LosePrimary(player);
    server_RespawnPlayer(player, player.return_point);
}

}  // namespace

bool server_MayComeBack() {
    if (!NetGame.networked) return BmsHeader.flags.Has(MissionFlag::kRespawn);
    return !GameRecord.permanent_death;
}

void server_NoteFallen(const SrvPlayer& player) {
    const DCB* soldier = player.IsInGame() ? player.LiveSoldier() : nullptr;
    if (GameRecord.permanent_death && soldier && (player.is_out || soldier->flags.Has(DcbFlag::kDead)))
        g_left_fallen.push_back({player.machine_id, std::string(player.name.view()), player.Ip()});
}

void server_LetFallenLie(SrvPlayer& player) {
    if (player.spectating || !player.LiveSoldier()) return;  // it still counts when he comes to play
    if (std::erase_if(g_left_fallen, [&](const Leaver& leaver) { return IsHe(leaver, player); }) == 0) return;
    player.choosing = false;
    player.soldier->hit_points = 0;
}

void server_ForgetFallen() { g_left_fallen.clear(); }

void server_TellSpawnPoints(const SrvPlayer& player) {
    const DCB* point = PointOf(player);
    ServerSpawnPoints told = {.may_choose = server_OpenPoint(player, kSpawnNearest) != nullptr,
                              .seconds_to_lie = SecondsOf(TicksToLie(player)),
                              .seconds_at_point = SecondsOf(TicksToNextMen(point)),
                              .point = dcb_GetHandle(point)};
    for (const SrvPlayer* other : server_Players()) {
        const DCB* his_point = other->team == player.team ? PointOf(*other) : nullptr;
        if (his_point) told.waiting.Add({.player_no = other->number, .point = dcb_GetHandle(his_point)});
    }
    net_SendMessage(ToPlayer(player), told);
}

void server_AskForRespawn(SrvPlayer& player, uint16_t point) {
    DCB* soldier = player.LiveSoldier();
    if (!soldier) return;
    if (std::exchange(player.choosing, false)) {
        soldier->flags.Clear(DcbFlag::kHidden);
        return server_RespawnPlayer(player, point);
    }
    if (!soldier->flags.Has(DcbFlag::kDead) || !server_MayComeBack()) return;
    player.waits_to_return = true;
    // The nearest point is chosen now, so that he sees which one it is.
    const DCB* nearest = point == kSpawnNearest ? server_OpenPoint(player, point) : nullptr;
    player.return_point = nearest ? dcb_GetHandle(nearest) : point == kSpawnNearest ? kSpawnAtHome : point;
    if (NetGame.networked) server_TellSpawnPoints(player);
}

void server_AskToWatch(SrvPlayer& player) {
    DCB* soldier = player.LiveSoldier();
    const bool is_out = soldier && soldier->flags.Has(DcbFlag::kDead) && GameRecord.permanent_death;
    if (!is_out || !GameRecord.spectators_allowed) return;
    player.spectating = player.is_out = true;
    seat_LeaveIfHost(*soldier);
    server_BringToLife(player);
    soldier->flags.Set(DcbFlag::kHidden);
    server_HurryState(*soldier);
    server_SendInventory(player, true);
    if (!player.IsLocal()) return;
    spectate_Switch(true);
    client_BeginNewLife();
}

void server_EndWatching(SrvPlayer& player) {
    if (!std::exchange(player.is_out, false)) return;
    player.spectating = false;
    if (player.IsLocal()) spectate_Switch(false);
}

void server_TickFallen(SrvPlayer& player) {
    if (player.waits_to_return && TicksToLie(player) == 0 && TicksToNextMen(PointOf(player)) == 0)
        return ComeBack(player);
    if (NetGame.networked && player.dead_ticks % kTicksPerSecond == 1) server_TellSpawnPoints(player);
}
