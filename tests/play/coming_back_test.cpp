// Two whole programs in one game: what was lost comes back.
#include <gmock/gmock.h>

#include "browser/controls/list.h"
#include "code/dcb_pool.h"
#include "code/objects/objectives.h"
#include "code/objects/search.h"
#include "core/math/geometry.h"
#include "hud/map/marker_tables.h"
#include "menus/in_game_menu.h"
#include "menus/menu.h"
#include "netgame/client.h"
#include "netgame/net_game.h"
#include "netgame/sessions.h"
#include "server/players.h"
#include "server/settings.h"
#include "session/game_record.h"
#include "session/input/mouse.h"
#include "session/session.h"
#include "session/spectator.h"
#include "tests/support/network_game.h"

namespace {

constexpr std::string_view kValley = R"(
name "The Valley"
game team_deathmatch
terrain isle1
weapon WPN_CARBINE
weapon WPN_PISTOL
start 262 -770 side 1
start 262 -750 side 2
place "Outpost" 300 -780 side 1 key 10
place "Outpost" 230 -740 side 2 key 11
place "Gun Post" 250 -790 side 1 key 12
place "Motor Pool" 280 -765
place "Scout Car" 268 -760 side 1 key 20 budget 3)";

struct Game : GameOfTwo {
    explicit Game(SessionRole role = SessionRole::kDedicated)
        : GameOfTwo({.mission = kValley, .role = role, .guest = {.player_name = "Ben", .wanted_team = 1}}) {}

    void KillOnHost(int key) {
        host.Do([](ScriptedPlayer&, int number) { dcb_FindByKey(number)->hit_points = 0; }, key);
    }
};

int IndexOf(const _ListWnd& list, std::string_view text) {
    for (int index = 0; index < list.GetItemCount(); ++index) {
        if (list.GetItemText(index).find(text) != std::string_view::npos) return index;
    }
    return -1;
}

}  // namespace

// What breaks without it: the dead stay dead, or come back where they did not want to.
PLAY(ComingBack, TheFallenChoosesHisPlaceOnThePageAndWaitsThere) {
    Game game;
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    ScriptedPlayer& player = game.player;
    ASSERT_EQ(player.Soldier().team, 1);
    game.host.Do([](ScriptedPlayer&) {
        ServerSettings.timeout = 12;
        server_FindPlayerByNumber(0)->soldier->hit_points = 0;
    });
    ASSERT_TRUE(player.WaitUntil([&] { return player.Soldier().flags.Has(DcbFlag::kDead); }, Seconds(2)));
    player.Wait(Seconds(1));
    EXPECT_EQ(Menu.browser->Update(), 0) << "a mouse pointer stands before his fall";
    player.Wait(Seconds(4));
    player.Picture("fallen");
    const _ListWnd* places = menu_ListOf("DEATH", "SPAWNPOINTS_LIST");
    ASSERT_TRUE(menu_IsOpenInGame() && places);
    const int outpost = IndexOf(*places, "'A'");
    ASSERT_NE(outpost, -1);
    EXPECT_EQ(IndexOf(*places, "'B'"), -1) << "the enemy's";

    ASSERT_TRUE(player.ClickWindow("SPAWNPOINTS_LIST", outpost));
    player.Wait(Seconds(1));
    const WndRect chosen = Menu.browser->ScaleRect(places->PlaceOfItem(outpost));
    EXPECT_EQ(MouseState.y, (chosen.top + chosen.bottom) / 2) << "the pointer has left his choice";
    player.Picture("waiting");
    player.Press(kKeyTab);  // the scores, which must not lie over his new life
    EXPECT_NE(IndexOf(*places, "** Ben **"), -1);
    EXPECT_TRUE(player.Soldier().flags.Has(DcbFlag::kDead));
    player.SetFocus(false);  // he looks at another window meanwhile
    ASSERT_TRUE(player.WaitUntil([&] { return !player.Soldier().flags.Has(DcbFlag::kDead); }, Seconds(8)));
    player.Wait(Seconds(1));
    const int32_t yaw = player.Soldier().loc.yaw;
    player.SetFocus(true);
    player.Wait(Seconds(1));
    player.Picture("back");
    EXPECT_EQ(player.Soldier().loc.yaw, yaw) << "the mouse on the page has turned him";
    EXPECT_FALSE(menu_IsOpenInGame() || ClientSession.kill_list_shown);
    EXPECT_LT(math_FlatLength(player.Soldier().loc.pos - dcb_FindByKey(10)->loc.pos), 20 * kFixOne);
}

PLAY(ComingBack, WhereDeathIsForGoodTheFallenLookOnUntilNobodyStands) {
    Game game(SessionRole::kPlayingHost);
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    ScriptedPlayer& player = game.player;
    game.host.Do([](ScriptedPlayer&) {
        GameRecord.permanent_death = GameRecord.spectators_allowed = true;
        server_FindPlayerByNumber(1)->soldier->hit_points = 0;
    });
    GameRecord.permanent_death = GameRecord.spectators_allowed = true;
    ASSERT_TRUE(player.WaitUntil([&] { return player.Soldier().flags.Has(DcbFlag::kDead); }, Seconds(2)));
    player.Wait(Seconds(5));
    player.Picture("out_for_good");
    EXPECT_NE(menu_GetText("DEATH", "STATIC_PSPRESPAWN_MSG1"), "");
    game.host.Do([](ScriptedPlayer&) { missionTimer = -1; });
    missionTimer = -1;
    player.Wait(8);
    EXPECT_EQ(menu_GetText("DEATH", "STATIC_PSPRESPAWN_MSG1"), "") << "a line from before says what no longer holds";
    player.Press(kKeySpace);
    EXPECT_TRUE(player.WaitUntil([] { return Spectator.on; }, Seconds(2)));
    player.Wait(Seconds(2));
    player.Picture("looking_on");
    EXPECT_FALSE(menu_IsOpenInGame());
    EXPECT_TRUE(game.host.Do(
        [](ScriptedPlayer&) { return server_FindPlayerByNumber(1)->soldier->flags.Has(DcbFlag::kHidden); }));
    EXPECT_FALSE(MissionRun.end_sequence);
    game.host.Do([](ScriptedPlayer&) { server_LocalPlayer()->soldier->hit_points = 0; });
    EXPECT_TRUE(player.WaitUntil([] { return MissionRun.end_sequence; }, Seconds(4)));
}

PLAY(ComingBack, TheFallenReadsHowLongAMedicCanHelpHim) {
    Game game;
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    game.host.Do([](ScriptedPlayer&) { server_FindPlayerByNumber(0)->soldier->hit_points = 0; });
    game.player.Wait(Seconds(6));
    const std::string wait = menu_GetText("DEATH", "STATIC_MEDIC_MSG1");
    game.player.Wait(Seconds(2));
    EXPECT_TRUE(menu_Find<_Window>("DEATH", "STATIC_MEDIC_MSG1")->IsVisible());
    EXPECT_NE(menu_GetText("DEATH", "STATIC_MEDIC_MSG1"), wait);
}

PLAY(ComingBack, LostVehiclesAndGunsStandThereAgainForEverybody) {
    Game game;
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    for (const int key : {12, 20}) {
        SCOPED_TRACE(key);
        const FixVec3 start = dcb_FindByKey(key)->loc.pos;
        game.KillOnHost(key);
        const auto is_dead = [=] { return dcb_FindByKey(key) && dcb_FindByKey(key)->flags.Has(DcbFlag::kDead); };
        ASSERT_TRUE(game.player.WaitUntil(is_dead, Seconds(15), 8));
        const auto is_back = [=] { return dcb_FindByKey(key) && !dcb_FindByKey(key)->flags.Has(DcbFlag::kDead); };
        EXPECT_TRUE(game.player.WaitUntil(is_back, Seconds(60), 8));
        EXPECT_TRUE(
            game.host.Do([](ScriptedPlayer&, int k) { return !dcb_FindByKey(k)->flags.Has(DcbFlag::kDead); }, key));
        EXPECT_LT(math_FlatLength(dcb_FindByKey(key)->loc.pos - start), 2 * kFixOne);
        EXPECT_EQ(dcb_FindByKey(key)->team, 1);
    }
}

// What breaks without it: a motor pool that serves the host's own player alone.
PLAY(ComingBack, AGuestCallsForAnotherCarAndDrivesIt) {
    Game game;
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    ScriptedPlayer& player = game.player;
    game.host.Do([](ScriptedPlayer&) { ServerSettings.unlimited_vehicles = 0; });
    const _ListWnd* offers = player.OpenMotorPool(Metres(280, -765));
    ASSERT_TRUE(offers);
    EXPECT_EQ(offers->GetItemCount(), 1) << "the mission gives his side no other kind";
    EXPECT_THAT(std::string(offers->GetItemText(0)), testing::HasSubstr("(2/3)"));
    player.Picture("motor_pool");
    DCB* car = player.CallVehicle();
    ASSERT_TRUE(car);
    EXPECT_EQ(car->def, dcb_FindByKey(20)->def);
    ASSERT_TRUE(player.WalkTo(car->loc.pos, 3));
    ASSERT_TRUE(player.AimAt(car->loc.pos + Metres(0, 0, 1)));
    player.Press('G');
    ASSERT_TRUE(player.WaitUntil([&] { return player.Soldier().controlled == car; }, Seconds(4)));
    player.Press('1', kKeyCtrl);
    player.Wait(Seconds(2));
    const FixVec3 start = car->loc.pos;
    player.Hold('W');
    player.Wait(Seconds(4));
    player.Release('W');
    EXPECT_GT(math_FlatLength(car->loc.pos - start), 4 * kFixOne);
}

// The host decides what a player's map shows, or he would see the enemy's trucks on it.
PLAY(ComingBack, AGuestsMapShowsWhatHisSideKnows) {
    Game game;
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    const auto is_shown = [](int key) { return hud_FindMarker(*dcb_FindByKey(key)) != nullptr; };
    ASSERT_TRUE(game.player.WaitUntil([&] { return is_shown(10); }, Seconds(2)));
    EXPECT_TRUE(is_shown(11) && is_shown(20));
    game.host.Do([](ScriptedPlayer&) { dcb_FindByKey(20)->team = 2; });
    EXPECT_TRUE(game.player.WaitUntil([&] { return !is_shown(20); }, Seconds(2)));
    game.player.Wait(Seconds(40));
    EXPECT_TRUE(is_shown(10)) << "it has faded";
}
