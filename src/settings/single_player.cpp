// settings/single_player.cpp
#include "settings/single_player.h"

#include "audio/music.h"
#include "netgame/sessions.h"
#include "server/rules/rotation.h"
#include "settings/game_cfg.h"
#include "settings/mission_list.h"
#include "settings/profile.h"

bool sp_HostMission(std::string_view mission_file) {
    server_MissionCycleReset();  // of a game that he hosted before
    const MissionInfo* mission = missionlist_Find(mission_file);
    GameRecord.mission_file = std::string(mission_file);
    GameRecord.loose_file = mission && mission->loose_file;
    if (mission) profile_Active().last_mission = mission->list_index;
    cfg_Write();
    profile_CopyStartValues();
    profile_Save();
    music_Close();

    net_SetConnectType(ConnectType::kNone);
    net_SetRole(SessionRole::kPlayingHost);
    net_SetUpSocket(SocketMode::kSinglePlayer);
    cfg_ApplyToGame();
    const SessionDescription session = {.name = "SINGLEPLAYERGAME"};
    return net_CreateSession(session, {GameRecord.player_name, GameRecord.sides}) == CreateResult::kOk;
}
