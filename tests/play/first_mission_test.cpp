// The sample mission, played from the main menu to either end.
#include <gmock/gmock.h>

#include "code/ammo/ammo_counts.h"
#include "code/dcb_pool.h"
#include "core/math/geometry.h"
#include "core/state.h"
#include "glib/glib.h"
#include "platform/gfx/device.h"
#include "server/players.h"
#include "session/game_loop.h"
#include "session/input/key_actions.h"
#include "session/messages.h"
#include "session/overlays.h"
#include "session/screens/key_help.h"
#include "session/session.h"
#include "settings/profile.h"
#include "tests/support/scripted_player.h"
#include "tests/support/virtual_joystick.h"
#include "weapons/local_player.h"

namespace {

using testing::HasSubstr;

std::vector<PersonDcb*> Enemies() {
    std::vector<PersonDcb*> enemies;
    for (PersonDcb& person : dcb_People()) {
        if (person.team == 2) enemies.push_back(&person);
    }
    return enemies;
}

int RoundsInClip() { return inv_LoadedRounds(*player_HeldSlot(), *LocalPlayer.dcb); }

PLAY(FirstMission, HeWalksToTheFarmAndWins) {
    ScriptedPlayer player;
    ASSERT_TRUE(player.StartMission());
    player.Wait(Seconds(2));
    player.Picture("beach");

    const int full_clip = RoundsInClip();
    player.Hold(Button::kLeft);  // so quick a click that no frame sees the button down
    player.Release(Button::kLeft);
    player.Wait(Seconds(0.5));
    EXPECT_LT(RoundsInClip(), full_clip);
    player.Press('R');
    EXPECT_TRUE(player.WaitUntil([&] { return RoundsInClip() == full_clip; }, Seconds(6), 8));

    ASSERT_TRUE(player.WalkTo(Metres(262, -596)));
    const auto eye_height = [&] { return player.Soldier().loc.pos.z + player.Soldier().view_offset.z; };
    const int32_t standing_eye = eye_height();
    player.Press('X');
    player.Wait(Seconds(1));
    EXPECT_LT(eye_height(), standing_eye - kFixOne / 4);
    player.Click(Button::kRight);
    player.Wait(Seconds(1));
    player.Picture("before_the_farm");

    for (PersonDcb* enemy : Enemies()) {
        while (!player.ShootDead(*enemy, Seconds(5))) {
            ASSERT_TRUE(player.WalkTo(enemy->loc.pos,
                                      math_FlatLength(enemy->loc.pos - player.Soldier().loc.pos) / kFixOne - 15));
        }
    }
    player.Wait(Seconds(0.5));
    player.Picture("farm_taken");
    EXPECT_EQ(server_LocalPlayer()->stats.enemy_kills, 3);

    ASSERT_TRUE(player.WaitUntil([] { return MissionRun.end_sequence; }, Seconds(10), 8));
    ASSERT_TRUE(player.LeaveSummary());
    EXPECT_EQ(MissionRun.result, MissionResult::kWon);
}

PLAY(FirstMission, HeStandsInTheOpenAndLoses) {
    ScriptedPlayer player;
    ASSERT_TRUE(player.StartMission());
    player.WalkTo(Metres(258, -600));
    player.WalkTo(Metres(262, -520));
    EXPECT_TRUE(player.WaitUntil([] { return MissionRun.end_sequence; }, Seconds(90), 30));
    ASSERT_TRUE(player.LeaveSummary());
    EXPECT_EQ(MissionRun.result, MissionResult::kLost);
    EXPECT_EQ(player.Folder().Read("score.ini").size(), 15192u);
}

PLAY(FirstMission, ThePausePromptRestartsAndLeavesIt) {
    ScriptedPlayer player;
    ASSERT_TRUE(player.StartMission());
    const FixVec3 start = player.Soldier().loc.pos;
    ASSERT_TRUE(player.WalkTo(start + Metres(0, 10)));
    player.Click();

    ASSERT_TRUE(player.RestartMission());
    EXPECT_LT(gameTick, 10u);
    EXPECT_FALSE(SessionClock.paused);
    EXPECT_LT(math_FlatLength(player.Soldier().loc.pos - start), kFixOne / 2);
    EXPECT_TRUE(player.WalkTo(start + Metres(0, 10)));

    // Without the limit of the frame rate the loop draws before it ticks: that would show the sea from below.
    game_RestartMission();
    state_TicksThisPass = 0;
    const uint64_t pictures = GLib::GetDevice()->Stats().presents;
    for (int pass = 0; pass < 5; ++pass) kGameLoopState.draw();
    EXPECT_EQ(GLib::GetDevice()->Stats().presents, pictures);
    EXPECT_TRUE(player.LeaveMission());
}

PLAY(FirstMission, PauseConsoleHelpAndScreenshotWorkByTheirKeys) {
    ScriptedPlayer player({.opengl = true, .ticks_per_frame = 30});
    ASSERT_TRUE(player.StartMission());
    player.Wait(Seconds(1));

    player.Press('H');
    const auto [tick, place] = std::pair(gameTick, player.Soldier().loc);
    player.Hold('W');
    player.MoveMouse(50, 0);
    player.Wait(Seconds(1));
    EXPECT_EQ(std::pair(gameTick, player.Soldier().loc), std::pair(tick, place));
    player.Release('W');
    player.Press(kKeyEscape);
    EXPECT_GT(gameTick, tick);

    player.Press(kKeyBackquote);
    player.TypeLine("version");
    EXPECT_THAT(ConsoleLines.display[0].text.c_str(), HasSubstr("V1.6.9.2"));
    for (const int wait : {0, Seconds(1)}) {  // a line within a second of the last is dropped
        EXPECT_LT(player.Soldier().hit_points, 0x4000);
        player.Wait(wait);
        player.Press(kKeyBackquote);
        player.TypeLine("ironhide");
    }
    EXPECT_EQ(player.Soldier().hit_points, 0x4000);

    player.Press(kKeyF1);
    player.Picture("help_moving");
    player.Press(kKeyPageDown);
    player.Press(kKeyPageDown);
    EXPECT_EQ(key_HelpPage().title, "Keys: weapons");
    player.Picture("help_weapons");
    player.Press('M', kKeyCtrl);
    player.Picture("map_legend");
    EXPECT_TRUE(OverlayState.help_map && !OverlayState.help);

    player.Press(kKeyPrintScreen);
    EXPECT_GT(player.Folder().Read("SS00000.jpg").size(), 20'000u);
}

PLAY(FirstMission, AJoystickMovesAndTurnsHimAndTheAxesThatItLacksDoNot) {
    ScriptedPlayer player;
    VirtualJoystick stick(4);
    player.Launch();
    profile_Active().controls.joystick_enabled = 1;
    KeyActions[kActionLookDown].flags.Set({ActFlag::kJoyU, ActFlag::kJoyAux1});
    for (KeyBinding& binding : profile_Active().bindings) {
        if (binding.code == kActionLookDown) binding.flags = KeyActions[kActionLookDown].flags.Bits();
    }
    ASSERT_TRUE(player.StartMission());
    player.Wait(Seconds(1));
    const Placement start = player.Soldier().loc;
    player.Wait(Seconds(2));
    EXPECT_LT(math_FlatLength(player.Soldier().loc.pos - start.pos), kFixOne / 10);
    EXPECT_EQ(std::pair(player.Soldier().loc.yaw, player.Soldier().loc.pitch), std::pair(start.yaw, start.pitch));

    stick.SetAxis(1, -32768);
    player.Wait(Seconds(3));
    EXPECT_GT(player.Soldier().loc.pos.y - start.pos.y, 4 * kFixOne);
    stick.SetAxis(1, 0);
    stick.SetAxis(3, 32767);
    player.Wait(Seconds(0.5));
    EXPECT_LT(player.Soldier().loc.yaw - start.yaw, -math_Degrees(5));  // to the right
}

}  // namespace
