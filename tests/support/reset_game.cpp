// tests/support/reset_game.cpp
#include "tests/support/reset_game.h"

#include "characters/chase_camera.h"
#include "characters/world_update.h"
#include "core/switches.h"
#include "mission/script/script_state.h"
#include "netgame/client.h"
#include "netgame/net_game.h"
#include "server/host.h"
#include "server/settings.h"
#include "session/game_flags.h"
#include "session/game_record.h"
#include "session/overlays.h"
#include "session/session.h"
#include "session/spectator.h"
#include "settings/game_cfg.h"
#include "terrain/sky/env_def.h"
#include "weapons/local_player.h"
#include "weapons/player/gun_pose.h"

void ResetGame() {
    GameCfg = {}, ServerSettings = {}, sys_StartSwitches = {};
    GameRecord = {}, NetGame = {}, Server = {}, ClientSession = {};
    MissionRun = {}, SessionClock = {}, WacState = {}, OverlayState = {}, Spectator = {};
    LocalPlayer = {}, ChaseCamera = {}, AimTransition = {}, RaiseTransition = {};
    EnvDef.water_level = 0;
    MissionState = MissionCode::kRunning;
    gameTick = WorldTicks = 0;
    game_Flags = {};
    game_AutoReload = true;
}
