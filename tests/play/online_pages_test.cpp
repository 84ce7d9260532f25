// The online service's pages, played against a small service of the tests.
#include <gmock/gmock.h>
#include <unistd.h>

#include "browser/controls/list.h"
#include "browser/controls/table.h"
#include "core/text/text.h"
#include "menus/menu.h"
#include "menus/online/online.h"
#include "netgame/net_game.h"
#include "server/players.h"
#include "server/rules/game_rules.h"
#include "session/session.h"
#include "session/session_info.h"
#include "tests/support/online_service.h"
#include "tests/support/other_machine.h"

namespace {

// The service has a turn in each tick.
bool WaitFor(const OnlineService& service, ScriptedPlayer& player, const std::function<bool()>& condition) {
    return player.WaitUntil([&] { return service.HaveTurn(), condition(); }, Seconds(60));
}

bool HasWindow(const char* name) { return menu_Find<_Window>(kOnlineScreen, name) != nullptr; }

bool Fill(ScriptedPlayer& player, const char* edit, const char* text) {
    if (!player.ClickWindow(edit)) return false;
    player.Type(text);
    return true;
}

bool LogIn(const OnlineService& service, ScriptedPlayer& player, const char* password) {
    return WaitFor(service, player, [] { return HasWindow("LOGIN"); }) && Fill(player, "NAME", OnlineService::kName) &&
           Fill(player, "PASSWORD", password) && player.ClickWindow("LOGIN");
}

bool HostThrough(const OnlineService& service, ScriptedPlayer& player) {
    player.Launch();
    if (!player.ClickWindow("VH_MULTI_PLAYER") || !LogIn(service, player, OnlineService::kPassword)) return false;
    if (!WaitFor(service, player, [] { return HasWindow("HOST"); }) || !player.ClickWindow("HOST")) return false;
    player.Wait(2);
    const auto* missions = menu_Find<_ListWnd>({}, "MISSION_LIST");
    if (!missions || missions->GetItemCount() == 0) return false;
    if (!player.ClickWindow("MISSION_LIST", 0) || !player.ClickWindow("ADD_MISSIONS")) return false;
    player.Picture("online_host_page");
    if (!player.ClickWindow("RADIO_TAB_HOST_RULES") || !player.ClickWindow("GAME_LOCATION")) return false;
    player.Wait(2);
    player.Picture("online_host_rules");
    return player.ClickWindow("START_GAME") && WaitFor(service, player, [&] { return player.IsInMission(); });
}

int CountServers() {
    const auto* table = menu_Find<_TableWnd>(kOnlineScreen, "GLB_TABLE");
    return table ? table->GetRowCount() : 0;
}

// Below the titles of the columns.
void ChooseFirstServer(ScriptedPlayer& player) {
    constexpr int kToFirstRow = 24;
    const WndRect table = menu_Find<_TableWnd>(kOnlineScreen, "GLB_TABLE")->ScreenRect();
    const WndRect place = Menu.browser->ScaleRect({table.left + 20, table.top + kToFirstRow, 0, 0});
    player.PointAt({place.left, place.top});
    player.Wait(2);
    player.Click();
}

PLAY(OnlinePages, OneHostsThroughTheServiceAndAnotherLogsInAndJoinsHimFromTheList) {
    OnlineService service;
    const PlayOptions options = {.switches = service.Switches()};
    OtherMachine host(options);
    service.Start();
    ASSERT_TRUE(
        host.Do([](ScriptedPlayer& there, const OnlineService* s) { return HostThrough(*s, there); }, &service));

    ScriptedPlayer guest(options);
    guest.Launch();
    ASSERT_TRUE(guest.ClickWindow("VH_MULTI_PLAYER"));
    guest.Picture("connecting");
    ASSERT_TRUE(LogIn(service, guest, "galleon"));
    ASSERT_TRUE(
        WaitFor(service, guest, [] { return menu_GetText(kOnlineScreen, "LOGIN_NEWS") == "That is not right."; }));
    guest.Picture("login_page");
    ASSERT_TRUE(LogIn(service, guest, OnlineService::kPassword));
    ASSERT_TRUE(WaitFor(service, guest, [] { return CountServers() == 1; }));
    guest.Wait(Seconds(1));
    guest.Picture("server_list");
    EXPECT_EQ(menu_GetText(kOnlineScreen, "MAIN_ACTIVE_NAME"), OnlineService::kCharacter);
    EXPECT_EQ(menu_GetText(kOnlineScreen, "MAIN_ACTIVE_KILLS"), "7");

    guest.company = &host;
    ChooseFirstServer(guest);
    ASSERT_TRUE(guest.ClickWindow("JOIN"));
    ASSERT_TRUE(WaitFor(service, guest, [&] { return guest.IsInMission(); }))
        << menu_GetText("PRE_GAME_MENU", "MESSAGES");
    EXPECT_EQ(host.Do([](ScriptedPlayer&) { return static_cast<int>(server_Players().size()); }), 2);
    guest.Wait(Seconds(5));
    const OnlineService::Heard heard = service.GetHeard();
    ASSERT_EQ(heard.hosts.size(), 1u);
    EXPECT_EQ(vhu_ValueOf(heard.hosts[0], "players"), "2");
    EXPECT_FALSE(heard.players.empty());
    EXPECT_FALSE(heard.statistics.empty());

    // A service that falls silent does not end their game, and hears of it again afterwards.
    service.answers = false;
    guest.Wait(Seconds(40));
    EXPECT_TRUE(guest.IsInMission());
    service.answers = true;
    service.Forget();
    ASSERT_TRUE(guest.WaitUntil([&] { return !service.GetHeard().hosts.empty(); }, Seconds(45), 8));

    // What he did in a mission is added to what the service knows of him.
    host.Do([](ScriptedPlayer&) {
        server_FindPlayerByNumber(1)->stats.enemy_kills = 3;
        server_ShowResult(0);
    });
    guest.Wait(Seconds(1));
    EXPECT_EQ(Menu.browser->GetCookie("CHARGLSVSSDATA"), "[IM]KILLS=10");

    // One that refuses the host does. The guest's way back leads to the service.
    service.refuses = true;
    ASSERT_TRUE(WaitFor(service, guest, [&] { return guest.IsInMenu(); }));
    guest.company = nullptr;
    guest.Wait(2);
    EXPECT_EQ(menu_GetText(kOnlineScreen, "MESSAGE"), "The host has ended the game.");
    EXPECT_TRUE(host.Do([](ScriptedPlayer& there) {
        there.Wait(2);
        return menu_GetText(kOnlineScreen, "MESSAGE") == "The connection to the online service was lost.";
    }));
    ASSERT_TRUE(guest.ClickWindow("BACK"));
    EXPECT_TRUE(WaitFor(service, guest, [] { return HasWindow("LOGIN"); }));
}

PLAY(OnlinePages, ASilentServiceIsToldOfAndALoginIsRememberedWithoutItsPassword) {
    OnlineService service;
    service.answers = false;
    service.Start();
    ScriptedPlayer player({.switches = service.Switches()});
    player.Launch();
    player.Wait(8);
    player.Picture("title_with_online");
    ASSERT_TRUE(player.ClickWindow("VH_MULTI_PLAYER"));
    ASSERT_TRUE(WaitFor(service, player, [] { return HasWindow("MESSAGE"); }));
    EXPECT_EQ(menu_GetText(kOnlineScreen, "MESSAGE"), "The online service's gate does not answer.");
    player.Picture("no_answer");
    ASSERT_TRUE(player.ClickWindow("BACK"));
    player.Wait(2);
    EXPECT_EQ(Menu.browser->GetScreenName(), "STARTUP");

    service.answers = true;
    ASSERT_TRUE(player.ClickWindow("VH_MULTI_PLAYER"));
    ASSERT_TRUE(LogIn(service, player, OnlineService::kPassword));
    ASSERT_TRUE(WaitFor(service, player, [] { return HasWindow("SERVERS"); }));
    ASSERT_TRUE(player.ClickWindow("BACK") && player.ClickWindow("VH_MULTI_PLAYER"));
    ASSERT_TRUE(WaitFor(service, player, [] { return HasWindow("LOGIN"); }));
    player.Picture("remembered_login");
    EXPECT_EQ(menu_GetText(kOnlineScreen, "NAME"), OnlineService::kName);
    EXPECT_EQ(menu_GetText(kOnlineScreen, "PASSWORD"), "");
    ASSERT_TRUE(player.ClickWindow("LOGIN"));
    EXPECT_TRUE(WaitFor(service, player, [] { return HasWindow("SERVERS"); }));
    EXPECT_THAT(service.GetHeard().logins.back(), testing::Not(testing::HasSubstr(OnlineService::kPassword)));
}

}  // namespace
