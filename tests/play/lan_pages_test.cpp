// Two whole programs that find each other through their pages, and a server that nobody sits at.
#include <gmock/gmock.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <thread>

#include "browser/controls/list.h"
#include "browser/controls/spin_list.h"
#include "browser/controls/table.h"
#include "core/files/expansion.h"
#include "core/sys.h"
#include "core/text/text.h"
#include "hud/tips.h"
#include "menus/menu.h"
#include "netgame/net_game.h"
#include "netgame/player_list.h"
#include "netgame/sessions.h"
#include "platform/message.h"
#include "server/host.h"
#include "server/players.h"
#include "server/rules/rotation.h"
#include "server/settings.h"
#include "session/input/key_actions.h"
#include "session/input/mouse.h"
#include "session/overlays.h"
#include "session/session.h"
#include "session/session_info.h"
#include "session/spectator.h"
#include "settings/game_cfg.h"
#include "settings/mission_list.h"
#include "settings/profile.h"
#include "tarn/tarn_np_manager.h"
#include "tests/support/bare_player.h"
#include "tests/support/game_process.h"
#include "tests/support/other_machine.h"
#include "tools/archive_writer.h"

namespace {

// Other tests host at the same time.
std::string NameOf(int number) { return text_Format("Harbour %d", {number}); }

int ItemThatBegins(const char* window, std::string_view text) {
    const auto* list = menu_Find<_ListWnd>({}, window);
    for (int item = 0; list && item < list->GetItemCount(); ++item) {
        if (list->GetItemText(item).starts_with(text)) return item;
    }
    return -1;
}

// Before what stands there.
bool TypeInto(ScriptedPlayer& player, const char* edit, const std::string& text) {
    if (!player.ClickWindow(edit)) return false;
    player.Press(kKeyHome);
    player.Type(text);
    return true;
}

bool HostThroughThePages(ScriptedPlayer& player, int number) {
    player.Launch();
    if (!player.ClickWindow("MP") || !player.ClickWindow("HOST")) return false;
    player.Wait(2);
    EXPECT_FALSE(menu_Find<_Window>({}, "START_GAME")->IsActive());
    EXPECT_EQ(ItemThatBegins("MISSION_LIST", "Range One"), -1);  // for one player
    const int mission = ItemThatBegins("MISSION_LIST", "The Farm Gate");
    if (mission < 0 || !player.ClickWindow("MISSION_LIST", mission) || !player.ClickWindow("ADD_MISSIONS"))
        return false;
    EXPECT_TRUE(TypeInto(player, "GAME_NAME", NameOf(number)));
    EXPECT_TRUE(TypeInto(player, "SERVER_PASSWORD", "tide"));
    player.Wait(2);
    player.Picture("host_page");
    if (!player.ClickWindow("START_GAME")) return false;
    if (GameCfg.mpnumspectatorsmax != 0 && !player.ClickWindow("ACCEPT")) return false;  // he plays himself
    return player.WaitUntil([&] { return player.IsInMission(); }, Seconds(60));
}

// On the other machine one hosts; here the player stands before the list of games.
bool OneHostsAndOneLooksForGames(OtherMachine& host, ScriptedPlayer& guest, int number) {
    if (!host.Do([](ScriptedPlayer& there, int id) { return HostThroughThePages(there, id); }, number)) return false;
    guest.company = &host;
    guest.Launch();
    return guest.ClickWindow("MP");
}

bool FindGame(ScriptedPlayer& player, int number) {
    if (!player.ClickWindow("LAN_SEARCH")) return false;
    int game = -1;
    const auto is_found = [&] { return (game = ItemThatBegins("LAN_GAME_LIST", NameOf(number))) >= 0; };
    if (!player.WaitUntil(is_found, Seconds(20)) || !player.ClickWindow("LAN_GAME_LIST", game)) return false;
    player.Wait(2);
    player.Picture("lan_page");
    return player.ClickWindow("LAN_JOINGAME");
}

std::string Message() { return menu_GetText("PRE_GAME_MENU", "MESSAGES"); }

// The second click of two comes as a message of its own.
bool ClickTwice(ScriptedPlayer& player, const char* window, int item = -1) {
    if (!player.ClickWindow(window, item)) return false;
    pl_PostMessage({PlMessageId::kLeftDoubleClick, 0, MouseState.y * 0x10000 | MouseState.x});
    player.Wait(2);
    player.Release(Button::kLeft);
    player.Wait(2);
    return true;
}

std::vector<std::string> Rotation() {
    const auto* table = menu_Find<_TableWnd>({}, "SELECTED_MISSIONS");
    std::vector<std::string> titles;
    for (int row = 0; table && row < table->GetRowCount(); ++row)
        titles.emplace_back(table->GetCell(row, 0)->text.value_or(""));
    return titles;
}

PLAY(LanPages, TheRotationAndTheKindOfGameStayWhileThePageIsLeft) {
    ScriptedPlayer player;
    player.Launch();
    ASSERT_TRUE(player.ClickWindow("MP") && player.ClickWindow("HOST"));
    player.Wait(2);
    const auto* offered = menu_Find<_ListWnd>({}, "MISSION_LIST");
    const std::string first(offered->GetItemText(1)), second(offered->GetItemText(0));
    ASSERT_TRUE(ClickTwice(player, "MISSION_LIST", 1));
    ASSERT_TRUE(ClickTwice(player, "MISSION_LIST", 0));
    EXPECT_THAT(Rotation(), testing::ElementsAre(first, second));

    const auto kind = [] { return menu_Find<_SpinListWnd>({}, "GAME_TYPE")->GetSelectedText(); };
    ASSERT_TRUE(player.ClickWindow("GAME_TYPE"));
    player.Wait(2);
    const std::string chosen(kind());
    EXPECT_NE(chosen, "All");
    ASSERT_TRUE(player.ClickWindow("BACK") && player.ClickWindow("HOST"));
    player.Wait(2);
    player.Picture("host_missions");
    EXPECT_EQ(kind(), chosen);
    EXPECT_THAT(Rotation(), testing::ElementsAre(first, second));
    EXPECT_TRUE(menu_Find<_Window>({}, "START_GAME")->IsActive());
    ASSERT_TRUE(player.ClickWindow("RADIO_TAB_HOST_RULES"));
    player.Wait(2);
    player.Picture("host_rules");
}

// What breaks without it: he finds himself with somebody else's keys, kit and saved games.
PLAY(LanPages, WhoHasNoNameStaysWhoHeIs) {
    ScriptedPlayer player;
    player.Launch();
    GameCfg.player_index = 2;
    ASSERT_TRUE(player.ClickWindow("MP"));
    player.Wait(2);
    EXPECT_EQ(GameCfg.player_index, 2);
    EXPECT_EQ(menu_Find<_SpinListWnd>({}, "PLAYERCHOICE")->GetSelectedText(), "No name");
}

PLAY(LanPages, OneHostsAndAnotherFindsAndJoinsHim) {
    OtherMachine host;
    ScriptedPlayer guest;
    const int number = getpid();
    ASSERT_TRUE(OneHostsAndOneLooksForGames(host, guest, number));
    ASSERT_TRUE(FindGame(guest, number));

    // A wrong password is told, and leads back to the list.
    ASSERT_TRUE(TypeInto(guest, "GAME_PASSWORD", "ebb"));
    guest.Picture("password_question");
    ASSERT_TRUE(guest.ClickWindow("ACCEPT"));
    EXPECT_TRUE(guest.WaitUntil([] { return Message() == "Wrong game password"; }, Seconds(5))) << Message();
    guest.Picture("refused");
    ASSERT_TRUE(guest.ClickWindow("ABORT_CANCEL"));
    ASSERT_TRUE(guest.WaitUntil([&] { return guest.IsInMenu(); }, Seconds(2)));
    guest.Wait(4);
    EXPECT_EQ(Menu.browser->GetScreenName(), "LAN_MULTI_PLAYER");

    ASSERT_TRUE(FindGame(guest, number));
    guest.Wait(8);
    guest.TypeLine("tide");  // the question takes the keys by itself
    ASSERT_TRUE(guest.WaitUntil([&] { return guest.IsInMission(); }, Seconds(60), 4)) << Message();
    guest.Wait(Seconds(1));
    guest.Picture("in_the_game");
    EXPECT_EQ(host.Do([](ScriptedPlayer&) { return static_cast<int>(server_Players().size()); }), 2);
    EXPECT_EQ(SessionInfo.mission_name.view(), "The Farm Gate");
}

PLAY(LanPages, ASideAndTheSpectatorsHaveTheirPasswords) {
    OtherMachine host;
    const int number = getpid();
    ASSERT_TRUE(host.Do(
        [](ScriptedPlayer& there, int id) {
            there.Launch();
            GameCfg.mphostsidepassworda = "blue";
            GameCfg.mphostsidepasswordb = "'red'";  // "game.cfg" holds no other quotation marks
            GameCfg.mphostspectatorpassword = "look";
            GameCfg.mpnumspectatorsmax = -1;
            return HostThroughThePages(there, id);
        },
        number));
    ScriptedPlayer guest;
    guest.company = &host;
    guest.Launch();
    ASSERT_TRUE(guest.ClickWindow("MP"));

    const auto answer = [&](const char* edit, const std::string& text) {
        return TypeInto(guest, edit, text) && guest.ClickWindow("ACCEPT");
    };
    ASSERT_TRUE(FindGame(guest, number));
    ASSERT_TRUE(answer("GAME_PASSWORD", "tide"));
    ASSERT_TRUE(guest.ClickWindow("SPECTATE"));
    guest.Picture("spectate_question");
    ASSERT_TRUE(guest.ClickWindow("ACCEPT"));
    ASSERT_TRUE(answer("TEAM_PASSWORD", "'red'"));
    EXPECT_TRUE(guest.WaitUntil([] { return Message().starts_with("Wrong"); }, Seconds(5))) << Message();
    ASSERT_TRUE(guest.ClickWindow("ABORT_CANCEL"));
    ASSERT_TRUE(guest.WaitUntil([&] { return guest.IsInMenu(); }, Seconds(2)));
    guest.Wait(4);

    ASSERT_TRUE(FindGame(guest, number));
    ASSERT_TRUE(answer("GAME_PASSWORD", "tide"));
    ASSERT_TRUE(guest.ClickWindow("ACCEPT"));
    guest.Picture("side_question");
    ASSERT_TRUE(answer("TEAM_PASSWORD", "\"red\""));
    ASSERT_TRUE(guest.WaitUntil([&] { return guest.IsInMission(); }, Seconds(60), 4)) << Message();
    EXPECT_EQ(host.Do([](ScriptedPlayer&) { return int{server_FindPlayerByNumber(1)->team}; }), 2);
}

// The other machine, and a player without one.
struct HostAndWren : Company {
    explicit HostAndWren(OtherMachine& machine) : host(machine) {}
    void BeginTicks(int ticks) override { host.BeginTicks(ticks); }
    void EndTicks() override {
        host.EndTicks();
        if (wren) wren->Pump();
    }

    OtherMachine& host;
    std::unique_ptr<BarePlayer> wren;
};

PLAY(LanPages, AFullGameIsWatchedOrWaitedFor) {
    OtherMachine host;
    const int number = getpid();
    ASSERT_TRUE(host.Do(
        [](ScriptedPlayer& there, int id) {
            there.Launch();
            GameCfg.mpmaxplayers = 2;
            GameCfg.mpuselineupqueue = true;
            GameCfg.mplineupqueuesize = GameCfg.mpnumspectatorsmax = 1;
            GameCfg.mphostpuntplayerswithsamepcids = false;
            return HostThroughThePages(there, id);
        },
        number));
    const auto port = [](ScriptedPlayer&) { return NetGame.manager->Address().port; };
    HostAndWren company(host);
    ScriptedPlayer guest;
    guest.company = &company;
    guest.Launch();
    company.wren = std::make_unique<BarePlayer>(PlAddress{kPlLoopback, host.Do(port)},
                                                JoinRecord{.player_name = "Wren", .game_password = "tide"});
    ASSERT_TRUE(guest.WaitUntil([&] { return company.wren->IsPlaying(); }, Seconds(20)));

    // There is room for one who only looks on.
    const auto ask_for = [&](bool to_watch) {
        return FindGame(guest, number) && TypeInto(guest, "GAME_PASSWORD", "tide") && guest.ClickWindow("ACCEPT") &&
               (!to_watch || guest.ClickWindow("SPECTATE")) && guest.ClickWindow("ACCEPT");
    };
    ASSERT_TRUE(guest.ClickWindow("MP") && ask_for(true));
    ASSERT_TRUE(guest.WaitUntil([&] { return guest.IsInMission(); }, Seconds(60), 4)) << Message();
    guest.Wait(Seconds(1));
    guest.Picture("watching");
    EXPECT_TRUE(Spectator.on);
    EXPECT_TRUE(TipPanel.tip == Tip::kSpectator && TipPanel.ticks > 0) << "he is told his keys";
    EXPECT_TRUE(host.Do([](ScriptedPlayer&) { return server_FindPlayerByNumber(2)->spectating; }));

    // He would rather play, and has to wait until Wren goes.
    guest.Press(kKeyEscape);  // puts the tip away
    guest.Press(kKeyEscape);
    ASSERT_TRUE(guest.ClickWindow("ABORT") && guest.ClickWindow("CONFIRM_YES"));
    ASSERT_TRUE(guest.WaitUntil([&] { return guest.IsInMenu(); }, Seconds(5)));
    guest.Wait(8);
    ASSERT_TRUE(ask_for(false));
    const auto says = [](std::string_view text) { return Message().find(text) != std::string::npos; };
    ASSERT_TRUE(guest.WaitUntil([&] { return says("You are the next. Waiting for 00:00:03"); }, Seconds(8)))
        << Message();
    guest.Picture("queue");
    EXPECT_EQ(net_GetJoinProgress().stage, JoinStage::kQueued) << Message();
    EXPECT_FALSE(guest.IsInMission());
    company.wren->Leave();
    ASSERT_TRUE(guest.WaitUntil([&] { return guest.IsInMission(); }, Seconds(60), 4)) << Message();
    EXPECT_FALSE(Spectator.on);
}

PLAY(LanPages, WhoIsTurnedAwayReadsWhy) {
    OtherMachine host;
    ScriptedPlayer guest;
    const int number = getpid();
    ASSERT_TRUE(OneHostsAndOneLooksForGames(host, guest, number));
    struct {
        void (*set)(ScriptedPlayer& host);
        const char* reason;
    } const cases[] = {
        {[](ScriptedPlayer&) { Server.locked = true; }, "The host lets nobody in at present."},
        {[](ScriptedPlayer&) { sys_ExpansionFolder = "north"; },
         "The host plays with another expansion, or with another version of it."},
    };
    for (const auto& [set, reason] : cases) {
        host.Do([](ScriptedPlayer& there, void (*how)(ScriptedPlayer&)) { how(there); }, set);
        ASSERT_TRUE(FindGame(guest, number)) << reason;
        ASSERT_TRUE(TypeInto(guest, "GAME_PASSWORD", "tide") && guest.ClickWindow("ACCEPT"));
        EXPECT_TRUE(guest.WaitUntil([&] { return Message() == reason; }, Seconds(5))) << Message();
        ASSERT_TRUE(guest.ClickWindow("ABORT_CANCEL"));
        ASSERT_TRUE(guest.WaitUntil([&] { return guest.IsInMenu(); }, Seconds(2)));
        guest.Wait(4);
    }
}

void InstallExpansion(ScriptedPlayer& player) {
    player.Folder().Put("expansion/north/north.pff", EncodeArchive({{"north.txt", {'n'}}}));
}

// Both have the expansion, and only the host plays with it.
PLAY(LanPages, AGuestTakesUpHisHostsExpansionForOneGame) {
    OtherMachine host({.switches = "/exp north"});
    const int number = getpid();
    ASSERT_TRUE(host.Do(
        [](ScriptedPlayer& there, int id) {
            InstallExpansion(there);
            return HostThroughThePages(there, id);
        },
        number));
    ScriptedPlayer guest;
    InstallExpansion(guest);
    guest.company = &host;
    guest.Launch();
    ASSERT_EQ(sys_ExpansionFolder, "");
    std::ranges::find(profile_Active().bindings, int16_t{kActionReload}, &KeyBinding::code)->keys.key1 = 'J';
    ASSERT_TRUE(guest.ClickWindow("MP") && FindGame(guest, number));
    ASSERT_TRUE(TypeInto(guest, "GAME_PASSWORD", "tide") && guest.ClickWindow("ACCEPT"));
    ASSERT_TRUE(guest.WaitUntil([&] { return guest.IsInMission(); }, Seconds(60), 4)) << Message();
    EXPECT_EQ(sys_ExpansionFolder, "north");
    EXPECT_EQ(KeyActions[kActionReload].key1, 'J') << "his keys are the default ones";
    guest.Wait(Seconds(1));

    MissionState = MissionCode::kLeft;
    ASSERT_TRUE(guest.WaitUntil([&] { return guest.IsInMenu(); }, Seconds(5)));
    EXPECT_EQ(sys_ExpansionFolder, "");
}

// The server is the real program, in real time.
PLAY(LanPages, AServerWhoseTerminalGoesTellsItsGuestsAndLeavesTheSettingsAlone) {
    ScriptedPlayer guest({.switches = "/MANY"});
    const int number = getpid();
    const auto wait_until = [&](const std::function<bool()>& condition, int most_ticks = Seconds(60)) {
        constexpr std::chrono::milliseconds kTick(16);
        return guest.WaitUntil([&] { return std::this_thread::sleep_for(kTick), condition(); }, most_ticks);
    };
    // Other tests host at the same time.
    const std::string port = std::to_string(20000 + number % 10000);
    std::string settings = guest.Folder().Read("game.cfg") + "game_name = \"" + NameOf(number) + "\"\r\n";
    for (const char* key : {"mplanserverport", "mplanservertojoinport"})
        settings += text_Format("%smin = %s\r\n%smax = %s\r\n", {key, port, key, port});
    guest.Folder().Put("game.cfg", AsBytes(settings));
    GameProcess server({"/SERVEONLY", "/MANY"});
    ASSERT_TRUE(server.WaitUntilRunning()) << server.Output();
    guest.Launch();
    ASSERT_TRUE(guest.ClickWindow("MP") && guest.ClickWindow("LAN_SEARCH"));
    int game = -1;
    ASSERT_TRUE(wait_until([&] { return (game = ItemThatBegins("LAN_GAME_LIST", NameOf(number))) >= 0; }));
    ASSERT_TRUE(guest.ClickWindow("LAN_GAME_LIST", game) && guest.ClickWindow("LAN_JOINGAME"));
    ASSERT_TRUE(wait_until([&] { return guest.IsInMission(); })) << Message() << server.Output();

    wait_until([] { return false; }, Seconds(1));
    guest.Folder().PutText("game.cfg", "version = 26\n// for the next start\n");
    EXPECT_EQ(server.End(SIGHUP), 0) << server.Output();
    EXPECT_THAT(guest.Folder().Read("game.cfg"), testing::HasSubstr("for the next start"));
    ASSERT_TRUE(wait_until([&] { return guest.IsInMenu(); }));
    guest.Wait(2);
    EXPECT_EQ(menu_GetText("VH_MULTI_PLAYER", "MESSAGE"), "The host has ended the game.");
    guest.Picture("server_has_ended");
}

PLAY(LanPages, AServerLeavesACoopMissionThatNobodyPlays) {
    ScriptedPlayer server({.switches = "/SERVEONLY", .ticks_per_frame = 30});
    server.Folder().PutText("game.cfg", server.Folder().Read("game.cfg") + "time_limit = 1\n");
    server.Launch();
    ASSERT_TRUE(server.WaitUntil([&] { return server.IsInMission(); }, Seconds(60)));
    server_MissionCycleChooseNext("m5_tide.bms");
    MissionState = MissionCode::kGameOver;
    ASSERT_TRUE(server.WaitUntil([&] { return game_IsCoop(NetGame.game_type) && server.IsInMission(); }, Seconds(60)));
    server.Wait(Seconds(50));
    EXPECT_TRUE(game_IsCoop(NetGame.game_type));
    EXPECT_TRUE(server.WaitUntil([] { return !game_IsCoop(NetGame.game_type); }, Seconds(60)));

    // Whoever stands before it ends it as any game.
    ASSERT_TRUE(server.WaitUntil([&] { return server.IsInMission(); }, Seconds(60)));
    server.Press(kKeyEscape);
    ASSERT_TRUE(server.WaitUntil([] { return OverlayState.mission_prompt; }, Seconds(5)));
    server.Press('Y');
    EXPECT_TRUE(server.WaitUntil([&] { return server.HasEnded(); }, Seconds(5)));
}

PLAY(LanPages, AServerEndsWhenItsLoadingIsBrokenOff) {
    ScriptedPlayer server({.switches = "/SERVEONLY"});
    server.Launch();
    ASSERT_TRUE(server.WaitUntil([&] { return server.IsInMission(); }, Seconds(60)));
    server.WhileLoading([&] { server.Hold(kKeyEscape); });
    MissionState = MissionCode::kGameOver;
    EXPECT_TRUE(server.WaitUntil([&] { return server.HasEnded(); }, Seconds(5)));
}

PLAY(LanPages, AServerHostsByItselfPassesOverWhatCannotBePlayedAndEndsWhenNothingCan) {
    ScriptedPlayer server({.switches = "/SERVEONLY"});
    std::filesystem::create_symlink("elsewhere.txt", "_svrlog.txt");
    server.Launch();
    ASSERT_TRUE(server.WaitUntil([&] { return server.IsInMission(); }, Seconds(60)));
    EXPECT_TRUE(NetGame.IsDedicated());
    EXPECT_GE(server_MissionCycleLength(), 1u);
    EXPECT_EQ(Menu.browser, nullptr);

    const auto play_on = [](std::initializer_list<std::string> files) {
        server_MissionCycleReset();
        for (const std::string& file : files)
            server_MissionCycleAdd({.file_name = file, .game_type = GameType::kTeamDeathmatch});
        ServerSettings.replay = 1;
        MissionState = MissionCode::kGameOver;
    };
    play_on({"quay.bms", "gone.bms", "hilltop.bms", "farmgate.bms"});
    server.WhileLoading([] { sys_AddError(LoadError::kTooMuchMemory, "hilltop", "Mission is too large"); });
    const auto plays_farm_gate = [&] { return server.IsInMission() && GameRecord.mission_file == "farmgate.bms"; };
    ASSERT_TRUE(server.WaitUntil(plays_farm_gate, Seconds(60)));
    server.Wait(Seconds(5));
    EXPECT_TRUE(plays_farm_gate() && NetGame.IsDedicated());
    EXPECT_THAT(server.Folder().Read("elsewhere.txt"), testing::HasSubstr("\"farmgate.bms\" begins"));

    play_on({"gone.bms", "lost.bms"});
    EXPECT_EXIT(server.Wait(Seconds(60)), testing::ExitedWithCode(255), "lost.bms");
}

}  // namespace
