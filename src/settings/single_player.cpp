// settings/single_player.cpp
#include "settings/single_player.h"

#include "audio/music.h"
#include "core/text/strings.h"
#include "netgame/sessions.h"
#include "server/rules/rotation.h"
#include "settings/game_cfg.h"
#include "settings/mission_list.h"
#include "settings/profile.h"

bool sp_HostMission(const MissionInfo& mission) {
    server_MissionCycleReset();  // of a game that he hosted before
    // Archives have their names in capitals, and an author's files beside the game are named after the mission.
    GameRecord.mission_file = mission.loose_file ? mission.file_name : str_LowerCopy(mission.file_name);
    GameRecord.loose_file = mission.loose_file;
    profile_Active().last_mission = mission.list_index;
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
