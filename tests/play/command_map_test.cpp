// What friends can do for each other in a game of whole programs: the command map with its squads, orders and
// waypoints, a medic, a vehicle that is called for; and one who goes over to the other side.
#include <gmock/gmock.h>

#include "browser/controls/list.h"
#include "browser/controls/table.h"
#include "code/ammo/ammo_counts.h"
#include "code/avatars/charattr.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/lifetime.h"
#include "code/objects/search.h"
#include "code/weapons/weapondef.h"
#include "hud/context.h"
#include "hud/instruments/message_lines.h"
#include "hud/map/marker_tables.h"
#include "menus/command_map/waypoints.h"
#include "menus/menu.h"
#include "netgame/client.h"
#include "netgame/messages/to_host.h"
#include "netgame/player_list.h"
#include "server/players.h"
#include "server/players/squads.h"
#include "server/settings.h"
#include "session/console.h"
#include "session/game_record.h"
#include "session/input/input_frame.h"
#include "session/messages.h"
#include "session/session.h"
#include "settings/game_cfg.h"
#include "settings/profile.h"
#include "tests/support/bare_player.h"
#include "tests/support/network_game.h"
#include "weapons/local_player.h"
#include "weapons/player/weapon_choice.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

constexpr std::string_view kCamp = R"(
name "The Camp"
game team_deathmatch
terrain isle1
weapon WPN_CARBINE
weapon WPN_MEDPACK
start 262 -770
start 282 -700 side 2
place "Motor Pool" 262 -750 heading 0 key 30
place "Gun Post" 300 -760 heading 0 key 31)";

constexpr int kAnn = 0, kBen = 1;  // their numbers

JoinRecord Rifleman() {
    JoinRecord record = {.player_name = "Ben", .wanted_team = 1};
    for (SideChoice& side : record.sides) side.char_class = kClassRifleman;
    return record;
}

void SettingsOfAMedic() {
    GameCfg.mpattrib |= static_cast<int32_t>(GameAttribute::kTeamChange);
    GameCfg.mpvoting = 1;
    GameCfg.mpvoting_min_players = 3;
    for (SideLoadouts& side : profile_ActiveLoadouts().sides) side.char_class = kClassMedic;
}

// Ann hosts; Ben is on her side.
struct Friends : GameOfTwo {
    Friends() : GameOfTwo({.mission = kCamp, .guest = Rifleman(), .settings = SettingsOfAMedic}) {}

    OtherMachine& ann = host;
    ScriptedPlayer& ben = player;
};

bool OpenMap(ScriptedPlayer& player) {
    input_QueueAction({kActionCommandMap});
    const auto is_open = [] {
        const auto* close = menu_Find<_Window>("CMAP", "OK");
        return close && close->IsActive();
    };
    return player.WaitUntil(is_open, Seconds(2));
}

int RowOf(const char* table, int player) {
    const auto* window = menu_Find<_TableWnd>("CMAP", table);
    for (int row = 0; window && row < window->GetRowCount(); ++row) {
        if (window->GetRowValue(row) == player) return row;
    }
    return -1;
}

bool Choose(ScriptedPlayer& player, const char* combo, int item) {
    _ListWnd* list = menu_ListOf("CMAP", combo);
    return list && player.ClickWindow(combo) && player.ClickWindow(*list, item);
}

std::vector<std::string> WaypointsHere() {
    std::vector<std::string> names;
    for (const DCB& waypoint : dcb_Objects(PoolId::kWaypoints)) names.emplace_back(waypoint.name.view());
    return names;
}

std::vector<std::string> Orders() { return {HudOrders[0].c_str(), HudOrders[1].c_str()}; }

const ClientPlayerEntry& Entry(int player) { return client_PlayerList[player]; }

}  // namespace

PLAY(CommandMap, ALeadersOrdersGoCodesAndWaypointsReachHisSquad) {
    Friends game;
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    ScriptedPlayer& ben = game.ben;

    // She takes Ben into her squad, and puts him into team B.
    ASSERT_TRUE(game.ann.Do([](ScriptedPlayer& there) {
        return OpenMap(there) && there.ClickWindow("RADIO_TAB_TEAM") &&
               there.ClickCell("TEAMLIST", RowOf("TEAMLIST", kBen), 0);
    }));
    ASSERT_TRUE(ben.WaitUntil([] { return Entry(kBen).leader == kAnn; }, Seconds(2)));
    ASSERT_TRUE(game.ann.Do([](ScriptedPlayer& there) {
        there.Wait(4);
        there.Picture("squads");
        return there.ClickWindow("ADDTO_FIRETEAM_B");
    }));
    ASSERT_TRUE(ben.WaitUntil([] { return Entry(kBen).fire_team == 2; }, Seconds(2)));

    // To his team, then to him alone, which is taken back.
    ASSERT_TRUE(game.ann.Do([](ScriptedPlayer& there) {
        return there.ClickWindow("RADIO_TAB_ORDERS") && Choose(there, "COMMAND_ORDER", 1) &&
               there.ClickWindow("NEW_ORDER") && Choose(there, "GROUP", 1) && Choose(there, "WAITFOR", 4) &&
               there.ClickWindow("NEW_ORDER");
    }));
    ben.Wait(8);
    const std::string ann(Entry(kAnn).name.view()), to_team = ann + ": Team B-Attack-My position";
    EXPECT_THAT(Orders(), ElementsAre(ann + ": Ben-Attack-My position-On XRAY", to_team));
    ben.Picture("ordered");
    ASSERT_TRUE(game.ann.Do([](ScriptedPlayer& there) {
        there.Picture("orders");
        return there.ClickCell("CURRENT_ORDERS", 1, 0) && there.ClickWindow("GOCODE_XRAY");
    }));
    ben.Wait(8);
    EXPECT_THAT(Orders(), ElementsAre("", to_team));
    EXPECT_EQ(ChatLines.history[0].text.view(), "Go code XRAY");

    // A waypoint, which goes again. She looks up from the map before she sets it.
    ASSERT_TRUE(game.ann.Do([](ScriptedPlayer& there) {
        if (!there.ClickWindow("RADIO_TAB_MAP") || !there.ClickWindow("CREATE_WAYPOINTS") || !there.ClickWindow("OK") ||
            !OpenMap(there) || !there.ClickWindow("MAP"))
            return false;
        there.Wait(4);
        there.Picture("naming_a_waypoint");
        there.Type("Depot");
        return there.ClickWindow("WPNAME_OK");
    }));
    ben.Wait(8);
    EXPECT_THAT(WaypointsHere(), ElementsAre("Depot"));

    // He hears of it all when he has come into the mission later than she.
    for (DCB& waypoint : dcb_Objects(PoolId::kWaypoints)) dcb_Free(&waypoint);
    hud_SetOrder(1, "");
    game.ann.Do([](ScriptedPlayer&) { server_TellPlans(*server_FindPlayerByNumber(kBen)); });
    ben.Wait(8);
    EXPECT_THAT(WaypointsHere(), ElementsAre("Depot"));
    EXPECT_THAT(Orders(), ElementsAre("", to_team));
    ASSERT_TRUE(OpenMap(ben));
    ben.Wait(8);
    ben.Picture("friends_waypoint");
    ASSERT_TRUE(game.ann.Do([](ScriptedPlayer& there) { return there.ClickWindow("CLEAR_WAYPOINTS"); }));
    ben.Wait(8);
    EXPECT_THAT(WaypointsHere(), ElementsAre());

    // He has had enough of her.
    ASSERT_TRUE(ben.ClickWindow("RADIO_TAB_TEAM") && ben.ClickCell("TEAMLIST", RowOf("TEAMLIST", kBen), 1));
    ben.Wait(8);
    EXPECT_EQ(Entry(kBen).leader, kNoLeader);
    EXPECT_EQ(game.ann.Do([](ScriptedPlayer&) { return server_FindPlayerByNumber(kBen)->leader; }), kNoLeader);

    // When he comes back she sees all that he has planned meanwhile.
    for (size_t i = 0; i < kMostUserWaypoints; ++i) {
        EXPECT_TRUE(waypoints_Place(Metres(262 + 4 * i, 0).x, Metres(0, -700).y, "Well"));
        ben.Wait(Seconds(1));
    }
    net_SendToHost(ClientJoinFireteam{.player_no = kAnn});
    ben.Wait(Seconds(1));
    EXPECT_EQ(game.ann.Do([](ScriptedPlayer&) { return WaypointsHere().size(); }), kMostUserWaypoints);
}

PLAY(CommandMap, TellsOfThePlayersAndTheRulesAndCarriesTheChat) {
    Friends game;
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    ScriptedPlayer& ben = game.ben;
    ASSERT_TRUE(OpenMap(ben));
    ben.Wait(8);
    ben.Picture("map");
    ASSERT_TRUE(ben.ClickWindow("RADIO_TAB_RULES"));
    ben.Wait(4);
    ben.Picture("rules");
    EXPECT_THAT(menu_GetText("CMAP", "RULELIST"), HasSubstr("The Camp"));

    ASSERT_TRUE(ben.ClickWindow("CHAT_TEXT"));
    for (const char* line : {"over here", "come on"}) {  // the field keeps the keys
        ben.Type(line);
        ASSERT_TRUE(ben.ClickWindow("CHAT_TEAM"));
        ben.Wait(Seconds(1));
        EXPECT_THAT(game.ann.Do([](ScriptedPlayer&) { return ChatLines.history[0].text; }).c_str(), HasSubstr(line));
    }

    // From now on he does not want to read her.
    ASSERT_TRUE(ben.ClickWindow("RADIO_TAB_PLAYERS") && ben.ClickCell("PLAYERLIST", RowOf("PLAYERLIST", kAnn), 2));
    ben.Wait(4);
    ben.Picture("players");
    const uint32_t lines = ChatLines.texts;
    game.ann.Do(
        [](ScriptedPlayer&) { net_SendToHost(ClientChat{.channel = ChatChannel::kAll, .text = AsFixedText{"yes?"}}); });
    ben.Wait(Seconds(1));
    EXPECT_EQ(ChatLines.texts, lines);
    constexpr auto call = [](ScriptedPlayer&) { net_SendToHost(ClientRadioSpot{.entry = 1}); };
    game.ann.Do(call);
    ben.Wait(Seconds(1));
    const uint32_t called = ChatLines.texts;
    EXPECT_GT(called, lines) << "he still wants her voice";
    ASSERT_TRUE(ben.ClickCell("PLAYERLIST", RowOf("PLAYERLIST", kAnn), 3));
    game.ann.Do(call);
    ben.Wait(Seconds(1));
    EXPECT_EQ(ChatLines.texts, called);
}

// Two of three name Mallory, who has a vote of his own by his address. Then Ann, who hosts, has had enough of Ben too.
PLAY(CommandMap, ThePlayersVoteOneOutAndTheHostBarsAnother) {
    Friends game;
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    ScriptedPlayer& ben = game.ben;
    BarePlayer mallory({kPlLoopback, game.port}, {.player_name = "Mallory"}, kPlLoopback + 1);
    const auto wait_for_mallory = [&](auto condition) {
        return ben.WaitUntil([&] { return mallory.Pump(), condition(); }, Seconds(20), 2);
    };
    ASSERT_TRUE(wait_for_mallory([&] { return mallory.IsPlaying(); }));

    constexpr auto vote = [](ScriptedPlayer& player) {
        return OpenMap(player) && player.ClickWindow("RADIO_TAB_PLAYERS") &&
               player.ClickCell("PLAYERLIST", RowOf("PLAYERLIST", 2), 4);
    };
    ASSERT_TRUE(vote(ben));
    ben.Wait(Seconds(1));
    ben.Picture("voting");
    mallory.Pump();
    EXPECT_TRUE(mallory.IsOpen());
    EXPECT_EQ(game.ann.Do([](ScriptedPlayer&) { return ChatLines.history[0].text; }).view(),
              "Ben wants Mallory to leave: 1 of 2 votes");
    const auto mark = [] {
        return menu_Find<_TableWnd>("CMAP", "PLAYERLIST")->GetCell(RowOf("PLAYERLIST", 2), 4)->text;
    };
    EXPECT_EQ(mark(), "1");
    ASSERT_TRUE(ben.ClickCell("PLAYERLIST", RowOf("PLAYERLIST", 2), 4));
    EXPECT_EQ(mark(), "0") << "he cannot take it back";
    ASSERT_TRUE(game.ann.Do(vote));
    EXPECT_TRUE(wait_for_mallory([&] { return !mallory.IsOpen(); }));
    EXPECT_TRUE(ben.WaitUntil([] { return !client_EntryAt(2); }, Seconds(2)));
    EXPECT_EQ(Entry(kAnn).soldier->team, 1) << "she is still a friend on his machine";

    game.ann.Do([](ScriptedPlayer&) { game_ConsoleInput("ban 1"); });
    EXPECT_TRUE(ben.WaitUntil([&] { return ben.IsInMenu(); }, Seconds(5)));
    EXPECT_EQ(game.ann.Do([](ScriptedPlayer&) { return static_cast<int>(server_Players().size()); }), 1);
    ben.Wait(8);
    ben.Picture("barred");
}

PLAY(Friends, AMedicBringsAFallenPlayerBack) {
    Friends game;
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    ScriptedPlayer& ben = game.ben;
    game.ann.Do([](ScriptedPlayer&) { server_FindPlayerByNumber(kBen)->soldier->hit_points = 0; });
    ASSERT_TRUE(ben.WaitUntil([&] { return ben.Soldier().flags.Has(DcbFlag::kDead); }, Seconds(2)));
    ben.Wait(Seconds(3));
    EXPECT_TRUE(Entry(kBen).calls_medic);
    EXPECT_NEAR(Entry(kBen).revive_seconds, 57, 1);

    const FixVec3 fallen = ben.Soldier().loc.pos;
    ASSERT_TRUE(game.ann.Do([](ScriptedPlayer& there, FixVec3 place) { return there.WalkTo(place, 0.4); }, fallen));
    game.ann.Do(
        [](ScriptedPlayer& there, FixVec3 place) {
            player_SelectSlot((*LocalPlayer.slots)[wpn_FindByName("WPN_MEDPACK")->SlotNumber()]);
            there.Wait(Seconds(2));
            there.AimAt(place);
            there.Picture("medic");
            there.Click();
            there.Wait(Seconds(2));
        },
        fallen);
    EXPECT_TRUE(ben.WaitUntil([&] { return !ben.Soldier().flags.Has(DcbFlag::kDead); }, Seconds(2)));
    ben.Wait(Seconds(2));
    EXPECT_LT(std::abs(ben.Soldier().loc.pos.x - fallen.x), kFixOne);
    const int loaded = inv_LoadedRounds(*ben.Soldier().cur_slot, ben.Soldier());
    ben.Click();
    ben.Wait(Seconds(1));
    EXPECT_LT(inv_LoadedRounds(*ben.Soldier().cur_slot, ben.Soldier()), loaded);
}

PLAY(Friends, OneGoesOverToTheOtherSideForHisNextLife) {
    Friends game;
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    ScriptedPlayer& ben = game.ben;
    const auto team_there = [](ScriptedPlayer&) { return server_FindPlayerByNumber(kBen)->soldier->team; };
    net_SendToHost(ClientChangeTeam{});  // while he fights
    ben.Wait(8);
    EXPECT_EQ(game.ann.Do(team_there), 1);

    game.ann.Do([](ScriptedPlayer&) { server_FindPlayerByNumber(kBen)->soldier->hit_points = 0; });
    ASSERT_TRUE(ben.WaitUntil([&] { return ben.Soldier().flags.Has(DcbFlag::kDead); }, Seconds(2)));
    const auto gun_is_on_map = [] { return hud_FindMarker(*dcb_FindByKey(31)) != nullptr; };
    ben.Wait(Seconds(5));
    EXPECT_TRUE(ben.ClickWindow("SWAP_TEAMS"));
    EXPECT_FALSE(gun_is_on_map()) << "what his old side knows has gone from his map";
    ben.Wait(Seconds(7));
    EXPECT_EQ(ben.Soldier().team, 2);
    EXPECT_EQ(HudContext.team, 2) << "his map names his new comrades";
    net_SendToHost(ClientRespawn{.point = kSpawnAtHome});
    ASSERT_TRUE(ben.WaitUntil([&] { return LocalPlayer.dcb && !ben.Soldier().flags.Has(DcbFlag::kDead); }, Seconds(4)));
    ben.Wait(Seconds(1));
    EXPECT_LT(std::hypot(ben.Soldier().loc.pos.x - Metres(282, -700).x, ben.Soldier().loc.pos.y - Metres(282, -700).y),
              8 * kFixOne);
    EXPECT_EQ(ben.Soldier().team, 2);
    EXPECT_EQ(game.ann.Do(team_there), 2);
    ben.Picture("on_the_other_side");
    const FixVec3 start = ben.Soldier().loc.pos;
    EXPECT_TRUE(ben.WalkTo(start + Metres(0, 4), 1));
    EXPECT_NE(player_HeldWeapon(), nullptr);

    // He would like to go back soon, which this host does not allow.
    game.ann.Do([](ScriptedPlayer&) {
        ServerSettings.mpchangeteam = 1;
        server_FindPlayerByNumber(kBen)->soldier->hit_points = 0;
    });
    ASSERT_TRUE(ben.WaitUntil([&] { return ben.Soldier().flags.Has(DcbFlag::kDead); }, Seconds(7)));
    net_SendToHost(ClientChangeTeam{});
    ben.Wait(Seconds(0.5));
    EXPECT_EQ(game.ann.Do(team_there), 2);
    EXPECT_THAT(ChatLines.history[0].text.c_str(), HasSubstr("You may change sides again in "));
}

PLAY(Friends, AVehicleComesWhenItIsCalledFor) {
    Friends game;
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    ScriptedPlayer& ben = game.ben;
    const auto vehicles = [](ScriptedPlayer&) {
        int count = 0;
        for (const VehicleDcb& thing : dcb_Vehicles()) count += thing.def && dcb_IsVehicle(thing);
        return count;
    };
    ASSERT_EQ(vehicles(ben), 0);
    ASSERT_TRUE(ben.OpenMotorPool(Metres(262, -750)));
    ben.Picture("motor_pool");
    ASSERT_TRUE(ben.CallVehicle());
    ben.Wait(Seconds(1));
    ben.Picture("vehicle_has_come");
    EXPECT_EQ(std::pair(vehicles(ben), game.ann.Do(vehicles)), std::pair(1, 1));
}
