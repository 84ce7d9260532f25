// server/host.cpp
#include "server/host.h"

#include <optional>
#include <utility>

#include "audio/music.h"
#include "cine/cinematics.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "core/text/text.h"
#include "mission/dialogs.h"
#include "mission/events/events.h"
#include "mission/groups.h"
#include "mission/script/wac.h"
#include "netgame/game_standing.h"
#include "netgame/messages/to_clients.h"
#include "netgame/net_game.h"
#include "platform/time.h"
#include "server/administration/bans.h"
#include "server/administration/reports.h"
#include "server/administration/server_log.h"
#include "server/joining/joining.h"
#include "server/object_changes.h"
#include "server/objects.h"
#include "server/players.h"
#include "server/players/dropped_weapons.h"
#include "server/players/player_entries.h"
#include "server/players/player_life.h"
#include "server/players/respawning.h"
#include "server/players/spawn_points.h"
#include "server/rules/game_rules.h"
#include "server/rules/mission_counters.h"
#include "server/rules/score_list.h"
#include "server/rules/zones.h"
#include "server/settings.h"
#include "server/targets.h"
#include "server/vehicles/rearming.h"
#include "server/world_state.h"
#include "session/score/score_events.h"
#include "session/session.h"
#include "terrain/sky/env_def.h"

namespace {

constexpr int32_t kNobodyWon = 0;

std::optional<int32_t> g_early_result;  // of an end that was called for while the mission loaded

void CountDownStartDelay() {
    if (Server.start_delay > 0 && --Server.start_delay == 0) met_StateTimesSetState(ServerPhase::kRunning);
}

void RunMissionLogic() {
    wac_TickObjects();
    if (!Server.stop_ai && !Server.halted && wac_HasAudience()) wac_Tick();
    mission_CountGroupsAlive();
    event_Frame();  // on purpose also while nobody is there: only the world and the script wait
}

void MoveOn() {
    server_RearmVehicles();
    server_TickDroppedWeapons();
    spawn_TickRespawnables();
}

// Only the host counts the time limit down. The hour goes on everywhere, but a machine that has stood still falls
// behind.
void TellTheTime() {
    if (!NetGame.IsNetworkHost()) return;
    if (gameTick % kTicksPerSecond == 0) net_SendMessage(kToOthers, ServerMissionTimer{.ticks = missionTimer});
    if (gameTick % kTicksPerMinute == 0) server_SendWeather();
}

void TickPlayers() {
    constexpr uint32_t kTicksBetweenStates = 3;
    for (SrvPlayer* player : server_Players()) {
        if (!player->IsInGame()) continue;
        if (Server.mission_running && player->LiveSoldier()) {
            server_NoteMuzzle(*player);
            server_TickPlayer(*player);
        }
        const uint32_t interval = kTicksBetweenStates + player->line.level;
        if ((gameTick + player->number) % interval == 0) server_SendWorldState(*player);
    }
}

void ScoreWinners(int32_t team) {
    if (!NetGame.IsTeamGame()) return;
    if (server_CountsWins() && team >= 1 && team <= std::ssize(Server.team_wins)) ++Server.team_wins[team - 1];
    for (const SrvPlayer* player : server_Players()) {
        const DCB* soldier = player->LiveSoldier();
        if (soldier && soldier->team == team) {
            score_Event(NetGame.game_type, soldier, ScoreEvent::kResult, nullptr, kResultWon);
        }
    }
}

void EndSinglePlayerMission(bool won) {
    MissionRun.result = won ? MissionResult::kWon : MissionResult::kLost;
    dlgmgr_ClearQueue();
    won ? cine_StartSuccessSequence() : cine_StartEndSequence();
    music_PostEvent(static_cast<int32_t>(MissionRun.result));
}

void EndNetworkMission(int32_t winner) {
    if (game_IsCoop(NetGame.game_type))
        MissionRun.result = winner == kSinglePlayerWon ? MissionResult::kWon : MissionResult::kLost;
    Server.game_over = true;
    Server.game_over_tick = gameTick;
    Server.screen_shown = true;  // until the next mission
    met_StateTimesSetState(ServerPhase::kEnded);
    server_ShowResult(winner);
    net_SendMessage(kToOthers, ServerEndSequence{});
}

// A network game's players get some time to read the result.
void LeaveWhenShownLongEnough() {
    constexpr uint32_t kResultTicks = 15 * kTicksPerSecond;
    if (MissionState != MissionCode::kRunning) return;
    if (Server.game_over && gameTick - Server.game_over_tick >= kResultTicks) {
        MissionState = ServerSettings.replay ? MissionCode::kRestart : MissionCode::kGameOver;
    } else if (MissionRun.leave_requested) {
        MissionState = MissionCode::kGameOver;
    }
}

void CountGoal(const DCB& object) {
    if (object.def->attrib.Has(ItemAttrib::kSearchAndDestroy) && (object.team == 1 || object.team == 2)) {
        ++Server.targets[object.team - 1];
    }
    Server.flags[0] += object.def->type_id == kFlagOfTeam1;
    Server.flags[1] += object.def->type_id == kFlagOfTeam2;
}

}  // namespace

void server_FreeMissionLists() {
    Server = {.missions_started = Server.missions_started,
              .team_wins = Server.team_wins,
              .wrong_data_punted = Server.wrong_data_punted,
              .wrong_data_let_in = Server.wrong_data_let_in,
              .screen_list_page = Server.screen_list_page,
              .last_game = Server.last_game,
              .locked = Server.locked};
    g_early_result.reset();
    MissionCounters = {};
    server_ForgetFallen();
    for (SrvPlayer* player : server_Players()) player->plans = {};
}

void server_PumpNetwork() {
    if (!NetGame.IsNetworkHost()) return;
    net_Pump();
    server_TickJoining();
}

void server_ResetPlayerScores() {
    for (SrvPlayer* player : server_Players()) player->ForgetScore();
    TeamStatsTable.fill({});
    GameStanding.holds = {};
}

void server_SetupLocalPlayer() {
    SrvPlayer* player = server_LocalPlayer();
    if (!player) return;
    player->name = GameRecord.player_name;
    player->sides = GameRecord.sides;
    player->loadout = GameRecord.loadout;
    player->auto_medic = GameRecord.auto_medic;
}

void server_InitMissionCounters() {
    if (!NetGame.is_host) return;
    server_ResetPlayerScores();
    score_SelectGameRules();
    Server.start_mark = pl_Ticks();
    Server.start_delay = NetGame.networked ? ServerSettings.startdelay * kTicksPerSecond : 0;
}

void server_CreatePlayerObjects() {
    SrvPlayer* player = NetGame.is_host ? server_LocalPlayer() : nullptr;
    if (!player) return;
    server_SetupLocalPlayer();
    if (NetGame.networked) {
        server_GiveSoldier(*player);
        return server_SendPlayerList(*player);
    }
    for (PersonDcb& soldier : dcb_People()) {
        if (soldier.flags.Has(DcbFlag::kPlayer) && soldier.net_id == player->net_id) {
            server_AdoptSoldier(*player, soldier);
            return server_SendPlayerList(*player);
        }
    }
}

void server_CountMissionObjects() {
    if (!NetGame.is_host) return;
    server_Log(text_Format("\"%s\" begins with %d players", {GameRecord.mission_file, server_Players().size()}));
    server_CountObjectives();
    for (const PoolId pool : {PoolId::kPeople, PoolId::kVehicles, PoolId::kStatics}) {
        for (const DCB& object : dcb_Objects(pool)) {
            if (!object.def) continue;
            CountGoal(object);
            if (!object.flags.Has(DcbFlag::kDead)) server_TallyObject(object);
        }
    }
}

void server_Tick() {
    if (!NetGame.is_host) return;
    if (g_early_result && Server.mission_running) server_MissionEnd(*std::exchange(g_early_result, std::nullopt));
    server_TickJoining();
    server_AnswerEarlyRequests();
    CountDownStartDelay();
    RunMissionLogic();
    if (!Server.halted) MoveOn();
    server_TellPlayerRules();
    TickPlayers();
    server_TickTakeovers();
    server_TickZones();
    server_TickGameRules();
    server_TickScores();
    server_TellObjectChanges();
    if (Server.mission_running && gameTick % kTicksPerSecond == 0) {
        server_JudgeLines();
        server_JudgePlaces();
    }
    TellTheTime();
    LeaveWhenShownLongEnough();
}

void server_MissionEnd(int32_t result) {
    if (!NetGame.is_host || Server.mission_ended) return;
    if (!Server.mission_running) {
        // The start's later steps would wipe the end sequence.
        if (!g_early_result) g_early_result = result;
        return;
    }
    Server.mission_running = false;
    Server.mission_ended = true;
    MissionRun.end_sequence = true;
    ScoreWinners(result);
    NetGame.networked ? EndNetworkMission(result) : EndSinglePlayerMission(result == kSinglePlayerWon);
}

void server_ForceMissionEnd() {
    server_MissionEnd(kNobodyWon);
    if (NetGame.is_host) MissionState = MissionCode::kGameOver;
}

void server_ResetPlayersForMission() {
    Server.mission_running = false;
    for (SrvPlayer* player : server_Players()) {
        player->soldier = nullptr;
        player->stats.object = nullptr;
        player->state = PlayerState::kLoading;
        player->has_world = false;
        player->told_scores = {};
        player->told_waits = {.rearm_state = kNotRearming};
        player->choosing = player->waits_to_return = player->calls_medic = false;
        player->armoury_opens = player->protected_until = 0;
        player->medic_ticks = player->penalty_ticks = 0;
        // All were on one side there: a team game that comes next shares them out again.
        if (NetGame.networked && game_IsCoop(NetGame.game_type)) player->team = kNoTeam;
        player->told_markers.clear();
        server_EndWatching(*player);
    }
}
