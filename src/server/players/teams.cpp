// server/players/teams.cpp
#include "server/players/teams.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "code/dcb.h"
#include "core/text/text.h"
#include "netgame/capture_progress.h"
#include "netgame/net_game.h"
#include "platform/time.h"
#include "server/players.h"
#include "server/players/chat.h"
#include "server/players/player_entries.h"
#include "server/players/player_life.h"
#include "server/players/squads.h"
#include "server/rules/rotation.h"
#include "server/settings.h"
#include "session/game_record.h"
#include "session/game_text.h"
#include "session/session.h"

namespace {

bool IsSide(int team) { return team == 1 || team == 2; }
int8_t Other(int8_t team) { return static_cast<int8_t>(3 - team); }

// He has shown at the door that he knows his own side's password.
bool MayJoinEitherSide() { return ServerSettings.mphostsidepassworda == ServerSettings.mphostsidepasswordb; }

int CountTeam(int8_t team) {
    return static_cast<int>(std::ranges::count_if(
        server_Players(), [=](const SrvPlayer* player) { return player->team == team && !player->OnlyWatches(); }));
}

// It has more than its share of those who play already.
bool IsCrowded(int8_t team) {
    const auto here = static_cast<float>(CountTeam(team)), there = static_cast<float>(CountTeam(Other(team)));
    return ServerSettings.balance_join && MayJoinEitherSide() &&
           here > server_Share(ServerSettings.balance_join_percent) * (here + there);
}

// Who will be on that side in the next mission, the last comers first.
std::vector<SrvPlayer*> NextTeam(int8_t team) {
    std::vector<SrvPlayer*> players(server_Players().begin(), server_Players().end());
    std::erase_if(players, [=](const SrvPlayer* player) {
        return player->OnlyWatches() || (IsSide(player->wanted_team) ? player->wanted_team : player->team) != team;
    });
    const uint32_t now = pl_Ticks();
    std::ranges::stable_sort(players, std::ranges::less(), [=](const SrvPlayer* p) { return now - p->came_at; });
    return players;
}

// Seconds that he has yet to stay on his side.
int32_t SecondsToStay(const SrvPlayer& player) {
    if (!ServerSettings.mpchangeteam || player.team_changed_at == 0) return 0;
    const int32_t interval = std::clamp(ServerSettings.mpchangeteam_interval, 0, 86400);
    const auto passed = static_cast<int32_t>((pl_Ticks() - player.team_changed_at) / 1000);
    return std::max(interval - passed, 0);
}

bool Fights(const DCB& soldier) { return !soldier.flags.HasAny({DcbFlag::kDead, DcbFlag::kHidden}); }

}  // namespace

int8_t server_ChooseTeam(SrvPlayer& player) {
    if (player.spectating) return kNoTeam;
    if (game_IsCoop(NetGame.game_type)) return 1;  // all are on one side there
    const auto wish = static_cast<int8_t>(std::exchange(player.wanted_team, 0));
    if (!MayJoinEitherSide()) {
        // A playing host has shown no password, and belongs to the side on which he begins.
        if (player.clan == 0) player.clan = server_SideOfClan(IsSide(wish) ? wish : 1);
        return server_SideOfClan(player.clan);
    }
    if (IsSide(player.team)) return IsSide(wish) ? wish : player.team;
    if (!IsSide(wish)) return CountTeam(1) <= CountTeam(2) ? 1 : 2;
    player.was_moved = IsCrowded(wish);
    return player.was_moved ? Other(wish) : wish;
}

void server_BalanceTeams() {
    if (!ServerSettings.autobalanceonmissionrecycleenabled || !MayJoinEitherSide() || game_IsCoop(NetGame.game_type))
        return;
    std::vector<SrvPlayer*> larger = NextTeam(1), smaller = NextTeam(2);
    if (larger.size() < smaller.size()) std::swap(larger, smaller);
    auto difference = static_cast<int32_t>(larger.size() - smaller.size());
    if (difference <= ServerSettings.autobalanceonmissionrecyclenumplayerdiffmax) return;

    // Each who goes over changes it by two, so 1 can't be mended.
    const int32_t wanted = std::max(ServerSettings.autobalanceonmissionrecyclenumplayerdiffmin, 1);
    for (SrvPlayer* player : larger) {
        if (difference <= wanted) return;
        difference -= 2;
        player->wanted_team = Other(IsSide(player->wanted_team) ? player->wanted_team : player->team);
        player->was_moved = true;
    }
}

void server_ExplainTeam(SrvPlayer& player) {
    const bool has_choice = NetGame.IsTeamGame() && !game_IsCoop(NetGame.game_type);
    if (!std::exchange(player.was_moved, false) || !has_choice) return;
    server_TellPlayer(player, text_GetAlt("Server", "STRSRV_MOVED", "You are on this side to keep the teams even."));
}

void server_ChangeTeam(SrvPlayer& player) {
    const bool allowed = NetGame.IsTeamGame() && !game_IsCoop(NetGame.game_type) && !player.spectating &&
                         GameRecord.attributes.Has(GameAttribute::kTeamChange);
    if (!allowed || Fights(*player.soldier)) return;
    if (!MayJoinEitherSide()) return server_TellPlayer(player, text_Get("Server", "STRSRV_SIDELOCKED"));
    if (const int32_t seconds = SecondsToStay(player))
        return server_TellPlayer(player, text_Format(text_Get("Server", "STRSRV_SIDEWAIT"), {seconds}));
    if (IsCrowded(Other(player.team))) return server_TellPlayer(player, text_Get("Server", "STRSRV_SIDEFULL"));
    server_LeaveSquads(player);
    player.team = Other(player.team);
    player.team_changed_at = pl_Ticks();
    player.ForgetScore();
    player.soldier->team = player.team;
    player.loadout = server_AllowedLoadout(player, player.loadout);
    player.medic_ticks = 0;
    if (ServerSettings.mpchangeteam)
        player.penalty_ticks += std::clamp(ServerSettings.mpchangeteam_penalty, 0, 3600) * kTicksPerSecond;
    player.calls_medic = false;
    server_AnnouncePlayer(player);
}

void server_SetSide(DCB& object, int8_t team) {
    if (obj_FindProgressEntry(object)) obj_TakeOver(object, team);
    object.team = team;
    SrvPlayer* player = server_FindPlayerByObject(object);
    if (!player || player->team == team) return;
    player->team = team;
    player->ForgetScore();
    server_AnnouncePlayer(*player);
}
