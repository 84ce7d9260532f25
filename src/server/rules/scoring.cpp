// server/rules/scoring.cpp
#include "server/rules/scoring.h"

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/carrying.h"
#include "netgame/messages/joining.h"
#include "netgame/messages/to_clients.h"
#include "netgame/net_game.h"
#include "server/administration/bans.h"
#include "server/objects.h"
#include "server/players.h"
#include "server/rules/mission_counters.h"
#include "server/settings.h"
#include "session/game_text.h"
#include "session/score/score_events.h"

namespace {

void Score(const DCB* scorer, ScoreEvent event, const DCB* other = nullptr, int32_t value = 0) {
    if (NetGame.is_host && scorer) score_Event(NetGame.game_type, scorer, event, other, value);
}

void ScoreKill(const DCB* killer, const DCB& victim) {
    if (!killer) return;
    Score(killer, ScoreEvent::kKill, &victim);
    Score(killer, ScoreEvent::kKillWeapon, &victim, killer->weapon_index);
}

// Who has killed more of his own side than the host allows has to go.
void JudgeFriendlyKill(const DCB* killer, const DCB& victim) {
    const SrvPlayer* player = killer && killer != &victim ? server_FindPlayerByObject(*killer) : nullptr;
    const bool was_friend = NetGame.IsNetworkHost() && NetGame.IsTeamGame() && player && killer->team == victim.team;
    if (was_friend && player->stats.friendly_kills > ServerSettings.numallowablefriendlykills)
        server_Punt(*player, NetReason::kPunted, text_Get("Server", "STRSRV_TEAMKILLER"), "killed his own side");
}

void TellKill(const DCB* killer, const DCB& victim) {
    const FlagSet<DcbFlag2> how = victim.flags2;
    const bool is_player = victim.flags.Has(DcbFlag::kPlayer);
    const ServerKill kill = {.killer = dcb_GetHandle(killer),
                             .victim = dcb_GetHandle(&victim),
                             .manner = how.Has(DcbFlag2::kKnifed)     ? ServerKill::kKnifed
                                       : how.Has(DcbFlag2::kHeadShot) ? ServerKill::kHeadShot
                                                                      : ServerKill::kPlain,
                             .announced = is_player && ServerSettings.deathmes != 0};
    const SrvPlayer* player = killer ? server_FindPlayerByObject(*killer) : nullptr;
    if (!NetGame.IsNetworkHost()) return;
    if (kill.announced)
        net_SendMessage(kToPlayers, kill);
    else if (player)
        net_SendMessage(ToPlayer(*player), kill);
}

}  // namespace

void server_ScoreTeamEvent(DCB& victim, DCB* killer) {
    if (!NetGame.is_host) return;
    server_TallyKill(victim, killer);
    Score(killer, ScoreEvent::kItemPoints, &victim);
    if (!dcb_IsPerson(victim)) return;
    server_ConfirmHit(killer, victim);
    if (server_FindPlayerByObject(victim)) return;  // his death is scored when his machine's soldier has fallen
    ScoreKill(killer, victim);
    TellKill(killer, victim);
}

void server_ScoreWithUpdate(DCB& object, DCB* attacker) {
    server_SendPlayerState(object, 0);
    const bool is_target = object.def && object.def->attrib.Has(ItemAttrib::kSearchAndDestroy);
    if (is_target && attacker && attacker->team != object.team) Score(attacker, ScoreEvent::kTargetDestroyed, &object);
}

void server_ScorePlayerEvent(DCB* shooter, DCB& victim) {
    if (!shooter) return;
    Score(shooter, ScoreEvent::kHit, &victim, shooter->weapon_index);
    server_ConfirmHit(shooter, victim);
}

void server_ConfirmHit(const DCB* shooter, const DCB& victim) {
    SrvPlayer* player = shooter && shooter != &victim ? server_FindPlayerByObject(*shooter) : nullptr;
    if (player) ++player->hits;
}

void server_ScorePlayerDeath(DCB& soldier) {
    Score(&soldier, ScoreEvent::kKill);
    ScoreKill(soldier.killer, soldier);
    TellKill(soldier.killer, soldier);
    JudgeFriendlyKill(soldier.killer, soldier);
}

void server_ScoreEvent10(DCB& carrier) { Score(&carrier, ScoreEvent::kFlagPickedUp); }

void server_ReturnCarriedObject(DCB& carrier) {
    DCB* flag = NetGame.is_host ? carrier.carried : nullptr;
    if (!flag) return;
    Score(&carrier, ScoreEvent::kFlagCaptured, flag);
    dcb_DropCarried(carrier);
    dcb_ReturnToPlacement(*flag);
    server_SendFlagNews(FlagDeed::kCaptured, carrier);
}

void server_SaveFlag(DCB& soldier, DCB& flag) {
    if (!NetGame.is_host || !dcb_ReturnToPlacement(flag)) return;
    Score(&soldier, ScoreEvent::kFlagSaved, &flag);
    server_SendFlagNews(FlagDeed::kSaved, soldier);
}
