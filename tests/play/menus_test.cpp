// The menus, worked as a player works them: from the title into a mission and back, and what he sets there stays.
#include <gmock/gmock.h>

#include "browser/controls/combo_box.h"
#include "browser/controls/table.h"
#include "core/files/expansion.h"
#include "menus/in_game_menu.h"
#include "menus/menu.h"
#include "menus/options/options.h"
#include "netgame/game_standing.h"
#include "picture/video/video.h"
#include "render/drawing/effect_library.h"
#include "session/game_text.h"
#include "session/score/score_rules.h"
#include "session/session.h"
#include "settings/game_cfg.h"
#include "settings/profile.h"
#include "tests/support/scripted_player.h"
#include "tools/archive_writer.h"
#include "tools/string_table_writer.h"

namespace {

std::string_view ScreenName() { return Menu.browser->GetScreenName(); }

// He looks at every tab of a page.
void LookAtTabs(ScriptedPlayer& player, const std::string& page, std::initializer_list<const char*> tabs) {
    for (const char* tab : tabs) {
        EXPECT_TRUE(player.ClickWindow(tab)) << tab;
        player.Wait(4);
        player.Picture(page + '_' + tab);
    }
}

PLAY(Menus, EveryPageIsReachedFromTheTitle) {
    ScriptedPlayer player;
    player.Launch();
    player.Wait(10);
    EXPECT_EQ(ScreenName(), "STARTUP");
    player.Picture("startup");

    ASSERT_TRUE(player.ClickWindow("SP"));
    EXPECT_FALSE(menu_Find<_Window>({}, "ACCEPT")->IsEnabled());
    ASSERT_TRUE(player.ClickWindow("IA_LIST", 0));
    EXPECT_NE(menu_GetText({}, "BRIEFING"), "");
    player.Wait(4);
    player.Picture("single_player");
    player.Press(kKeyEscape);
    EXPECT_EQ(ScreenName(), "STARTUP");

    ASSERT_TRUE(player.ClickWindow("OPT"));
    player.Wait(4);
    LookAtTabs(player, "options", {"RADIO_TAB_AUDIO", "RADIO_TAB_CONTROLS", "RADIO_TAB_GAME", "RADIO_TAB_VIDEO"});
    ASSERT_TRUE(player.ClickWindow("RESOLUTION"));
    player.Wait(4);
    player.Picture("options_list");
    ASSERT_TRUE(player.ClickWindow("BACK"));
    EXPECT_EQ(ScreenName(), "STARTUP");

    ASSERT_TRUE(player.ClickWindow("EXIT"));
    EXPECT_TRUE(player.WaitUntil([&] { return player.HasEnded(); }, Seconds(5)));
}

// The island in the dry season, which comes with the game.
PLAY(Menus, AModFromTheOptionsIsPlayedUntilAnotherIsChosen) {
    ScriptedPlayer player;
    constexpr std::string_view kEffect =
        "string EffectInfo < string EffectTag = \"PANE\"; >;\ntechnique Normal < int ttype = 0; > { pass { } }\n";
    player.Folder().Put("expansion/pane/pane.pff",
                        EncodeArchive({{"vmacros.bin", EncodeStringTable("[macrotext]\nPANE=Mind the glass")},
                                       {"pane.fx", EncodeScrambledText(AsBytes(kEffect))}}));
    player.Launch();
    const auto choose = [&](int item) {
        ASSERT_TRUE(player.ClickWindow("OPT") && player.ClickWindow("RADIO_TAB_MODS"));
        ASSERT_TRUE(player.ClickWindow("AVAIL_LIST", item));
        player.Wait(4);
        player.Picture("mods_" + std::to_string(item));
        ASSERT_TRUE(player.ClickWindow("ACCEPT"));
        player.Wait(20);
        ASSERT_EQ(ScreenName(), "STARTUP");
    };
    for (const int mod : {1, 0}) {
        choose(mod);
        EXPECT_EQ(sys_ExpansionFolder, mod == 1 ? "dry" : "");
        EXPECT_EQ(sys_ExpansionFiles().version != 0, mod == 1);
        ASSERT_TRUE(player.StartMission());
        player.Wait(Seconds(2));
        player.Picture("island_of_mod_" + std::to_string(mod));
        ASSERT_TRUE(player.LeaveMission());
        player.Wait(4);
        while (ScreenName() != "STARTUP") player.Press(kKeyEscape);
    }

    // What the program reads as it starts goes with the mod too.
    const auto has_pane = [] {
        return std::pair(text_Find(GameTexts.voice_macros.get(), "macrotext", "PANE") != nullptr,
                         fx_FindByName("PANE") >= 0);
    };
    choose(2);
    EXPECT_EQ(has_pane(), std::pair(true, true));
    choose(0);
    EXPECT_EQ(has_pane(), std::pair(false, false));
}

PLAY(Menus, ADisplayModeThatNobodyKeepsGoesBack) {
    ScriptedPlayer player;
    player.Launch();
    const VideoState before = VideoSystem;
    const auto choose = [&](int mode) {
        ASSERT_TRUE(player.ClickWindow("OPT"));
        _ListWnd* modes = menu_ListOf({}, "RESOLUTION");
        ASSERT_TRUE(modes);
        for (int item = 0; item < modes->GetItemCount(); ++item) {
            if (modes->GetItemValue(item) != mode) continue;
            ASSERT_TRUE(player.ClickWindow("RESOLUTION"));
            ASSERT_TRUE(player.ClickWindow(*modes, item));
        }
        ASSERT_TRUE(player.ClickWindow("ACCEPT"));
        player.Wait(8);
        EXPECT_EQ(VideoSystem.mode, mode);
    };
    choose(kMode1024x768);
    player.Picture("mode_question");
    player.Wait(Seconds(11));
    EXPECT_EQ(VideoSystem, before);
    EXPECT_EQ(GameCfg.game_res, before.mode);
    EXPECT_TRUE(menu_Find<_Window>({}, "ERROR_WINDOW")->IsVisible());
    ASSERT_TRUE(player.ClickWindow("OK"));
    ASSERT_TRUE(player.ClickWindow("BACK"));

    choose(kMode1024x768);
    ASSERT_TRUE(player.ClickWindow("QUERY_YES"));
    EXPECT_EQ(ScreenName(), "STARTUP");
    EXPECT_EQ(GameCfg.game_res, kMode1024x768);
    EXPECT_THAT(player.Folder().Read("game.cfg"), testing::ContainsRegex("game_res +=? 3"));
}

PLAY(Menus, EscapeOpensAndClosesTheMenuOfAMission) {
    ScriptedPlayer player;
    ASSERT_TRUE(player.StartMission());
    player.Wait(30);
    player.Press(kKeyEscape);
    EXPECT_TRUE(menu_IsOpenInGame());
    EXPECT_TRUE(SessionClock.paused);
    player.Wait(4);
    player.Picture("ingame");
    player.Press(kKeyEscape);
    EXPECT_FALSE(menu_IsOpenInGame());
    EXPECT_FALSE(SessionClock.paused);

    player.Press(kKeyEscape);
    ASSERT_TRUE(player.ClickWindow("OPT_OPEN"));
    LookAtTabs(player, "ingame", {"RADIO_TAB_CONTROLS", "RADIO_TAB_GAME", "RADIO_TAB_VIDEO"});
    ASSERT_TRUE(player.ClickWindow("OPT_ACCEPT"));
    player.Wait(3);
    EXPECT_FALSE(menu_IsOpenInGame());
    EXPECT_FALSE(SessionClock.paused);

    // Each step back by the same key.
    player.Press(kKeyEscape);
    for (const auto& [opens, opened] :
         {std::pair{"OPT_OPEN", "OPTIONS_WRAPPER"}, {"ASK_RESTART", "RESTART_QUESTION"}, {"ABORT", "CONFIRM"}}) {
        ASSERT_TRUE(player.ClickWindow(opens));
        player.Press(kKeyEscape);
        EXPECT_FALSE(menu_Find<_Window>({}, opened)->IsVisible());
        EXPECT_TRUE(menu_IsOpenInGame());
    }

    ASSERT_TRUE(player.ClickWindow("ABORT"));
    player.Wait(4);
    player.Picture("ingame_leave");
    ASSERT_TRUE(player.ClickWindow("CONFIRM_YES"));
    ASSERT_TRUE(player.WaitUntil([&] { return player.IsInMenu(); }, Seconds(2)));
    player.Wait(2);
    EXPECT_EQ(ScreenName(), "SINGLE_PLAYER");
    player.Press(kKeyEscape);
    EXPECT_EQ(ScreenName(), "STARTUP");
}

// The pointer comes up in the middle, and he may just have been firing.
PLAY(Menus, AMissionBeginsAgainOnlyAfterAQuestion) {
    ScriptedPlayer player;
    ASSERT_TRUE(player.StartMission());
    player.Wait(Seconds(10));
    const uint32_t tick = gameTick;
    player.Press(kKeyEscape);
    player.Click();
    player.Click();
    player.Wait(Seconds(1));
    player.Picture("ingame_restart");
    EXPECT_GE(gameTick, tick);
    ASSERT_TRUE(player.ClickWindow("RESTART"));
    player.Wait(Seconds(4));
    EXPECT_FALSE(menu_IsOpenInGame());
    EXPECT_LT(gameTick, tick);
}

// A player without a kill has no shots per kill, which is not the fewest.
PLAY(Menus, TheResultsAreSortedByTimesAndLeaveThoseWithoutAValueLast) {
    ScriptedPlayer player;
    ASSERT_TRUE(player.StartMission());
    GameOverResult.fields = {int(ScoreField::kExperience), int(ScoreField::kSecondsInZone),
                             int(ScoreField::kShotsPerKill)};
    GameOverResult.players = {
        {"a", 1, {40, 125, 4}}, {"b", 1, {-1, 660, -1}}, {"c", 1, {600, 40, 30}}, {"d", 1, {-2, 170, 9}}};
    menu_OpenInGame({"STAT", "stat.mnu"});
    player.Wait(4);
    auto* table = menu_Find<_TableWnd>("STAT", "RESULTLIST");
    ASSERT_TRUE(table);
    const auto order = [&] {
        std::string names;
        for (int row = 0; row < table->GetRowCount(); ++row) names += *table->GetCell(row, 0)->text;
        return names;
    };
    EXPECT_EQ(order(), "cabd");
    for (const auto& [column, expected] : {std::pair{2, "bdac"}, {2, "cadb"}, {3, "bcda"}, {3, "adcb"}}) {
        const WndRect first = Menu.browser->ScaleRect(table->PlaceOfCell(0, column));
        player.PointAt({(first.left + first.right) / 2, first.top - 5});
        player.Click();
        EXPECT_EQ(order(), expected) << column;
    }
    player.Picture("results");
}

PLAY(Menus, AReboundKeyIsStillBoundWhenTheMenuComesBack) {
    ScriptedPlayer player;
    player.Launch();
    ASSERT_TRUE(player.ClickWindow("OPT"));
    ASSERT_TRUE(player.ClickWindow("RADIO_TAB_CONTROLS"));
    auto* table = menu_Find<_TableWnd>({}, "CONTROL_MAPPING");
    ASSERT_TRUE(table);
    const auto command = static_cast<size_t>(table->GetRowValue(0));
    table->Send(kWndItemChosen, ItemMsg{{table, table->GetName()}, 0, 0, static_cast<intptr_t>(command)});
    player.Wait(1);
    EXPECT_EQ(options_State(), OptionsState::kCatchingKey);
    player.Press(kKeyF1 + 8);
    EXPECT_EQ(options_State(), OptionsState::kNone);
    ASSERT_TRUE(player.ClickWindow("ACCEPT"));
    profile_Load();  // as a new start does
    const BoundKeys& keys = profile_Active().bindings[command].keys;
    EXPECT_TRUE(keys.key1 == kKeyF1 + 8 || keys.key2 == kKeyF1 + 8);
}

}  // namespace
