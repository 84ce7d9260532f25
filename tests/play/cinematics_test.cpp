// What a mission opens with and ends in, as the player sees it.
#include <gmock/gmock.h>

#include <algorithm>
#include <vector>

#include "cine/cinematics.h"
#include "cine/events/texts.h"
#include "cine/player.h"
#include "core/files/file.h"
#include "effects/effect_instance.h"
#include "effects/particle_system.h"
#include "mission/script/wac.h"
#include "session/saved_game.h"
#include "session/session.h"
#include "tests/support/mission_text.h"
#include "tests/support/scripted_player.h"

namespace {

PLAY(Cinematics, TheOpeningLeadsToTheBeachAndIsNotShownAgain) {
    ScriptedPlayer player({.opengl = true, .opening = true});
    ASSERT_TRUE(player.StartMission());
    const FixVec3 start = player.Soldier().loc.pos;
    player.Hold('W');
    for (int second = 1; second < 11; ++second) {
        player.Wait(Seconds(1));
        player.Picture("opening_" + std::to_string(second));
    }
    EXPECT_TRUE(cine_IsPlaying());
    EXPECT_EQ(player.Soldier().loc.pos, start) << "he has walked during the opening";
    player.Release('W');
    EXPECT_TRUE(player.WaitUntil([] { return !cine_IsPlaying(); }, Seconds(4)));
    player.Wait(Seconds(0.5));
    player.Picture("after_opening");
    EXPECT_TRUE(player.WalkTo(start + Metres(0, 5)));

    ASSERT_TRUE(player.RestartMission());
    player.Wait(4);
    EXPECT_FALSE(cine_IsPlaying());
}

PLAY(Cinematics, AnImpatientPlayerBeginsAtOnceOrLeaves) {
    ScriptedPlayer player({.opening = true});
    ASSERT_TRUE(player.StartMission());
    player.Wait(Seconds(2));
    ASSERT_TRUE(cine_IsPlaying());
    player.Press('R');
    player.Wait(4);
    EXPECT_TRUE(player.IsInMission());
    EXPECT_FALSE(cine_IsPlaying());

    ASSERT_TRUE(player.LeaveMission());
    player.Wait(Seconds(0.5));  // the menu comes back
    ASSERT_TRUE(player.StartMission());
    player.Wait(Seconds(2));
    player.Press(kKeyEscape);
    EXPECT_TRUE(player.WaitUntil([&] { return player.IsInMenu(); }, Seconds(1)));
}

constexpr std::string_view kQuickEnd = R"(
name "Quick end"
terrain isle1
include isle1.scenery
start 262 -600 heading 0
objective farm "Take the farm back" "The farm is ours again." points 1000 final
failure alive "Stay alive" "You fell on the way to the farm." final
when always after 1 do )";

// Of the lines that are shown, from the top.
std::vector<float> LineHeights() {
    std::vector<float> heights;
    for (const auto& event : CinePlayer.events) {
        if (const auto* line = dynamic_cast<const CineTextFade*>(event.get())) heights.push_back(line->at.y);
    }
    std::ranges::sort(heights);
    return heights;
}

PLAY(Cinematics, AWonMissionEndsInItsFiguresAndALostOneCanBePlayedAgain) {
    ScriptedPlayer player;
    PutMission(player.Folder(), "won", std::string(kQuickEnd).append("achieve farm, win"));
    player.Folder().Put("won.end", file_Load("m1_range.end"));
    PutMission(player.Folder(), "lost", std::string(kQuickEnd).append("fail alive, lose\nsaves 3"));

    ASSERT_TRUE(player.StartMission("won.bms"));
    ASSERT_TRUE(player.WaitUntil([] { return MissionRun.end_sequence; }, Seconds(3)));
    player.Wait(Seconds(1.5));
    player.Picture("closing");
    EXPECT_TRUE(cine_IsPlaying() && cine_UsesOwnCamera());
    player.Wait(Seconds(2));
    player.Picture("closing_later");
    ASSERT_TRUE(player.LeaveSummary("won"));

    ASSERT_TRUE(player.StartMission("lost.bms"));
    ASSERT_TRUE(player.WaitUntil([] { return CinePlayer.summary.built; }, Seconds(10)));
    EXPECT_TRUE(SessionClock.frozen);
    const int particles = ptl_ParticleCount(), script_passes = WacState.ticks;
    ASSERT_TRUE(ptl_SpawnEffect({.name = "Effect_DirtExp", .position = player.Soldier().loc.pos}));
    player.Wait(Seconds(0.5));
    EXPECT_EQ(ptl_ParticleCount(), particles) << "a blast goes on in a world that stands still";
    player.Wait(Seconds(1.5));
    EXPECT_GT(WacState.ticks, script_passes) << "the plot can't answer to the end";
    player.Press('R');
    ASSERT_TRUE(player.WaitUntil([&] { return player.IsInMission() && !MissionRun.end_sequence; }, Seconds(2)));
    EXPECT_FALSE(SessionClock.frozen);
    ASSERT_TRUE(game_Save(2, "on the way"));
    ASSERT_TRUE(player.WaitUntil([] { return CinePlayer.summary.built; }, Seconds(10)));
    EXPECT_THAT(LineHeights(), testing::ElementsAre(120, 230, 294, 600, 632)) << "slot 2 has the second line of three";
    EXPECT_TRUE(player.LeaveSummary("lost"));
}

}  // namespace
