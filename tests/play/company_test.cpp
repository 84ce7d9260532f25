// What a player sees, reads and hears of the others in a game over the network.
#include <gmock/gmock.h>

#include "browser/controls/list.h"
#include "browser/controls/spin_list.h"
#include "code/ammo/ammo_counts.h"
#include "code/ammo/ammo_effects.h"
#include "code/ammo/ammodef.h"
#include "code/dcb_pool.h"
#include "code/objects/hit_points.h"
#include "code/objects/mission_actions.h"
#include "code/objects/search.h"
#include "code/weapons/weapondef.h"
#include "core/switches.h"
#include "effects/weather.h"
#include "hud/kill_list.h"
#include "hud/markers.h"
#include "hud/marks/name_tags.h"
#include "hud/message_list.h"
#include "menus/in_game_menu.h"
#include "menus/menu.h"
#include "mission/events/events.h"
#include "mission/script/wac.h"
#include "netgame/client.h"
#include "netgame/line_quality.h"
#include "netgame/messages/to_host.h"
#include "netgame/net_game.h"
#include "netgame/player_list.h"
#include "render/lights/lights.h"
#include "server/host.h"
#include "server/players.h"
#include "server/players/player_life.h"
#include "server/settings.h"
#include "session/messages.h"
#include "session/overlays.h"
#include "session/score/game_summary.h"
#include "session/session.h"
#include "settings/game_cfg.h"
#include "settings/loadout_text.h"
#include "settings/profile.h"
#include "terrain/sky/env_def.h"
#include "tests/support/mission_text.h"
#include "tests/support/network_game.h"
#include "weapons/local_player.h"
#include "weapons/player/weapon_choice.h"

namespace {

using testing::EndsWith;

constexpr std::string_view kShore = R"(
name "The Shore"
game team_deathmatch
terrain isle1
weapon WPN_CARBINE
weapon WPN_PISTOL
location "The jetty" 262 -750 radius 15
start 262 -770
start 262 -750 side 2)";

// With an armoury and a motor pool beside the second side's start.
constexpr std::string_view kStores = R"(
name "The Stores"
game team_deathmatch
terrain isle1
weapon WPN_CARBINE
start 262 -790
start 262 -764 side 2
place Armoury 253 -764 heading 90
place "Motor Pool" 266 -750 heading 0)";

constexpr int kKills = static_cast<int>(ScoreField::kEnemyKills), kDeaths = static_cast<int>(ScoreField::kDeaths);

constexpr std::string_view kRelief = R"(
name "The Relief"
game coop
terrain isle1
weapon WPN_CARBINE
start 262 -770
start 262 -750
place "Guard Rifleman" 262 -700 heading 180 side 2 key 30 blind
objective farm "Take the farm back" "The farm is ours again."
objective jetty "Hold the jetty" "The jetty is held."
when always do show jetty, achieve jetty, lights 1 off
marker barn 262 -690 effect Effect_WreckFire
when always after 5 do show farm, say "The farm is ahead.", start effect barn, lights 2 off)";

struct Game : GameOfTwo {
    explicit Game(Visit visit = {}) : GameOfTwo(WithShore(visit)) {}

    static Visit WithShore(Visit visit) {
        if (visit.mission.empty()) visit.mission = kShore;
        visit.knows_mission = true;
        return visit;
    }
};

constexpr auto kLastChatLine = [](ScriptedPlayer&) { return ChatLines.history[0].text; };
constexpr auto kLastNews = [](ScriptedPlayer&) { return ConsoleLines.history[0].text; };
constexpr auto kGuestsRounds = [](ScriptedPlayer&) { return inv_ArmsOf(*client_PlayerList[1].soldier)->class_counts; };
constexpr auto kScore = [](ScriptedPlayer&, int player, int field) {
    return client_PlayerList[player].ScoreIn(static_cast<size_t>(field));
};

PLAY(InCompany, EverybodyReadsWhoHasKilledWhomAndWhatEachHasDone) {
    Game game;
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    ASSERT_TRUE(game.player.ShootDead(*client_PlayerList[0].soldier));
    game.player.Wait(Seconds(3));
    EXPECT_THAT(std::string(ConsoleLines.history[0].text.view()), testing::StartsWith("Ben "));
    EXPECT_EQ(game.host.Do(kLastNews).view(), ConsoleLines.history[0].text.view());
    EXPECT_EQ(std::pair(kScore(game.player, 1, kKills), kScore(game.player, 0, kDeaths)), std::pair(1, 1));
    EXPECT_EQ(std::pair(game.host.Do(kScore, 1, kKills), game.host.Do(kScore, 0, kDeaths)), std::pair(1, 1));

    game.player.Press(kKeyTab);
    EXPECT_TRUE(ClientSession.kill_list_shown);
    game.player.Wait(4);
    game.Pictures("scores");
    OverlayState.advanced_statistics = true;
    game.player.Wait(4);
    game.player.Picture("guest_every_score");
    game.player.Press(kKeyTab);
    EXPECT_FALSE(ClientSession.kill_list_shown);
}

PLAY(InCompany, ATeamReadsWhereItsSpeakerStands) {
    Game game;
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    net_SendToHost(ClientChat{.channel = ChatChannel::kTeam, .text = AsFixedText{"here"}});
    game.player.Wait(Seconds(0.5));
    EXPECT_EQ(ChatLines.history[0].text.view(), "Ben (The jetty): here");
    EXPECT_THAT(std::string(game.host.Do(kLastChatLine).view()), testing::Not(EndsWith("here")));

    // What the server says rings, and its debug messages keep to themselves.
    game.host.Do([](ScriptedPlayer&) {
        for (const auto& [channel, text] :
             {std::pair(ChatChannel::kServer, "The gate\a opens"), {ChatChannel::kDebug, "checked"}})
            net_SendMessage(kToOthers,
                            ServerText{.sender = kServerSender, .channel = channel, .text = AsFixedText{text}});
        net_SendMessage(kToOthers, ServerTextCommand{.line = AsFixedText{"SETCEASEFIRE 1"}});
    });
    game.player.Wait(Seconds(0.5));
    EXPECT_EQ(ChatLines.history[0].text.view(), "The gate opens");
    EXPECT_STREQ(ClientDebugMessages.lines[0].text, "checked");
    EXPECT_TRUE(MissionRun.cease_fire);
}

PLAY(InCompany, NobodyMovesOrFiresBeforeTheStart) {
    Game game({.settings = [] { GameCfg.startdelay = 20, GameCfg.mp_NoWeaponRecoil = 1; }});
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    EXPECT_TRUE(GameRecord.realism.no_weapon_recoil);  // the host's word holds for all
    EXPECT_GT(ClientSession.start_countdown, 0);
    EXPECT_LT(ClientSession.start_countdown, 20);
    const FixVec3 start = game.player.Soldier().loc.pos;
    const auto rounds = [&] { return inv_LoadedRounds(*player_HeldSlot(), game.player.Soldier()); };
    const int full = rounds();
    game.player.Hold('W');
    game.player.Click();
    game.player.Wait(Seconds(1));
    EXPECT_EQ(game.player.Soldier().loc.pos, start);
    EXPECT_EQ(rounds(), full);
    game.Pictures("countdown");
    ASSERT_TRUE(game.player.WaitUntil([] { return ClientSession.start_countdown == 0; }, Seconds(20)));
    game.player.Wait(Seconds(1));
    EXPECT_NE(game.player.Soldier().loc.pos, start);
}

PLAY(InCompany, ANewcomerChoosesHisClassAndWeaponsBeforeHeAppears) {
    Game game({.settings = [] { GameCfg.choosespawnonbegin = 1; }});
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    ScriptedPlayer& player = game.player;
    ASSERT_TRUE(ClientSession.choosing && OverlayState.pages.weapon);
    const auto is_hidden = [](ScriptedPlayer&) {
        return server_FindPlayerByNumber(1)->soldier->flags.Has(DcbFlag::kHidden);
    };
    EXPECT_TRUE(game.host.Do(is_hidden));
    game.Pictures("choosing");
    const auto* classes = menu_Find<_SpinListWnd>({}, "PLAYER_CLASS");
    const int before = classes->GetSelectedValue();
    ASSERT_TRUE(player.ClickWindow("SPINLISTWND_UP"));  // the arrow beside the class
    const int chosen = classes->GetSelectedValue();
    ASSERT_NE(chosen, before);
    player.Picture("guest_other_class");
    ASSERT_TRUE(player.ClickWindow("ACCEPT"));
    player.Wait(Seconds(0.5));
    EXPECT_TRUE(OverlayState.pages.death);
    player.Picture("guest_where_to_appear");
    player.Press(kKeySpace);
    ASSERT_TRUE(player.WaitUntil([] { return !ClientSession.choosing; }, Seconds(2)));
    player.Wait(Seconds(1));
    EXPECT_FALSE(game.host.Do(is_hidden));
    EXPECT_NE(player_HeldWeapon(), nullptr);
    EXPECT_EQ(player.Soldier().char_class, chosen);
    EXPECT_EQ(game.host.Do([](ScriptedPlayer&) { return server_FindPlayerByNumber(1)->soldier->char_class; }), chosen);
    game.Pictures("has_chosen");
}

// The host refuses a choice while his armoury is closed. A guest who is refused keeps what he has.
PLAY(InCompany, AnArmouryServesAGuestOnceInAWhileAndNeverDisarmsHim) {
    Game game({.mission = kStores});
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    ScriptedPlayer& player = game.player;
    EXPECT_EQ(player_HeldWeapon()->name.view(), "WPN_AK47AUTO") << "his profile's choice for the second side";
    const LoadoutItem with_one_belt[] = {{"WPN_PKM", 1}};
    profile_ActiveLoadouts().sides[1].ListOf(kClassGunner) = loadout_Write(with_one_belt);
    profile_SelectSideLoadout();
    ASSERT_TRUE(player.WalkTo(Metres(254.6, -764), 0.5));
    player.Wait(Seconds(1));
    player.Press('G');
    ASSERT_TRUE(player.WaitUntil(menu_IsOpenInGame, Seconds(2)));
    ASSERT_TRUE(player.ClickWindow("SPINLISTWND_DOWN") && player.ClickWindow("ACCEPT"));
    player.Wait(Seconds(2));
    EXPECT_NE(player_HeldWeapon(), nullptr);
    EXPECT_EQ(player.Soldier().char_class, kClassGunner);
    EXPECT_EQ(player.Soldier().hit_points, dcb_GetMaxHitPoints(player.Soldier())) << "he bears more, and is unhurt";
    EXPECT_EQ(kGuestsRounds(player), game.host.Do(kGuestsRounds)) << "or he goes on to fire blanks";

    player.Press('G');
    player.Wait(Seconds(1));
    player.Picture("guest_at_closed_armoury");
    EXPECT_FALSE(menu_IsOpenInGame());
    if (!menu_IsOpenInGame()) client_OpenWeaponMenu();  // as one who had it open when it closed
    player.Wait(4);
    ASSERT_TRUE(player.ClickWindow("ACCEPT"));
    player.Wait(Seconds(2));
    player.Picture("guest_refused");
    EXPECT_NE(player_HeldWeapon(), nullptr);
}

PLAY(InCompany, AGuestsParachuteIsShownToHimAndOpensForBoth) {
    Game game;
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    ScriptedPlayer& player = game.player;
    game.host.Do([](ScriptedPlayer&) {
        SrvPlayer& guest = *server_FindPlayerByNumber(1);
        guest.loadout = loadout_Write(std::array{LoadoutItem{"WPN_CARBINE"}, LoadoutItem{"WPN_PARACHUTE"}});
        server_RefreshLoadout(guest);
    });
    player.Wait(Seconds(0.5));
    EXPECT_TRUE(player.Soldier().flags2.Has(DcbFlag2::kHasParachute));

    player.Soldier().loc.pos.z += 60 * kFixOne;
    game.host.Do([](ScriptedPlayer&) { server_FindPlayerByNumber(1)->soldier->loc.pos.z += 60 * kFixOne; });
    const auto hangs = [](ScriptedPlayer&) { return client_PlayerList[1].soldier->flags.Has(DcbFlag::kParachuteOpen); };
    ASSERT_TRUE(player.WaitUntil([&] { return hangs(player); }, Seconds(4)));
    player.Wait(Seconds(0.5));
    EXPECT_TRUE(game.host.Do(hangs));
    game.Pictures("parachute");
    ASSERT_TRUE(player.WaitUntil([&] { return !hangs(player); }, Seconds(20)));
    EXPECT_GT(player.Soldier().hit_points, 0);
}

PLAY(InCompany, AGuestCallsForATruckAndFindsItsGun) {
    Game game({.mission = kStores});
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    ScriptedPlayer& player = game.player;
    ASSERT_TRUE(player.OpenMotorPool(Metres(266, -750)));
    ASSERT_TRUE(player.CallVehicle(1));
    const auto gun = []() -> const DCB* {
        for (const DCB& object : dcb_Vehicles()) {
            if (object.parent && dcb_IsVehicle(*object.parent)) return &object;
        }
        return nullptr;
    };
    ASSERT_TRUE(player.WaitUntil(gun, Seconds(4)));
    player.AimAt(gun()->loc.pos);
    game.Pictures("truck");

    // Another has no room until it has been driven away.
    player.Press('G');
    ASSERT_TRUE(player.WaitUntil([] { return menu_ListOf({}, "ITEM_LIST")->GetItemCount() > 1; }, Seconds(4)));
    ASSERT_TRUE(player.ClickWindow("ACCEPT"));
    player.Wait(Seconds(1));
    EXPECT_THAT(std::string(kLastChatLine(player).view()), testing::HasSubstr("in the way"));
}

PLAY(InCompany, ACooperativeMissionGivesEverybodyItsOrders) {
    Game game({.mission = kRelief});
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    game.player.Wait(Seconds(8));
    std::vector<std::string> read;
    for (int line = 0; line < 3; ++line) read.emplace_back(ChatLines.history[line].text.view());
    EXPECT_THAT(read, testing::ElementsAre("Take the farm back", "New objective:", "The jetty is held."));
    EXPECT_EQ(game.host.Do(kLastChatLine).view(), "Take the farm back");
    for (const auto& news : {kLastNews(game.player), game.host.Do(kLastNews)})
        EXPECT_EQ(news.view(), "The farm is ahead.");
    // Also what was shown and done before he came.
    using Objectives = std::array<uint32_t, 2>;
    const auto objectives = [](ScriptedPlayer&) {
        return Objectives{MissionEvents.wins_shown, MissionEvents.wins_met};
    };
    EXPECT_EQ(objectives(game.player), (Objectives{0b110, 0b100}));
    EXPECT_EQ(game.host.Do(objectives), (Objectives{0b110, 0b100}));
    const auto burns = [](ScriptedPlayer&) {
        const DCB* marker = mission_FindEffectMarker(1);
        return marker && marker->effect;
    };
    EXPECT_TRUE(burns(game.player) && game.host.Do(burns));
    EXPECT_EQ(light_SwitchMask(), 0b1001);

    // A script's weather is everybody's, and so is its hour.
    game.host.Do([](ScriptedPlayer&) {
        wac_RunConsoleLine("snow 80 1 movefog 200 1");
        wac_RunConsoleLine("TOD 21:30");
        return true;
    });
    game.player.Wait(Seconds(6));
    const auto weather = [](ScriptedPlayer&) {
        return std::array{static_cast<int32_t>(weather_PrecipType), EnvDef.weather.current * 100 / kFixOne,
                          EnvDef.fog_distance.current / kFixOne, EnvDef.clock / kClockHour};
    };
    constexpr std::array kSnowyNight = {static_cast<int32_t>(Precipitation::kSnow), 79, 200, 21};
    EXPECT_EQ(game.host.Do(weather), kSnowyNight);
    EXPECT_EQ(weather(game.player), kSnowyNight);

    game.player.Press('O');
    game.player.Wait(4);
    game.Pictures("orders");
    game.player.Press('O');

    // A computer soldier fires without a weapon's record: guests saw his tracers, and neither flash nor shot.
    game.host.Do([](ScriptedPlayer&) {
        DCB& guard = *dcb_FindByKey(30);
        wpn_LaunchRound(guard.loc, &guard, ammo_FindByName("AMMO_762"));
        return true;
    });
    EXPECT_TRUE(game.player.WaitUntil([] { return dcb_FindByKey(30)->light != kNoLight; }, Seconds(2)));

    // An enemy whom he calls out is on everybody's map.
    net_SendToHost(ClientRadioSpot{.entry = 7});
    game.player.Wait(Seconds(0.5));
    const auto is_marked = [](ScriptedPlayer& player) {
        return hud_FindNearestTargetMarker(player.Soldier().loc.pos, 3, 2).has_value();
    };
    EXPECT_TRUE(is_marked(game.player) && game.host.Do(is_marked));
    game.Pictures("enemy_sighted");

    net_SendToHost(ClientRadioSpot{.entry = 6});
    game.player.Wait(Seconds(0.5));
    const auto wants_ride = [](ScriptedPlayer&) { return hud_WantsRide(*client_PlayerList[1].soldier); };
    EXPECT_TRUE(wants_ride(game.player) && game.host.Do(wants_ride));
    game.Pictures("wants_ride");

    game.player.Press('I');
    game.player.Wait(Seconds(0.5));
    EXPECT_TRUE(GameSummary.valid);
    for (const char* page : {"server_info", "scoring"}) {
        game.player.Picture(std::string("guest_") + page);
        game.player.Press(kKeyPageDown);
        game.player.Wait(4);
    }
}

PLAY(InCompany, ABadLineShowsAndIsSparedUntilItIsGoodAgain) {
    const LineQuality bad = {.lost_percent = 30, .delay_ms = 150};
    Game game({.line = &bad});
    ASSERT_TRUE(game.in) << net_ReportConnectError();
    game.player.Wait(Seconds(6));
    EXPECT_GE(net_OwnLine.level, 2u);
    EXPECT_GE(game.host.Do([](ScriptedPlayer&) { return server_FindPlayerByNumber(1)->line.level; }), 2u);
    game.Pictures("bad_line");
    game.line->quality = {};
    game.player.Wait(Seconds(10));
    EXPECT_LE(net_OwnLine.level, 1u);
}

}  // namespace
