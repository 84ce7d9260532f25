// server/rules/mission_counters.cpp
#include "server/rules/mission_counters.h"

#include <optional>

#include "code/dcb.h"
#include "code/items/itemdef.h"
#include "mission/mission_header.h"
#include "netgame/net_game.h"
#include "server/players.h"
#include "session/session.h"

namespace {

// Nothing for what does not fight: buildings, trees, pick-ups.
std::optional<UnitKind> KindOf(const DCB& object) {
    if (dcb_IsPerson(object)) return UnitKind::kSoldier;
    if (!dcb_IsVehicle(object)) {
        const bool stands_alone = dcb_IsEWeapCarrier(object) && object.gun_group == 0;
        return stands_alone ? std::optional(UnitKind::kGun) : std::nullopt;
    }
    const int type = object.def->unit_type;
    if (type == 1 || type == 2 || type == 12) return UnitKind::kGroundVehicle;
    if (type == 3 || type == 4) return UnitKind::kAircraft;
    return type >= 5 && type <= 8 ? UnitKind::kBoat : UnitKind::kOther;
}

// The figures are told from the side of the one who plays alone.
const SrvPlayer* LonePlayer() { return NetGame.IsSinglePlayer() ? server_LocalPlayer() : nullptr; }

bool IsEnemy(const DCB& object, const SrvPlayer& player) { return object.team > kNoTeam && object.team != player.team; }

bool IsHisDoing(const DCB* killer, const SrvPlayer& player) {
    return killer && player.soldier && (killer == player.soldier || killer->holder == player.soldier);
}

}  // namespace

void server_CountObjectives() { MissionCounters.stats.bonus_possible = mission_WinObjectiveCount(BmsHeader); }

void server_CountEventScore(int32_t points) {
    if (!NetGame.IsSinglePlayer()) return;
    ++MissionCounters.stats.bonus_earned;
    MissionCounters.stats.points[0] += points;
}

void server_TallyObject(const DCB& object) {
    const SrvPlayer* player = LonePlayer();
    if (player && KindOf(object) && IsEnemy(object, *player)) ++MissionCounters.stats.enemy_total;
}

void server_TallyKill(const DCB& victim, const DCB* killer) {
    const SrvPlayer* player = LonePlayer();
    const std::optional<UnitKind> kind = KindOf(victim);
    if (!player || !kind || &victim == player->soldier) return;

    MissionStats& stats = MissionCounters.stats;
    const bool by_him = IsHisDoing(killer, *player);
    if (IsEnemy(victim, *player)) {
        ++stats.enemies[static_cast<size_t>(*kind)];
        if (by_him) stats.points[1 + static_cast<size_t>(*kind)] += victim.def->score;
        return;
    }
    if (victim.team == kNoTeam && *kind != UnitKind::kSoldier) return;  // nobody's car is no loss among civilians
    const bool own_team = victim.team == player->team;
    ++(own_team ? stats.team_units : stats.friendly_units)[by_him ? 0 : 1];
    if (by_him) ++(own_team ? MissionRun.blue_kills : MissionRun.green_kills);
}
