// menus/post_game.cpp
//
// The state "Post Menu": one tick after every game, which reads how it ended and chooses what follows.
#include "audio/music.h"
#include "core/error_log.h"
#include "core/state.h"
#include "core/switches.h"
#include "core/sys.h"
#include "menus/game_data.h"
#include "menus/menu.h"
#include "menus/menu_states.h"
#include "netgame/net_game.h"
#include "netgame/online/service.h"
#include "netgame/sessions.h"
#include "server/host.h"
#include "server/rules/rotation.h"
#include "session/game_loop.h"
#include "session/game_text.h"
#include "session/session.h"
#include "session/session_info.h"

namespace {

constexpr char kErrorGroup[] = "Generic Error Strings";
constexpr char kBadMission[] = "Error - Mission requires assets or an expansion that is not present";

std::string WhatWentWrong() {
    const TextTable* errors = GameTexts.errors.get();
    if (MissionState == MissionCode::kSystemError) return menu_Text(kErrorGroup, errors, "STRE_SYSTEM");
    if (MissionState == MissionCode::kBadMission) {
        const char* text = text_Find(errors, kErrorGroup, "STRE_BADMISSION");
        return text ? text : kBadMission;
    }
    if (MissionState == MissionCode::kOnlineServiceLost) return menu_Text("MP Errors", errors, "CVONLINELOST");
    const bool disconnected =
        MissionState >= MissionCode::kFirstDisconnect && MissionState <= MissionCode::kLastDisconnect;
    return disconnected ? net_ReportConnectError() : "";
}

// After an error the online service is connected anew.
void LeaveNetwork() {
    Menu.pending_error.empty() ? vhu_StopHostingOrPlaying() : vhu_Disconnect();
    net_CloseConnection();
    net_TearDownSocket();
    net_SetConnectType(ConnectType::kNone);
}

// A server without a player goes on after a mission that can't be played, until none can. Each may be due twice.
void PassOverFailure() {
    static size_t g_failures = 0;
    if (Menu.pending_error.empty()) {
        g_failures = 0;
        return;
    }
    sys_ReportError("%s: %s", GameRecord.mission_file.c_str(), Menu.pending_error.c_str());
    if (++g_failures >= 2 * server_MissionCycleLength()) sys_FatalError(Menu.pending_error);
    Menu.pending_error.clear();
}

// A host goes on to the next mission of his rotation, unless he has left himself.
bool PlaysOn() {
    if (!NetGame.IsNetworkHost() || MissionState == MissionCode::kLeft || !Menu.pending_error.empty()) return false;
    const MissionInfo* next = server_MissionCycleNext();
    if (!next) return false;
    server_PlayMission(*next);
    MissionState = MissionCode::kRunning;
    state_Switch(&kGameLoopState);
    return true;
}

int32_t Tick() {
    bool ends = sys_QuitFlag || MissionState == MissionCode::kQuit;
    Menu.pending_error = WhatWentWrong();
    if (!ends && sys_StartSwitches.serve_only) PassOverFailure();
    if (!ends && PlaysOn()) return 1;
    // Whoever leaves a server ends it: the menus would host anew.
    const bool is_last = MissionState == MissionCode::kLeft || Server.last_game;
    ends = ends || (sys_StartSwitches.serve_only && is_last);
    if (!NetGame.networked) music_SetVar(kMusicVarBuildingType, MissionState == MissionCode::kLeft ? 2 : 1);
    game_EndSessionCleanup();
    LeaveNetwork();
    if (ends) {
        state_Switch(nullptr);
        return 1;
    }
    Menu.skip_intro = true;
    data_RestoreExpansion();
    state_Switch(&kMainMenuState);
    return 1;
}

}  // namespace

const GameState kPostMenuState = {"Post Menu", nullptr, Tick};
