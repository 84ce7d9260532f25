// The sample mission, played from the main menu.
#include "session/session.h"
#include "tests/support/scripted_player.h"

PLAY(FirstMission, ThePausePromptRestartsAndLeavesIt) {
    ScriptedPlayer player;
    player.Launch();
    player.Picture("main_menu");
    ASSERT_TRUE(player.StartMission());
    player.Wait(Seconds(2));
    player.Picture("first_view");
    EXPECT_GE(gameTick, 125u);

    ASSERT_TRUE(player.RestartMission());
    EXPECT_LT(gameTick, 10u);
    EXPECT_FALSE(SessionClock.paused);
    EXPECT_TRUE(player.LeaveMission());
    EXPECT_TRUE(player.StartMission());
}
