// Missions with a plot, played: events, scripts, projects, the radio and reinforcements.
#include <gmock/gmock.h>

#include "ai/ai_record.h"
#include "audio/music.h"
#include "characters/face.h"
#include "code/items/itemdef.h"
#include "code/objects/search.h"
#include "core/math/geometry.h"
#include "mission/debug/script_pages.h"
#include "mission/debug_page.h"
#include "mission/dialogs.h"
#include "mission/events/reinforcements.h"
#include "mission/object_tests.h"
#include "mission/script/values.h"
#include "mission/script/voice.h"
#include "mission/script/wac.h"
#include "session/input/action_ids.h"
#include "session/input/input_frame.h"
#include "session/messages.h"
#include "session/session.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "tests/support/build_folder.h"
#include "tests/support/ear.h"
#include "tests/support/mission_text.h"
#include "tests/support/network_game.h"
#include "tests/support/project_file.h"
#include "tests/support/scripted_player.h"

namespace {

// One raider, 25 m ahead on the field. He sees 15 m: the player shoots him from here, or walks up and is shot.
constexpr std::string_view kDuel = R"(
terrain isle1
weapon WPN_CARBINE
start 280 -600
place "Galesworn Rifleman" 280 -575 heading 180 side 2 group 2 key 11 sight 15 fires 15 accuracy 100 interval 1
)";

constexpr std::string_view kDuelProject = R"(<VELD_PROJECT>
<TERRAIN><TERRAIN_FILE>isle1</TERRAIN_FILE><ENVIRONMENT_FILE>isle1</ENVIRONMENT_FILE><TIME_OF_DAY>0x90000</TIME_OF_DAY></TERRAIN>
<MARKER><TYPE_ID>5305</TYPE_ID><TEAM>1</TEAM><POSITION><X>600</X><Z>280</Z><THETA>90</THETA></POSITION></MARKER>
<AI><ID>11</ID><TYPE_ID>5203</TYPE_ID><TEAM>2</TEAM><VISION_RANGE>15</VISION_RANGE><FIRE_TIMER>1</FIRE_TIMER>
  <ACCURACY1>100</ACCURACY1><ACCURACY2>100</ACCURACY2><POSITION><X>575</X><Z>280</Z><THETA>-90</THETA></POSITION></AI>
</VELD_PROJECT>)";

constexpr std::string_view kProjectScript = "IF SSNdead 11 ENTER win 1 END\nIF SSNdead Player ENTER win 2 END";

bool HasResult() { return MissionRun.result != MissionResult::kOpen; }

bool WasSaid(const MsgList& list, std::string_view text) {
    return std::ranges::any_of(list.history,
                               [text](const MsgLine& line) { return line.text.view().starts_with(text); });
}

void WinThenLose(ScriptedPlayer& player, const std::string& file) {
    ASSERT_TRUE(player.StartMission(file));
    player.Wait(Seconds(2));
    player.Picture("duel");
    ASSERT_FALSE(HasResult());
    player.ShootDead(*dcb_FindByKey(11));
    player.WaitUntil(HasResult, Seconds(3));
    ASSERT_EQ(MissionRun.result, MissionResult::kWon);
    for (int tries = 0; tries < 20 && !player.WaitUntil([&] { return player.IsInMenu(); }, Seconds(1), 8); ++tries)
        player.Press(kKeyEscape);

    ASSERT_TRUE(player.StartMission(file));
    ASSERT_FALSE(HasResult());
    player.WalkTo(Metres(280, -585));
    player.WaitUntil(HasResult, Seconds(60));
    EXPECT_EQ(MissionRun.result, MissionResult::kLost);
}

// What stands in the guide's block of that kind.
std::string ExampleOf(const std::string& kind) {
    const std::string guide(AsText(ReadWholeFile(BuildFolder() + "/missions.md")));
    const size_t start = guide.find('\n', guide.find("```" + kind));
    return guide.substr(start, guide.find("```", start) - start);
}

// Half a second of what the mixer plays.
Recording Listen(ScriptedPlayer& player) {
    constexpr int kTicksPerPull = 4, kValuesPerPull = 2 * (44100 * kTicksPerPull * 16 / 1000);
    Recording heard = {2};
    for (int tick = 0; tick < Seconds(0.5); tick += kTicksPerPull) {
        player.Wait(kTicksPerPull);
        snd_TimerTick();
        heard.samples.resize(heard.samples.size() + kValuesPerPull);
        pl_PullAudio(std::span(heard.samples).last(kValuesPerPull));
    }
    return heard;
}

}  // namespace

PLAY(MissionPlot, IsWonAndLostByEvents) {
    ScriptedPlayer player;
    PutMission(player.Folder(), "duel",
               std::string(kDuel).append("when group 2 dead do win\nwhen player dead do lose"));
    WinThenLose(player, "duel.bms");
}

PLAY(MissionPlot, HeIsToldHisOrdersAndHowTheyWentAndVehiclesTheirSpeeds) {
    ScriptedPlayer player;
    PutMission(player.Folder(), "orders", R"(
        terrain isle1
        start 280 -600
        objective road "Open the road" "The road is open."
        failure quiet "Keep quiet" "They heard you."
        place "Scout Car" 270 -600 side 1 key 20
        at start do show road, show quiet, achieve road, fail quiet)");
    ASSERT_TRUE(player.StartMission("orders.bms"));
    wac_RunConsoleLine("ssnpspd 20 45 ssncspd 20 90");
    player.Wait(Seconds(1));
    const AiRecord& driver = *dcb_FindByKey(20)->ai;
    EXPECT_NEAR(driver.patrol_speed, 0.2 * kFixOne, 1);  // metres in a tick
    EXPECT_NEAR(driver.cruise_speed, 0.4 * kFixOne, 1);

    wac_RunConsoleLine("lose 1");
    std::vector<std::string> told;
    for (const MsgLine& line : std::span(ChatLines.history).first(7)) told.insert(told.begin(), line.text.c_str());
    EXPECT_THAT(told, testing::ElementsAre("New objective:", "Open the road", "New objective:", "Keep quiet",
                                           "The road is open.", "They heard you.", "You have killed one of your own."));
}

PLAY(MissionPlot, IsWonAndLostByScript) {
    ScriptedPlayer player;
    PutMission(player.Folder(), "duel", kDuel,
               "IF groupdead 2 ENTER text \"Area clear\" win 1 END\nIF groupdead 1 ENTER lose 0 END");
    WinThenLose(player, "duel.bms");
}

PLAY(MissionPlot, IsWonAndLostAsAProject) {
    ScriptedPlayer player;
    player.Folder().PutText("duel.npj", kDuelProject);
    player.Folder().PutText("duel.wac", kProjectScript);
    WinThenLose(player, "duel.npj");
    EXPECT_EQ(EnvDef.clock / kClockHour, 9);
}

PLAY(MissionPlot, IsWonAndLostAsACompressedProject) {
    ScriptedPlayer player;
    player.Folder().Put("duel.npz", CompressProject(kDuelProject, "Duel"));
    player.Folder().PutText("duel.wac", kProjectScript);
    WinThenLose(player, "duel.npz");
}

PLAY(MissionPlot, TheExampleOfTheGuidePlaysAsItReads) {
    ScriptedPlayer player;
    PutMission(player.Folder(), "toll", ExampleOf("mission"), ExampleOf("wac"));
    ASSERT_TRUE(player.StartMission("toll.bms"));
    EXPECT_TRUE(player.ShootDead(*dcb_FindByKey(11)));
    player.WalkTo(Metres(280, -588));
    EXPECT_TRUE(player.WaitUntil([] { return WasSaid(ConsoleLines, "They have seen you!"); }, Seconds(1)));
    EXPECT_TRUE(WasSaid(ChatLines, "That was their chief.") && EnvDef.weather.target > 0);
    for (DCB& soldier : dcb_People()) {
        if (soldier.team == 2) player.ShootDead(soldier);
    }
    player.WaitUntil(HasResult, Seconds(4));
    EXPECT_EQ(MissionRun.result, MissionResult::kWon);
    EXPECT_TRUE(WasSaid(ChatLines, "Seconds taken: "));
}

PLAY(MissionPlot, TheFirstTrooperOfAParadropReachesHisManWhileTheRadioTalks) {
    ScriptedPlayer player;
    PutMission(player.Folder(), "drop", R"(
        terrain isle1
        start 280 -600
        place "Guard Rifleman" 280 -592 side 1 as pilot key 11
        marker field 290 -570
        dialog 1 call "Two men are down on the field." pause 1 order "Cover them."
        at start do paradrop for pilot at field
        when always after 1 do play dialog 1)");
    ASSERT_TRUE(player.StartMission("drop.bms"));
    ASSERT_TRUE(player.WaitUntil([] { return event_InsertionsSave().slots[0].reached; }, Seconds(60)));
    player.Picture("paradrop");
    EXPECT_LT(mission_Distance(*dcb_FindByKey(12000), *dcb_FindByKey(11)), 2 * kFixOne);
    EXPECT_EQ(ChatLines.history[0].text.view(), "Cover them.");
    EXPECT_TRUE(player.WaitUntil([] { return !dcb_FindByKey(11) && !event_InsertionsRunning(); }, Seconds(8)));
}

PLAY(MissionPlot, AScriptIsHeardFromWhereItSpeaksAndPullsFaces) {
    constexpr int kLeft = 0, kRight = 1;
    pl_SetAudioByHand(true);
    ScriptedPlayer player;
    player.Folder().Put("call.wav", EncodeWave(Tone(882, 30000), 44100));
    player.Folder().Put("talk.lwf", EncodeSoundBank({}, {"call.wav"}));
    PutMission(player.Folder(), "talk", R"(
        terrain isle1
        start 280 -600
        place "Guard Rifleman" 275 -600 side 1 key 11
        marker right 285 -600
        dialog 1 call "Base here." silent "Out.")");
    ASSERT_TRUE(player.StartMission("talk.bms"));
    music_SetVolume(0);
    const auto hear = [&](std::string_view line) {
        for (int tries = 0; tries < 10 && Listen(player).Loudness(kLeft) > 5;) ++tries;
        EXPECT_FALSE(wac_IsSpeaking());
        wac_RunConsoleLine(line);
        EXPECT_EQ(WacNames.error, "");
        return Listen(player);
    };

    const Recording spoken = hear("SSNwave 11 \"call.wav\" 40");
    EXPECT_GT(spoken.Loudness(kLeft), std::max(2 * spoken.Loudness(kRight), 100.0));
    EXPECT_EQ(wac_Speaker(), dcb_FindByKey(11));
    const Recording radio = hear("SSNradio 11 \"call.wav\"");
    EXPECT_GT(radio.Loudness(kRight), std::max(0.8 * radio.Loudness(kLeft), 100.0));
    const Recording at_soldier = hear("SS2SSN SHOT_PISTOL 11");
    EXPECT_GT(at_soldier.Loudness(kLeft), std::max(2 * at_soldier.Loudness(kRight), 100.0));
    const Recording at_marker = hear("sound2tgt SHOT_PISTOL 1");
    EXPECT_GT(at_marker.Loudness(kRight), std::max(2 * at_marker.Loudness(kLeft), 100.0));
    EXPECT_GT(hear("sound SHOT_PISTOL 5 0").Loudness(kLeft), 100);
    const Recording at_right = hear("sound SHOT_PISTOL 5 90");
    EXPECT_GT(at_right.Loudness(kRight), std::max(2 * at_right.Loudness(kLeft), 100.0));
    EXPECT_GT(hear("wave \"call.wav\"").Loudness(kLeft), 100);

    // The second line waits for the end of the first one's sound, two thirds of a second.
    hear("");
    ASSERT_TRUE(dlgmgr_PlayByName("dlg001"));
    EXPECT_GT(Listen(player).Loudness(kLeft), 100);
    EXPECT_STREQ(ChatLines.history[0].text.c_str(), "Base here.");
    for (int i = 0; i < 2; ++i) Listen(player);
    EXPECT_STREQ(ChatLines.history[0].text.c_str(), "Out.");

    // Its first piece of music is silence, the sixth a fight's.
    music_SetVolume(255);
    EXPECT_LT(hear("music 0").Loudness(kLeft), 5);
    EXPECT_GT(hear("music 5").Loudness(kLeft), 100);
    music_SetVolume(0);

    wac_RunConsoleLine("face disgust");
    EXPECT_TRUE(
        player.WaitUntil([&] { return face_ShownState(player.Soldier().face_id) == FaceState::kDisgust; }, Seconds(1)));
    wac_RunConsoleLine("ssnface 11 disgust");
    EXPECT_TRUE(player.WaitUntil([] { return face_ShownState(dcb_FindByKey(11)->face_id) == FaceState::kDisgust; },
                                 Seconds(1)));
}

PLAY(MissionPlot, AHelicopterComesOverTheRidgeLandsAndTakesItsManAway) {
    using enum InsertionState;
    ScriptedPlayer player({.ticks_per_frame = 30});
    PutMission(player.Folder(), "lift", R"(
        terrain isle1
        start 270 -590 heading 30
        place "Guard Rifleman" 280 -580 side 1 as pilot key 11
        marker field 320 -568
        when always do destroy pilot
        when always after 1 do helicopter for pilot at field)");
    ASSERT_TRUE(player.StartMission("lift.bms"));
    const auto comes_to = [&](InsertionState state) {
        return player.WaitUntil([&] { return event_InsertionsSave().slots[0].state == state; }, Seconds(45), 30);
    };
    const auto is_aboard = [](int32_t key) {
        return mission_Distance(*dcb_FindByKey(key), *dcb_FindByKey(11000)) < 4 * kFixOne;
    };
    ASSERT_TRUE(comes_to(kHover));
    ASSERT_TRUE(is_aboard(12000) && is_aboard(12001));
    ASSERT_TRUE(comes_to(kTalk));
    player.AimAt(dcb_FindByKey(11000)->loc.pos);
    player.Picture("insertion");
    EXPECT_TRUE(event_InsertionsSave().slots[0].reached);
    ASSERT_TRUE(comes_to(kBoard));
    player.Wait(Seconds(2));
    const FixVec3 body = dcb_FindByKey(11)->loc.pos;
    EXPECT_LT(body.z - polytrn_GetHeightInterp(body.x, body.y), kFixOne / 3) << "he is dragged along the ground";
    ASSERT_TRUE(comes_to(kLeave));
    EXPECT_TRUE(is_aboard(12000) && is_aboard(12001) && is_aboard(11));
    EXPECT_EQ(dcb_FindByKey(11000)->hit_points, dcb_FindByKey(11000)->def->hit_points);
    ASSERT_TRUE(comes_to(kFinished));
    EXPECT_FALSE(dcb_FindByKey(11));
}

PLAY(MissionPlot, AScriptHearsWhatThePlayerSaysByRadio) {
    ScriptedPlayer player;
    PutMission(player.Folder(), "radio", R"(
        terrain isle1
        start 280 -600
        place "Guard Rifleman" 280 -588 side 1 key 11 blind
        when every other time do variable 5 = 1)",
               "IF squadevent 3 THEN squadclear inc V1 ssn2ssn 11 SquadSSN END\nIF squadevent 4 ENTER holdSSN 11 END");
    ASSERT_TRUE(player.StartMission("radio.bms"));
    const auto call = [&](char entry) {
        player.Press(kKeyF10);
        player.Press(entry);
        player.Wait(Seconds(4));
        return mission_Distance(*dcb_FindByKey(11), player.Soldier()) / kFixOne;
    };
    const int32_t before = mission_Distance(*dcb_FindByKey(11), player.Soldier()) / kFixOne;
    EXPECT_LT(call('3'), before - 2) << "\"Follow me.\"";
    EXPECT_EQ(WacState.v[1], 1) << "once for each call";
    call('4');
    EXPECT_TRUE(dcb_FindByKey(11)->flags2.Has(DcbFlag2::kHoldsStill)) << "\"Hold here.\"";

    EXPECT_EQ(WacState.v[5], 0);
    ASSERT_TRUE(player.RestartMission());
    EXPECT_TRUE(player.WaitUntil([] { return WacState.v[5] == 1; }, Seconds(2))) << "every other time";
}

PLAY(MissionPlot, AScriptSeatsASoldier) {
    ScriptedPlayer player;
    PutMission(player.Folder(), "ride", R"(
        terrain isle1
        start 280 -600
        place "Guard Rifleman" 280 -595 side 1 key 11
        place "Scout Car" 290 -570 side 1 key 20)",
               "IF ontick 2 THEN ssn2ssn 11 20 ssnuse 11 END");
    ASSERT_TRUE(player.StartMission("ride.bms"));
    const DCB& soldier = *dcb_FindByKey(11);
    EXPECT_TRUE(player.WaitUntil([&] { return soldier.controlled == dcb_FindByKey(20); }, Seconds(4)));
}

// On a server without a player of its own.
PLAY(MissionPlot, TogetherItWaitsForThePlayersKnowsThemAllAndTellsThemWhatItChanges) {
    constexpr std::string_view kMission = R"(
        name "The Outpost"
        game coop
        terrain isle1
        start 280 -600
        place "Scout Car" 280 -594 heading 90 side 1 group cars key 20 as car
        place Crate 270 -600 key 30 as crate
        marker there 274 -606
        dialog 1 call "Base here."
        objective meet "Meet the others" "You have met"
        when player dead do variable 1 + 1
        when variable 4 = 1 do say "Go on.", show meet
        when always after 1 do play dialog 1, move crate to there
        when dialog 1 finished and player near car within 20 do variable 2 + 1
        when player rides cars do variable 3 + 1, set player side 2)";
    constexpr auto kVariable = [](ScriptedPlayer&, int number) { return WacState.v[number]; };
    GameOfTwo game({.mission = kMission,
                    .role = SessionRole::kDedicated,
                    .before =
                        [](ScriptedPlayer& host) {
                            host.Wait(Seconds(5));
                            wac_RunConsoleLine("breathtime = 60 sunfade 50 1 lightning 10 20 30");
                        },
                    .knows_mission = true});
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    game.player.Wait(Seconds(6));
    EXPECT_EQ(game.host.Do(kVariable, 1), 0) << "nobody was there, so nobody was dead";
    EXPECT_EQ(game.host.Do(kVariable, 2), 1);
    ExpectSame(LookAtKey(30), game.host.Do(kLookAtKey, 30), 0.1);
    EXPECT_LT(math_Distance(LookAtKey(30).pos, Metres(274, -606, LookAtKey(30).pos.z / 65536.0)), kFixOne);
    EXPECT_EQ(std::tuple(WacState.breathtime, EnvDef.sun_fade.target, EnvDef.lightning_color),
              std::tuple(60, 50 * kFixOne, 0x0A141Eu));

    game.host.Do([](ScriptedPlayer&) { return WacState.v[4] = 1; });
    game.player.Wait(Seconds(2));
    EXPECT_TRUE(WasSaid(ConsoleLines, "Go on.") && !WasSaid(ChatLines, "Go on.")) << "where the host reads it";

    ASSERT_TRUE(game.player.WalkTo(Metres(280, -597), 1));
    game.player.AimAt(dcb_FindByKey(20)->loc.pos);
    game.player.Press('G');
    EXPECT_TRUE(game.player.WaitUntil([&] { return game.player.Soldier().controlled; }, Seconds(2)));
    game.player.Press('1', kKeyCtrl);
    game.player.Wait(Seconds(1));
    EXPECT_EQ(game.host.Do(kVariable, 3), 1);
    EXPECT_EQ(game.player.Soldier().team, 2);
}

PLAY(MissionPlot, AScriptWithAMistakeStartsAndTheDebugPagesShowIt) {
    ScriptedPlayer player;
    PutMission(player.Folder(), "duel", kDuel,
               "VAR Wave\nIF [first] past 1 ENTER Wave = 2 V3 = 7 END\nIF never THEN kil 2 END");
    ASSERT_TRUE(player.StartMission("duel.bms"));
    player.Wait(Seconds(3));
    key_DoAction({kActionDebugMode});
    for (int page = 0; page <= kLastScriptPage; key_DoAction({kActionDebugNextPage}), ++page) {
        player.Wait(1);
        if (page == kFirstScriptPage) {
            EXPECT_EQ(wac_DebugPage()[1].text, "duel.wac (3) Unknown 'KIL'");
        }
        if (page <= 1 || page >= kFirstScriptPage) player.Picture("debug_page_" + std::to_string(page));
    }
    EXPECT_TRUE(DebugPage.shown && player.IsInMission());
}
