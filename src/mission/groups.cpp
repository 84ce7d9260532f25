// mission/groups.cpp
#include "mission/groups.h"

#include "code/dcb_pool.h"
#include "netgame/net_game.h"
#include "server/players.h"

namespace {

constexpr PoolId kCountedPools[] = {PoolId::kStatics, PoolId::kPeople, PoolId::kVehicles};

}  // namespace

bool mission_IsGroupDead(int32_t number) {
    if (!mission_IsGroup(number)) return false;
    const MissionGroup& group = MissionGroups[number];
    // The script begins before any player is counted, and where the host only watches the plot goes on without one.
    const bool awaits_players = NetGame.networked && number == kPlayersGroup && group.total == 0;
    return group.living <= 0 && !awaits_players;
}

// A vehicle's guns are members of their own, on purpose: missions count on it when they ask for losses.
void mission_InitGroupCounts() {
    for (MissionGroup& group : MissionGroups) group.total = group.ticks = 0;
    for (const PoolId pool : kCountedPools) {
        for (const DCB& object : dcb_Objects(pool)) ++mission_Group(object.mission_group).total;
    }
    MissionGroups[0].total = 0;
    for (MissionGroup& group : MissionGroups) group.living = group.total;
}

void mission_CountGroupsAlive() {
    for (MissionGroup& group : MissionGroups) {
        ++group.ticks;
        group.living = 0;
    }
    if (NetGame.networked) MissionGroups[kPlayersGroup].total = 0;  // they come and go
    for (const PoolId pool : kCountedPools) {
        for (const DCB& object : dcb_Objects(pool)) {
            const SrvPlayer* player = object.flags.Has(DcbFlag::kPlayer) ? server_FindPlayerByObject(object) : nullptr;
            if (player && player->OnlyWatches()) continue;
            if (NetGame.networked && object.mission_group == kPlayersGroup) ++MissionGroups[kPlayersGroup].total;
            const bool has_fallen = object.flags.Has(DcbFlag::kDead) || object.hit_points <= 0;
            if (object.mission_group == 0 || has_fallen || (player && player->is_out)) continue;
            ++mission_Group(object.mission_group).living;
        }
    }
    MissionGroups[0].living = 0;
}
