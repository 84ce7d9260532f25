// server/players/medics.cpp
#include "server/players/medics.h"

#include "code/dcb.h"
#include "code/objects/hit_points.h"
#include "netgame/net_game.h"
#include "server/host.h"
#include "server/players.h"
#include "server/players/player_entries.h"
#include "server/players/player_life.h"
#include "session/score/score_events.h"
#include "session/session.h"

namespace {

constexpr int32_t kTicksForMedic = 60 * kTicksPerSecond;

}  // namespace

void server_BeginWaitForMedic(SrvPlayer& player) {
    if (!NetGame.networked || !NetGame.HasSides()) return;
    player.medic_ticks = kTicksForMedic;
    player.calls_medic = player.auto_medic;
    server_AnnouncePlayer(player);
}

void server_TickWaitForMedic(SrvPlayer& player) {
    if (player.medic_ticks > 0 && --player.medic_ticks == 0) player.calls_medic = false;
}

void server_CallMedic(SrvPlayer& player) {
    if (player.medic_ticks == 0 || player.calls_medic) return;
    player.calls_medic = true;
    server_AnnouncePlayer(player);
}

void server_MedicHeal(DCB& medic, DCB& patient) {
    if (!NetGame.is_host) return;
    dcb_HealToMax(patient);
    score_Event(NetGame.game_type, &medic, ScoreEvent::kHeal, &patient);
}

void server_MedicRevive(DCB& patient, DCB* medic) {
    SrvPlayer* player = server_FindPlayerByObject(patient);
    if (!player || player->medic_ticks == 0 || !Server.mission_running) return;
    server_BringToLife(*player);
    score_Event(NetGame.game_type, medic, ScoreEvent::kRevive, &patient);
    server_SendInventory(*player, true);
    if (player->IsLocal()) client_BeginNewLife();
}
