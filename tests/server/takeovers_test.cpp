// Points that teams take over.
#include <gmock/gmock.h>

#include "code/dcb_pool.h"
#include "code/objects/search.h"
#include "netgame/capture_progress.h"
#include "netgame/game_standing.h"
#include "server/host.h"
#include "server/players.h"
#include "server/players/teams.h"
#include "server/settings.h"
#include "session/session.h"
#include "tests/support/network_game.h"
#include "tests/support/scripted_player.h"

PLAY(Takeovers, ACampFallsThenThePointThenItsNewHoldersSetUpTheirs) {
    ScriptedPlayer player;
    ASSERT_NE(HostMission(player, R"(
        game advance_and_secure
        terrain isle1
        start 262 -770
        place "Team 1 Base" 262 -775 objective 1
        place "Team 2 Base" 262 -600 objective 3
        place "Outpost" 262 -766 side 2 objective 2 radius 10 key 40
        place "Outpost" 262 -600 side 2 objective 3 radius 10 key 41
        place "Outpost" 262 -820 side 1 objective 1 radius 10 key 42)",
                          SessionRole::kPlayingHost),
              0);
    Server.start_delay = 0;
    const DCB& point = *dcb_FindByKey(40);
    const ProgressEntry* progress = obj_FindProgressEntry(point);
    ASSERT_NE(progress, nullptr);
    player.Wait(Seconds(3));
    EXPECT_LT(progress->camp.rate, 0);
    EXPECT_EQ(progress->team, 2) << "the display tells each side whose camp falls";
    EXPECT_LT(point.capture, kFullyCaptured);
    EXPECT_EQ(std::tuple(point.team, point.zone_own, point.zone_others), std::tuple(2, 0, 1));

    const int32_t seconds = ServerSettings.teamchange_time;
    player.Wait(Seconds(seconds));
    EXPECT_TRUE(progress->takeover.active);
    EXPECT_EQ(point.team, 2);
    player.Wait(Seconds(seconds));
    EXPECT_EQ(point.team, 1);
    EXPECT_EQ(server_LocalPlayer()->stats.lfp_takeovers, 1);
    EXPECT_FALSE(Server.game_over) << "the enemy still has one";
    player.Wait(Seconds(seconds + 1));
    EXPECT_EQ(point.capture, kFullyCaptured);

    DCB& last = *dcb_FindByKey(41);
    server_SetSide(last, 1);  // as an event does
    EXPECT_EQ(obj_FindProgressEntry(last)->owner_team, 1) << "or his guests see it fall back";
    player.Wait(Seconds(1.1));
    EXPECT_EQ(std::pair(Server.game_over, GameOverResult.winner), std::pair(true, 1));
}
