// menus/multiplayer/hosting.cpp
#include "menus/multiplayer/hosting.h"

#include <vector>

#include "core/sys.h"
#include "menus/multiplayer/pre_game.h"
#include "netgame/sessions.h"
#include "server/rules/rotation.h"
#include "settings/game_cfg.h"
#include "settings/mission_list.h"

bool host_CanHost(const MissionInfo& mission) { return mission.game_type != GameType::kCoop; }

std::string host_TitleOf(const MissionInfo& mission) {
    return mission.title.empty() ? mission.file_name : mission.title;
}

bool host_CanSwapSides(const MissionInfo& mission) {
    return game_IsTeamGame(mission.game_type) && !game_IsCoop(mission.game_type);
}

void host_Start(std::span<const int> missions, ConnectType type) {
    server_MissionCycleReset();
    for (const int number : missions) server_MissionCycleAdd(missionlist_Entries()[number]);
    net_SetConnectType(type);
    net_SetRole(GameCfg.dedicated ? SessionRole::kDedicated : SessionRole::kPlayingHost);
    net_SetUpSocket(type == ConnectType::kOnline ? SocketMode::kOnline : SocketMode::kLanHost);
    premenu_Host();
}

void host_ServeOnly() {
    cfg_Write();  // so that its host finds every setting there
    GameCfg.dedicated = 1;
    GameCfg.networkconnecttype = static_cast<int32_t>(ConnectType::kLan);
    std::vector<int> missions;
    const std::span<MissionInfo> entries = missionlist_Entries();
    for (int number = 0; number < std::ssize(entries); ++number) {
        if (!host_CanHost(entries[number])) continue;
        entries[number].repeat = host_CanSwapSides(entries[number]);
        missions.push_back(number);
    }
    if (missions.empty()) sys_FatalError("There is no mission that can be hosted");
    host_Start(missions, ConnectType::kLan);
}
