// server/rules/zones.cpp
#include "server/rules/zones.h"

#include <array>

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "core/math/geometry.h"
#include "mission/object_record.h"
#include "netgame/capture_progress.h"
#include "netgame/game_standing.h"
#include "netgame/messages/to_clients.h"
#include "netgame/net_game.h"
#include "server/host.h"
#include "server/players.h"
#include "session/score/score_events.h"
#include "session/score/score_rules.h"
#include "session/session.h"

namespace {

// As in SrvPlayer::zone_bits. But on a hill, the points that change hands are zones of whoever has them now.
uint32_t ZonesAt(FixVec3 pos) {
    uint32_t bits = 0;
    const auto enter = [&](const DCB& zone, int32_t radius) {
        if (math_FlatLength(zone.loc.pos - pos) >= radius) return;
        bits |= 1u;
        if (zone.team == 1 || zone.team == 2) bits |= 1u << zone.team;
    };
    for (const DCB& marker : dcb_Objects(PoolId::kMarkers)) {
        if (marker.def && marker.def->type_id == kZoneMarkerId) enter(marker, marker.bound_radius);
    }
    if (game_IsKingOfTheHill(NetGame.game_type)) return bits;
    for (const ProgressEntry& entry : CaptureProgress) {
        if (entry.object) enter(*entry.object, entry.object->zone_radius * kFixOne);
    }
    return bits;
}

ScoreEvent EventOf(const SrvPlayer& player) {
    if (game_IsKingOfTheHill(NetGame.game_type)) return ScoreEvent::kInZone;
    const bool is_own = player.zone_bits > 1u && (player.zone_bits >> player.team & 1u);
    return is_own ? ScoreEvent::kInDefendZone : ScoreEvent::kInAttackZone;
}

void CountSecond(SrvPlayer& player) {
    const int32_t quantum = score_GetVar(ScoreVar::kZoneQuantum);
    if (++player.zone_seconds % std::max(quantum, 1) == 0 && quantum > 0)
        score_Event(NetGame.game_type, player.soldier, EventOf(player));
}

}  // namespace

void server_TickZones() {
    const bool counts = NetGame.IsNetworkHost() && server_GameGoesOn();
    if (!counts || gameTick % kTicksPerSecond != 0) return;

    std::array<int32_t, 2> present = {};
    for (SrvPlayer* player : server_Players()) {
        const DCB* soldier = player->IsInGame() && !player->spectating ? player->LiveSoldier() : nullptr;
        player->zone_bits =
            soldier && !soldier->flags.HasAny({DcbFlag::kDead, DcbFlag::kHidden}) ? ZonesAt(soldier->loc.pos) : 0;
        if (player->zone_bits == 0) continue;
        CountSecond(*player);
        if (player->team == 1 || player->team == 2) ++present[player->team - 1];
    }
    if (NetGame.game_type != GameType::kTeamKingOfTheHill) return;

    for (const int side : {0, 1}) {
        GameStanding.holds[side].soldiers = present[side];
        if (present[side] > 0 && present[1 - side] == 0) ++GameStanding.holds[side].seconds;
    }
    net_SendMessage(kToOthers, ServerZoneHolds{.holds = GameStanding.holds});
}
