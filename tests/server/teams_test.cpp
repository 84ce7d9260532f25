// Who fights on which side, and whose line will not do: by the host's settings.
#include <gmock/gmock.h>

#include "code/dcb.h"
#include "netgame/messages/to_clients.h"
#include "netgame/messages/to_host.h"
#include "server/host.h"
#include "server/players.h"
#include "server/rules/rotation.h"
#include "server/settings.h"
#include "session/chat.h"
#include "session/game_record.h"
#include "session/session.h"
#include "settings/game_cfg.h"
#include "tests/support/guests.h"
#include "tests/support/mission_text.h"
#include "tests/support/network_game.h"
#include "tests/support/scripted_player.h"
#include "weapons/local_player.h"

namespace {

uint16_t Host(ScriptedPlayer& player, SessionRole role = SessionRole::kPlayingHost, bool changes_sides = false) {
    player.Launch();
    PutMission(player.Folder(), "arena", "game team_deathmatch\nterrain isle1\nstart 262 -770");
    const MissionInfo arena = {
        .file_name = "arena.bms", .game_type = GameType::kTeamDeathmatch, .repeat = changes_sides};
    return HostRotation(player, {arena, arena}, role);
}

}  // namespace

PLAY(Teams, ACrowdedSideTakesNobodyAndGivesItsLastComersToTheOtherInTheNextMission) {
    Guests guests;
    ScriptedPlayer player;
    const uint16_t port = Host(player);
    ASSERT_NE(port, 0);
    ASSERT_EQ(server_LocalPlayer()->team, 1);

    ServerSettings.balance_join = 1;
    const SrvPlayer* ben = guests.LetIn(player, port, "Ben", 1);
    ASSERT_TRUE(ben);
    EXPECT_EQ(ben->team, 2) << "though he asked for the first";
    player.Wait(5);
    EXPECT_EQ(guests.all[0]->heard[ServerText::kId], 1u);

    ServerSettings.balance_join = 0;
    const SrvPlayer *cat = guests.LetIn(player, port, "Cat", 2), *dan = guests.LetIn(player, port, "Dan", 2),
                    *eve = guests.LetIn(player, port, "Eve", 2);
    ASSERT_TRUE(cat && dan && eve);
    const auto teams = [&] { return std::array{ben->team, cat->team, dan->team, eve->team}; };
    EXPECT_THAT(teams(), testing::Each(2));

    ServerSettings.autobalanceonmissionrecycleenabled = 1;
    MissionState = MissionCode::kGameOver;
    const auto all_play = [&] { return std::ranges::all_of(server_Players(), &SrvPlayer::IsInGame); };
    ASSERT_TRUE(player.WaitUntil([&] { return !all_play(); }, Seconds(60), 2));
    ASSERT_TRUE(player.WaitUntil(all_play, Seconds(60), 2));
    EXPECT_THAT(teams(), testing::ElementsAre(2, 2, 2, 1));
    EXPECT_EQ(server_LocalPlayer()->team, 1);
}

TEST(Teams, TheSidesChangeAfterEachHalfUnlessAnotherMissionComesInPlaceOfTheSecond) {
    NetGame.game_type = GameType::kTeamDeathmatch;
    server_MissionCycleReset();
    server_MissionCycleAdd({.file_name = "bay.bms", .repeat = true});
    server_MissionCycleAdd({.file_name = "cape.bms"});
    const auto side_after_mission = [] {
        server_SwapSidesIfDue();
        server_MissionCycleNext();
        return server_SideOfClan(1);
    };
    EXPECT_EQ(side_after_mission(), 2);
    EXPECT_EQ(side_after_mission(), 1);
    server_MissionCycleChooseNext("bay.bms");
    EXPECT_EQ(side_after_mission(), 1) << "that one is played once";
    server_MissionCycleChooseNext("cape.bms");
    EXPECT_EQ(side_after_mission(), 1);
    server_MissionCycleReset();
    NetGame = {};
}

PLAY(Teams, APasswordKeepsAClanTogetherWhoeverElseThereIsAndWhereverItPlays) {
    Guests guests;
    ScriptedPlayer player;
    player.Launch();
    GameCfg.mphostsidepassworda = "osprey";
    const uint16_t port = Host(player, SessionRole::kPlayingHost, true);
    ASSERT_NE(port, 0);
    const auto team_of = [&](const char* name, const char* password) {
        const SrvPlayer* guest = guests.LetIn(player, port, name, -1, password);
        return guest ? int{guest->team} : -1;
    };
    EXPECT_EQ(team_of("Ben", "osprey"), 1);
    EXPECT_EQ(team_of("Cat", "osprey"), 1) << "though the other side is smaller";
    EXPECT_EQ(team_of("Dan", ""), 2);

    server_ForceMissionEnd();  // as "resetgames" does
    const auto all_play = [] { return std::ranges::all_of(server_Players(), &SrvPlayer::IsInGame); };
    ASSERT_TRUE(player.WaitUntil([&] { return !all_play(); }, Seconds(60), 2));
    ASSERT_TRUE(player.WaitUntil(all_play, Seconds(60), 2));
    EXPECT_EQ(server_LocalPlayer()->team, 2) << "the sides are changed";
    EXPECT_EQ(team_of("Eve", "osprey"), 2);
    EXPECT_EQ(team_of("Fay", ""), 1);
}

PLAY(Teams, WhoGoesOverIsShownTheFlagThatHeHasToTakeNow) {
    ScriptedPlayer player;
    player.Launch();
    GameCfg.mpattrib |= static_cast<int32_t>(GameAttribute::kTeamChange);
    ASSERT_NE(HostMission(player, R"(
game capture_the_flag
terrain isle1
start 262 -770
start 262 -745 side 2
place "Blue Flag" 255 -760 side 1
place "Red Flag"  262 -750 side 2)",
                          SessionRole::kPlayingHost),
              0);
    player.Wait(8);
    ASSERT_TRUE(LocalPlayer.goal);
    EXPECT_EQ(LocalPlayer.goal->team, 2);

    player.Soldier().hit_points = 0;
    player.Wait(Seconds(1));
    EXPECT_EQ(server_LocalPlayer()->stats.deaths, 1);
    net_SendToHost(ClientChangeTeam{});
    player.Wait(8);
    EXPECT_EQ(player.Soldier().team, 2);
    EXPECT_EQ(LocalPlayer.goal->team, 1);
    EXPECT_EQ(server_LocalPlayer()->stats.deaths, 0) << "he starts from nothing there";
}

PLAY(Teams, WhoseLineStaysBeyondTheHostsLimitsHasToGo) {
    Guests guests;
    ScriptedPlayer player;
    const uint16_t port = Host(player);
    ASSERT_NE(port, 0);
    ASSERT_TRUE(guests.LetIn(player, port, "Ben", -1));
    ServerSettings.minping = 1000;
    player.Wait(Seconds(11));
    EXPECT_TRUE(guests.all[0]->IsOpen()) << "nobody checks";

    ServerSettings.dominpingcheck = 1;
    player.Wait(Seconds(8));
    EXPECT_TRUE(guests.all[0]->IsOpen()) << "it may get better";
    player.Wait(Seconds(3));
    ASSERT_FALSE(guests.all[0]->IsOpen());
    EXPECT_THAT(std::string(guests.all[0]->Connection().Ending()->reason.text), testing::HasSubstr("too fast"));
}

PLAY(Teams, AServerWithoutAPlayerSpeaksToOneTeam) {
    Guests guests;
    ScriptedPlayer player;
    const uint16_t port = Host(player, SessionRole::kDedicated);
    ASSERT_NE(port, 0);
    ASSERT_TRUE(guests.LetIn(player, port, "Ben", 1) && guests.LetIn(player, port, "Cat", 2));
    const auto heard = [&] {
        player.Wait(5);
        return std::pair(guests.all[0]->heard[ServerText::kId], guests.all[1]->heard[ServerText::kId]);
    };
    chat_SendRed("hold the bridge");
    EXPECT_EQ(heard(), std::pair(0u, 1u));
    chat_SendBlue("take the bridge");
    EXPECT_EQ(heard(), std::pair(1u, 1u));
}
