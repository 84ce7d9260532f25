// tests/support/network_game.cpp
#include "tests/support/network_game.h"

#include "menus/game_cfg.h"
#include "menus/menu_states.h"
#include "netgame/discovery.h"
#include "netgame/sessions.h"
#include "platform/time.h"
#include "session/game_loop.h"
#include "session/session.h"
#include "session/session_info.h"
#include "tarn/tarn_np_manager.h"
#include "tests/support/mission_text.h"

namespace {

bool EnterLoop(ScriptedPlayer& player) {
    server_ResetTimers();
    MissionState = MissionCode::kRunning;
    state_Switch(&kGameLoopState);
    return player.WaitUntil([&] { return player.IsInMission() && gameTick > 0; }, Seconds(60));
}

}  // namespace

uint16_t HostMission(ScriptedPlayer& player, std::string_view mission_text, SessionRole role) {
    player.Launch();
    PutMission(player.Folder(), "arena", mission_text);
    GameCfg.mpipaddressstring = "127.0.0.1";
    GameCfg.mphostpuntplayerswithsamepcids = false;
    GameRecord.mission_file = "arena.bms";
    net_SetConnectType(ConnectType::kLan);
    net_SetRole(role);
    cfg_ApplyToGame();
    const SessionDescription session = {"Harbour", GameCfg.mpmaxplayers, GameType::kTeamDeathmatch};
    if (!net_SetUpSocket(SocketMode::kLanHost) || net_CreateSession(session, {"Ann"}) != CreateResult::kOk) return 0;
    return EnterLoop(player) ? NetGame.manager->Address().port : 0;
}

bool JoinGame(ScriptedPlayer& player, PlAddress host, const LossyRelay* relay, const JoinRecord& record) {
    player.Launch();
    GameCfg.mpipaddressstring = "127.0.0.1";
    net_SetConnectType(ConnectType::kLan);
    net_SetRole(SessionRole::kClient);
    if (!net_SetUpSocket(SocketMode::kLanClient)) return false;

    const auto pump_until = [&](auto condition) {
        return player.WaitUntil([&] { return net_Pump(), condition(); }, Seconds(20));
    };
    net_ClearDiscoveredSessions();
    net_StartSessionSearch(host);
    if (!pump_until([] { return !net_DiscoveredSessions().empty(); })) return false;
    TarnNPSession session = net_DiscoveredSessions()[0];
    net_StopSessionSearch();
    if (relay) session.address = relay->Address();

    if (!net_JoinSession(session, record)) return false;
    pump_until([] { return !net_GetJoinProgress().IsUnderWay(); });
    return net_GetJoinProgress().stage == JoinStage::kAdmitted;
}

bool EnterGame(ScriptedPlayer& player) { return EnterLoop(player); }

void HostAndLine::EndTicks() {
    host_.EndTicks();
    line_.Pump(pl_Ticks());
}
