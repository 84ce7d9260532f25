// A mission's start, tick and end in the roles of a networked game's host. Nobody joins.
#include <gmock/gmock.h>

#include "code/weapons/weapondef.h"
#include "core/files/file.h"
#include "glib/object.h"
#include "mission/script/script_state.h"
#include "netgame/sessions.h"
#include "render/lights/lights.h"
#include "server/host.h"
#include "session/game_loop.h"
#include "session/game_record.h"
#include "session/input/input_frame.h"
#include "session/input/text_entry.h"
#include "session/messages.h"
#include "session/overlays.h"
#include "session/session.h"
#include "session/session_info.h"
#include "session/spectator.h"
#include "settings/game_cfg.h"
#include "settings/weapon_list.h"
#include "terrain/sky/env_def.h"
#include "tests/support/mission_text.h"
#include "tests/support/scripted_player.h"
#include "weapons/local_player.h"

namespace {

constexpr std::string_view kArena = R"(
name "The Arena"
game team_deathmatch
hour 9
terrain isle1
weapon WPN_CARBINE
start 262 -770
place "Scout Car" 250 -760)";

bool Host(
    ScriptedPlayer& player, SessionRole role, const JoinRecord& host = {.player_name = "Ann"},
    void (*set_rules)() = [] {}) {
    player.Launch();
    set_rules();
    GameCfg.mpipaddressstring = "127.0.0.1";
    GameCfg.game_name = "Harbour";
    GameCfg.mpmaxplayers = 12;
    GameRecord.mission_file = "arena.bms";
    net_SetConnectType(ConnectType::kLan);
    net_SetRole(role);
    cfg_ApplyToGame();
    const SessionDescription session = {"Harbour", 12, GameType::kTeamDeathmatch};
    if (!net_SetUpSocket(SocketMode::kLanHost) || net_CreateSession(session, host) != CreateResult::kOk) return false;
    server_ResetTimers();
    MissionState = MissionCode::kRunning;
    state_Switch(&kGameLoopState);
    return player.WaitUntil([&] { return player.IsInMission() && gameTick > 0; }, Seconds(1));
}

void LetTheDayGoOn() { GameCfg.mptodcontinuity = true; }

PLAY(Hosting, ADedicatedServerRunsItsTimeLimitAndHandsTheClockOnWithoutLeavingAnythingOver) {
    ScriptedPlayer player;
    PutMission(player.Folder(), "arena", kArena);
    std::vector<std::pair<size_t, int>> held;
    for (int mission = 0; mission < 3; ++mission) {
        const std::string errors =
            ErrorsOf([&] { EXPECT_TRUE(Host(player, SessionRole::kDedicated, {}, LetTheDayGoOn)); });
        EXPECT_THAT(errors, testing::Not(testing::HasSubstr(".def")));  // it loads no particles, and misses none
        ASSERT_TRUE(player.IsInMission());
        EXPECT_EQ(EnvDef.clock / kClockHour, mission == 0 ? 9 : 18);
        EXPECT_EQ(SessionInfo.server_name.view(), "Harbour");
        EXPECT_EQ(SessionInfo.mission_name.view(), "The Arena");
        EXPECT_EQ(SessionSetup.max_players, 12);
        EXPECT_EQ(light_SwitchMask(), 0b1111);
        light_SetGroupSwitch(false, 2);  // as a mission's event does

        player.Wait(Seconds(2));
        EXPECT_EQ(missionTimer, 111'600 - static_cast<int32_t>(gameTick));
        key_DoAction({kActionTimeOfDay, 1830});

        // Escape asks before it ends the game for everybody.
        player.Press(kKeyEscape);
        ASSERT_TRUE(player.WaitUntil([] { return OverlayState.mission_prompt; }, Seconds(1)));
        player.Press('Y');
        ASSERT_TRUE(player.WaitUntil([&] { return player.IsInMenu(); }, Seconds(1)));
        held.push_back({HeapBytesInUse(), GObject::LiveCount()});
    }
    EXPECT_EQ(held[2], held[1]);
}

PLAY(Hosting, AHostWhoPlaysCannotPauseAndReadsHisOwnChat) {
    ScriptedPlayer player;
    PutMission(player.Folder(), "arena", kArena);
    player.Folder().Put("arena.pcx",
                        file_Load("loadscrn.pcx"));  // alone, a picture of its own would make the start wait
    ASSERT_TRUE(Host(player, SessionRole::kPlayingHost));
    player.Wait(Seconds(1));
    player.Press('H');
    EXPECT_FALSE(SessionClock.paused);

    player.Press('T', kKeyCtrl);
    EXPECT_EQ(input_TextEntry().prompt, "To all:");
    player.TypeLine("good evening");
    player.Wait(4);
    EXPECT_THAT(ChatLines.history[0].text.c_str(), testing::HasSubstr("good evening"));

    player.Press(kKeyF1 + 10);
    EXPECT_TRUE(Server.screen_shown);

    // Alone he has no key that would put it away.
    player.Press(kKeyEscape);
    player.Press('Y');
    ASSERT_TRUE(player.StartMission());
    player.Wait(Seconds(1));
    player.Picture("alone_after_hosting");
    EXPECT_FALSE(Server.screen_shown);
}

void AllowKnivesAndNoRiflemen() {
    GameCfg.avail_class[kClassRifleman] = kClassNever;
    GameCfg.avail_wpn.fill(kWeaponNever);
    GameCfg.avail_wpn[wpndef_FindByName("WPN_KNIFE").value()] = kWeaponAlways;
}

PLAY(Hosting, AHostWhoPlaysKeepsToHisOwnRules) {
    ScriptedPlayer player;
    PutMission(player.Folder(), "arena", kArena);
    ASSERT_TRUE(Host(player, SessionRole::kPlayingHost, {.player_name = "Ann"}, AllowKnivesAndNoRiflemen));
    player.Wait(Seconds(1));
    EXPECT_EQ(player.Soldier().char_class, kClassEngineer);
    ASSERT_NE(player_HeldWeapon(), nullptr);
    EXPECT_EQ(player_HeldWeapon()->name.view(), "WPN_KNIFE");
}

PLAY(Hosting, AHostMayOnlyWatch) {
    ScriptedPlayer player;
    PutMission(player.Folder(), "arena", std::string(kArena) + "\nwhen player dead do variable 1 = 1");
    ASSERT_TRUE(Host(player, SessionRole::kPlayingHost, {.player_name = "Ann", .spectate = true}));
    player.Wait(Seconds(1));
    EXPECT_TRUE(Spectator.on);
    EXPECT_EQ(WacState.v[1], 0) << "nobody has come yet";
}

}  // namespace
