// The windows that show servers: the service's table, the walk through choices, and the games on the local network.
// The font's characters are 8 x 12 and advance by 10.
#include <gmock/gmock.h>

#include "browser/controls/gopher.h"
#include "browser/controls/lan_list.h"
#include "browser/controls/server_table.h"
#include "core/text/text.h"
#include "tests/support/page_player.h"

namespace {

const std::string kTable =
    "<WINDOW TYPE=GLB_TABLE NAME=servers>" + At(0, 0, 800, 300) + "<GLB_TABLE>" + At(0, 0, 800, 100) +
    "<COLUMN COUNT=5 FIELD=none><HEADER FIELD=Name COLUMN=0></HEADER><HEADER FIELD=PLAYERTOTAL COLUMN=1></HEADER>"
    "<HEADER FIELD=ping SORT=1 COLUMN=2></HEADER><HEADER FIELD=IMStatRestrictArrayString WIDTH=0 COLUMN=3></HEADER>"
    "<HEADER FIELD=RestrictServerSort WIDTH=100 COLUMN=4></HEADER></COLUMN></GLB_TABLE>"
    "<GLB_INFO_BUTTON>" +
    At(0, 200, 50, 220) +
    "</GLB_INFO_BUTTON>"
    "<GLB_INFO_SERVER_DETAILS>" +
    At(0, 0, 800, 100) +
    "<FIELDS COUNT=3><FORMAT>%s: %s, 100%%\\n%s%s%n</FORMAT><FIELD WHICH=0>Name</FIELD><FIELD "
    "WHICH=1>PING</FIELD><FIELD WHICH=2>MissionName</FIELD></FIELDS>"
    "</GLB_INFO_SERVER_DETAILS>"
    "<GLB_INFO_PLAYER_DETAILS>" +
    At(0, 100, 800, 200) +
    "<COLUMN><HEADER FIELD=PLAYERNAME COLUMN=0></HEADER></COLUMN></GLB_INFO_PLAYER_DETAILS>"
    "<TARGET>http://h/join?id=@RID@</TARGET></WINDOW>";

const ServerList kServers = {
    .fields = {"Name", "Players", "MaxPlayers", "VER1", "IMStatRestrictArrayString", "MissionName"},
    .records = {{42, 0, {"alpha", "3", "8", "3", "KILLS [-1, 100]", "Ness"}, {"ann", "bob"}},
                {43, 0, {"beta", "5", "16", "2", ""}, {}},
                {44, 0, {"gamma", "9", "32", "3", "KILLS [200, -1]&DEATHS [-1, 90]"}, {}},
                {45, 0, {"short"}, {}}},
    .pings = {12345, kPingTimedOut, kNotPinged, 80},
    .total_servers = 4,
    .total_players = 17};

void Serve(PagePlayer& page, const ServerList& servers) {
    const_cast<ServerList&>(page->GetServerList()) = servers;  // as if it had arrived
    page->Broadcast(MenuNotice::kServersCleared);
    page->Broadcast(MenuNotice::kServersRead);
    page.Frame();
}

std::string Cells(const _TableWnd& table, int column) {
    std::string cells;
    for (int row = 0; row < table.GetRowCount(); ++row) cells += table.GetCell(row, column)->text.value_or("-") + " ";
    return cells;
}

TEST(ServerTable, ShowsFieldsPingsAndWhoMayEnter) {
    PagePlayer page(kTable);
    page->SetCookie("CHARGLSVSSENABLE", "1");
    page->SetCookie("CHARGLSVSSDATA", "[A:B]KILLS=150,DEATHS=20");
    Serve(page, kServers);
    auto& table = page.Get<_TableWnd>("GLB_TABLE");
    EXPECT_EQ(Cells(table, 0), "alpha beta gamma short ");
    EXPECT_EQ(Cells(table, 1), "3/8 5/16 9/32 / ");
    EXPECT_EQ(Cells(table, 2), "9999 N/A ??? 80 ");
    EXPECT_EQ(Cells(table, 4), "999 500 999 500 ");
    EXPECT_EQ(page.Get<_StaticWnd>("GLB_VH_INFO").GetText(), "Total: 4 Servers / 17 Players");
    for (int row = 0; row < 4; ++row)
        EXPECT_FALSE(table.IsRowTextEnabled(row)) << row << ": barred, or of another version";

    page->SetCookie("CHARGLSVSSDATA", "[A:B]KILLS=50");
    Serve(page, kServers);
    EXPECT_EQ(Cells(table, 4), "100 500 999 500 ");
    EXPECT_TRUE(table.IsRowTextEnabled(0));

    Serve(page, {.fields = {"Name"}, .records = {{1, 0, {"bare"}, {}}}});
    EXPECT_TRUE(table.IsRowTextEnabled(0)) << "a list without versions restricts nobody";

    Serve(page, {.fields = {"Name", "IMStatRestrictArrayString"}, .records = {{1, 0, {"a", "KILLS [200, -1]"}, {}}}});
    EXPECT_EQ(Cells(table, 3), "KILLS [200, -1] ") << "a list's last field is only shown";
    EXPECT_TRUE(table.IsRowTextEnabled(0));
}

TEST(ServerTable, TakesServersOfAnyVersionWhereTheGameSaysSo) {
    PagePlayer page(kTable, {.flags = kMenuAnyServer});
    Serve(page, kServers);
    EXPECT_TRUE(page.Get<_TableWnd>("GLB_TABLE").IsRowTextEnabled(1));
}

// The number of the server that was joined last; 0 for none.
const intptr_t& HearJoins(PagePlayer& page) {
    static intptr_t joined;
    joined = 0;
    page->AddHandler({}, {}, kAllEvents, [](WndCode code, const WndMsg& message, intptr_t) {
        if (code == static_cast<WndCode>(kJoinRecord)) joined = static_cast<const HostMsg&>(message).value;
    });
    return joined;
}

TEST(ServerTable, ShowsAServersDetailsAndJoinsIt) {
    PagePlayer page(kTable);
    Serve(page, kServers);
    const intptr_t& joined = HearJoins(page);
    EXPECT_FALSE(page.Get("GLB_INFO_BUTTON").IsEnabled());
    page.DoubleClick({10, 30});  // of another version
    EXPECT_EQ(joined, 0);
    page.DoubleClick({10, 18});
    EXPECT_EQ(joined, 42);

    page.Click({10, 210});
    EXPECT_EQ(page.Get<_StaticWnd>("GLB_INFO_SERVER").GetText(), "alpha: 9999, 100%\nNess%n");
    EXPECT_EQ(Cells(page.Get<_TableWnd>("GLB_INFO_PLAYER"), 0), "ann bob ");
    EXPECT_FALSE(page.Get("GLB_TABLE").IsVisible());

    // The list is loaded anew while its rows are still to be seen.
    const_cast<ServerList&>(page->GetServerList()) = {};
    page->Broadcast(MenuNotice::kServersCleared);
    page.Click({10, 210});
    page.DoubleClick({10, 18});
    EXPECT_EQ(joined, 42);
}

TEST(ServerTable, JoinsTheFirstChosenServerThatMayBeEntered) {
    std::string several = kTable;
    several.insert(several.find("</GLB_TABLE>"), "<ITEMS MULTISELECT></ITEMS>");
    PagePlayer page(several);
    Serve(page, kServers);
    const intptr_t& joined = HearJoins(page);
    page.Click({10, 30});  // of another version
    page.Click({10, 42});
    const _WindowAction join;
    page->Broadcast(MenuNotice::kJoinServer, {&join});
    EXPECT_EQ(joined, 44);
}

TEST(ServerTable, IsFilteredWhileOneTypes) {
    PagePlayer page(kTable + "<WINDOW TYPE=EDIT NAME=field>" + At(0, 400, 100, 420) +
                    "<ACTION TYPE=GLB_FILTER FIELD=0>servers</ACTION></WINDOW>");
    Serve(page, kServers);
    auto& table = page.Get<_TableWnd>("GLB_TABLE");
    page.Click({5, 405});
    page.Type("*a");
    EXPECT_TRUE(table.IsRowShown(0));
    EXPECT_FALSE(table.IsRowShown(3));

    auto& servers = page.Get<_GLBTableWnd>("servers");
    servers.ApplyFilter("NUM 1 >= 5|NUM 1 < 9|x|NUM");
    EXPECT_EQ(servers.SumPlayers(_GLBTableWnd::PlayerSum::kCapacity), 16);
}

TEST(Gopher, FiltersByAWalkThroughChoices) {
    const std::string item_size = At(0, 0, 200, 20);
    PagePlayer page("<WINDOW TYPE=GOPHER NAME=find>" + At(0, 0, 800, 300) + "<TARGET>servers</TARGET><GOPHER_BACK>" +
                    At(700, 280, 800, 300) +
                    "</GOPHER_BACK><FILTERS><CATEGORY><ITEM NAME=big TARGET=LEVEL1 "
                    "FILTER=\"NUM 1 > 3\" TABLE=servers>" +
                    item_size + "%PlayersFiltered of %PlayersCapacity</ITEM><ITEM NAME=few FILTER=\"NUM 1 < 4\">" +
                    item_size +
                    "few</ITEM></CATEGORY><CATEGORY LEVEL=LEVEL1><ITEM NAME=low TARGET="
                    "servers FILTER=\"NUM 1 < 9\">" +
                    item_size + "low</ITEM></CATEGORY></FILTERS>" + kTable + "</WINDOW>");
    Serve(page, kServers);
    auto& servers = page.Get<_GLBTableWnd>("servers");
    const auto shown = [&] { return servers.SumPlayers(_GLBTableWnd::PlayerSum::kPlaying); };
    const auto click = [&](const char* name) {
        const WndRect area = page.Get(name).ScreenRect();
        page.Click({area.left + 1, area.top + 1});
    };
    EXPECT_EQ(page.Get<_StaticWnd>("big").GetText(), "14 of 48");
    EXPECT_EQ(shown(), 17) << "counting must not filter";
    EXPECT_FALSE(servers.IsVisible());

    click("big");
    EXPECT_TRUE(page.Get("LEVEL1").IsVisible());
    click("low");
    EXPECT_TRUE(servers.IsVisible());
    EXPECT_EQ(shown(), 5);
    click("GOPHER_BACK_NAV");
    EXPECT_EQ(shown(), 14);
    EXPECT_TRUE(page.Get("LEVEL1").IsVisible());
    click("GOPHER_BACK_NAV");
    EXPECT_EQ(shown(), 17);
    EXPECT_TRUE(page.Get("LEVEL0").IsVisible());
    EXPECT_FALSE(page.Get("GOPHER_BACK_NAV").IsVisible());

    // An item that leads nowhere filters the tables that stand beside its level.
    servers.SetRect({0, 150, 800, 300});
    servers.Show();
    click("few");
    EXPECT_EQ(shown(), 3);
    EXPECT_TRUE(servers.IsVisible());
    EXPECT_TRUE(page.Get("LEVEL0").IsVisible());
}

TEST(LanList, AsksTheGameToSearchAndToJoinTheRightGame) {
    PagePlayer page("<WINDOW TYPE=LAN_LIST NAME=games>" + At(0, 0, 300, 100) + "<JOIN_BUTTON>" + At(0, 80, 50, 100) +
                    "</JOIN_BUTTON><SEARCH_BUTTON>" + At(60, 80, 110, 100) + "</SEARCH_BUTTON></WINDOW>");
    static std::string events;
    events.clear();
    page->AddHandler({}, {}, kAllEvents, [](WndCode code, const WndMsg& message, intptr_t) {
        const HostMsg& host = static_cast<const HostMsg&>(message);
        events += text_Format("%d", {static_cast<int>(code)}).append(host.text).append(host.id).append(" ");
    });
    page->SetLanSessions({{"zulu", "1"}, {"alpha", "2"}});
    page.Click({10, 90});
    EXPECT_EQ(events, "") << "nothing to join yet";
    page.Click({70, 90});
    page.Click({150, 5});
    page.Click({10, 90});
    EXPECT_EQ(events, "13 12alpha2 ");
    page->SetLanSessions({});
    page.Click({10, 90});
    EXPECT_EQ(events, "13 12alpha2 ");
    page.Get<_ListWnd>("games").AddItem("the page's own", -1);
    page.Click({150, 5});
    page.Click({10, 90});
    EXPECT_EQ(events, "13 12alpha2 ");
}

}  // namespace
