// server/players/starts.cpp
#include "server/players/starts.h"

#include <algorithm>
#include <vector>

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/objectives.h"
#include "core/math/geometry.h"
#include "mission/create_object.h"
#include "netgame/messages/to_host.h"
#include "netgame/net_game.h"
#include "server/players.h"
#include "server/settings.h"
#include "session/team_spawn.h"
#include "terrain/query.h"

namespace {

constexpr int32_t kSpacing = 3 * kFixOne / 2;
constexpr int kPlacesInARing = 8;

// From his soldier to the nearest other one who lives; those who are still loading count, those who watch do not.
int32_t Solitude(FixVec3 pos, const SrvPlayer& player) {
    int32_t nearest = INT32_MAX;
    for (const PersonDcb& other : dcb_People()) {
        const SrvPlayer* owner = server_FindPlayerByObject(other);
        const bool is_there = !other.flags.Has(DcbFlag::kDead) && !(owner && owner->spectating);
        if (&other != player.soldier && is_there) nearest = std::min(nearest, math_Distance(other.loc.pos, pos));
    }
    return nearest;
}

// Place 0 is the start itself, the others lie in rings around it.
Placement PlaceAround(const Placement& start, int32_t clearance, int number) {
    Placement place = start;
    if (number > 0 || clearance > 0) {
        const int32_t ring = number == 0 ? 0 : 1 + (number - 1) / kPlacesInARing;
        place.pos += math_AlongYaw(start.yaw + number * (kQuarterTurn / 2), clearance + ring * kSpacing);
    }
    place.pos.z = std::max(place.pos.z, polytrn_GetHeightInterp(place.pos.x, place.pos.y));
    return place;
}

// The first free place, so that nobody stands in anybody.
Placement FreePlace(std::span<const Placement> starts, int32_t clearance, const SrvPlayer& player) {
    for (int number = 0; number < kMaxPlayers; ++number) {
        for (const Placement& start : starts) {
            const Placement place = PlaceAround(start, clearance, number);
            if (Solitude(place.pos, player) >= kSpacing * 2 / 3) return place;
        }
    }
    return starts.front();
}

std::vector<Placement> HomesOf(const SrvPlayer& player) {
    std::vector<Placement> own, all;
    const auto add = [&](const Placement& place, int team) {
        all.push_back(place);
        if (team == player.team) own.push_back(place);
    };
    for (const PlayerStart& start : mission_PlayerStarts()) add(start.loc, start.team);
    for (const DCB& marker : dcb_Objects(PoolId::kMarkers)) {
        if (const int team = spawn_TeamOfBase(marker)) add(marker.loc, team);
    }
    return NetGame.IsTeamGame() && !own.empty() ? own : all;
}

Placement ChooseHome(const SrvPlayer& player) {
    std::vector<Placement> homes = HomesOf(player);
    if (homes.empty()) return player.soldier->start_loc;
    if (NetGame.IsTeamGame()) {
        std::ranges::rotate(homes, homes.begin() + player.number % std::ssize(homes));
    } else {
        std::ranges::stable_sort(homes, std::ranges::greater(),
                                 [&](const Placement& home) { return Solitude(home.pos, player); });
    }
    return FreePlace(homes, 0, player);
}

// One with a camp is closed until that stands.
bool IsOpenTo(const SrvPlayer& player, const DCB* point) {
    return dcb_ObjectiveIndex(point) >= 0 && point->team == player.soldier->team && !point->flags.Has(DcbFlag::kDead) &&
           (point->objective_no == 0 || point->capture >= kFullyCaptured);
}

const DCB* NearestPoint(const SrvPlayer& player) {
    const DCB* nearest = nullptr;
    const auto distance = [&](const DCB& point) { return math_Distance(point.loc.pos, player.soldier->loc.pos); };
    for (const DCB* point : dcb_Objectives()) {
        if (IsOpenTo(player, point) && (!nearest || distance(*point) < distance(*nearest))) nearest = point;
    }
    return nearest;
}

}  // namespace

const DCB* server_OpenPoint(const SrvPlayer& player, uint16_t choice) {
    // Who has only just come is nowhere yet.
    const bool comes_back = player.soldier->flags.Has(DcbFlag::kDead);
    const bool nearest =
        choice == kSpawnNearest || (choice == kSpawnAtHome && comes_back && ServerSettings.nodefaultspawnpoints != 0);
    const DCB* point = nearest ? NearestPoint(player) : dcb_FromHandle(choice);
    return IsOpenTo(player, point) ? point : nullptr;
}

Placement server_ChooseStart(const SrvPlayer& player, uint16_t choice) {
    if (const DCB* point = server_OpenPoint(player, choice))
        return FreePlace({&point->loc, 1}, point->bound_radius, player);
    return NetGame.networked ? ChooseHome(player) : player.soldier->start_loc;
}
