// server/team_change.cpp
#include "server/team_change.h"

#include <algorithm>

#include "code/dcb.h"
#include "netgame/net_game.h"
#include "platform/time.h"
#include "server/player_entries.h"
#include "server/player_life.h"
#include "server/players.h"
#include "server/settings.h"
#include "server/squads.h"
#include "session/game_record.h"
#include "session/session.h"

namespace {

// He has shown at the door that he knows his own side's password.
bool MayJoinEitherSide() { return ServerSettings.mphostsidepassworda == ServerSettings.mphostsidepasswordb; }

bool HasWaited(const SrvPlayer& player) {
    const auto interval = static_cast<uint32_t>(std::clamp(ServerSettings.mpchangeteam_interval, 0, 86400)) * 1000;
    return !ServerSettings.mpchangeteam || player.team_changed_at == 0 ||
           pl_Ticks() - player.team_changed_at >= interval;
}

bool Fights(const DCB& soldier) { return !soldier.flags.HasAny({DcbFlag::kDead, DcbFlag::kHidden}); }

}  // namespace

void server_ChangeTeam(SrvPlayer& player) {
    const bool allowed = NetGame.IsTeamGame() && !game_IsCoop(NetGame.game_type) && !player.spectating &&
                         GameRecord.attributes.Has(GameAttribute::kTeamChange) && MayJoinEitherSide();
    if (!allowed || Fights(*player.soldier) || !HasWaited(player)) return;
    server_LeaveSquads(player);
    player.team = player.team == 1 ? 2 : 1;
    player.team_changed_at = pl_Ticks();
    player.soldier->team = player.team;
    player.medic_ticks = 0;
    if (ServerSettings.mpchangeteam)
        player.penalty_ticks += std::clamp(ServerSettings.mpchangeteam_penalty, 0, 3600) * kTicksPerSecond;
    player.calls_medic = false;
    server_AnnouncePlayer(player);
}
