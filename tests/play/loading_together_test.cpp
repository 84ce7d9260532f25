// What happens in a game while a guest still loads it.
#include <gmock/gmock.h>

#include "core/text/text.h"
#include "netgame/client.h"
#include "netgame/net_game.h"
#include "netgame/player_list.h"
#include "server/players.h"
#include "server/rules/rotation.h"
#include "session/session.h"
#include "tests/support/bare_player.h"
#include "tests/support/mission_text.h"
#include "tests/support/network_game.h"

namespace {

constexpr std::string_view kGround = "game team_deathmatch\nterrain isle1\nstart 262 -770\nstart 262 -650 side 2\n";

void PutMissionWithCar(ScriptedPlayer& player, const char* name, int key) {
    PutMission(player.Folder(), name, text_Format("%splace \"Scout Car\" 268 -760 key %i", {kGround, key}));
}

// Two missions in turn. Which of them runs is told by what lies there.
uint16_t HostTwoMissions(ScriptedPlayer& there) {
    there.Launch();
    PutMissionWithCar(there, "first", 1);
    PutMissionWithCar(there, "second", 2);
    return HostRotation(there,
                        {{.file_name = "first.bms", .game_type = GameType::kTeamDeathmatch},
                         {.file_name = "second.bms", .game_type = GameType::kTeamDeathmatch}},
                        SessionRole::kPlayingHost);
}

struct Game {
    Game() {
        port = host.Do(HostTwoMissionsThere);
        PutMissionWithCar(guest, "first", 1);
        PutMissionWithCar(guest, "second", 2);
        guest.company = &host;
    }

    // Once he has the world, and before he enters it.
    bool EnterWith(const std::function<void()>& meanwhile) {
        if (port == 0 || !JoinGame(guest, {kPlLoopback, port})) return false;
        bool happened = false;
        const std::function<void()> wait_for_world = [&] {
            if (!ClientSession.got_world) return guest.WhileLoading(wait_for_world);
            meanwhile();
            happened = true;
        };
        guest.WhileLoading(wait_for_world);
        return EnterGame(guest) && happened;
    }

    static constexpr auto HostTwoMissionsThere = [](ScriptedPlayer& there) { return HostTwoMissions(there); };

    OtherMachine host;
    ScriptedPlayer guest;
    uint16_t port;
};

}  // namespace

// He would have no name and no side on the other's screen until he died.
PLAY(LoadingTogether, OneWhoComesInMeanwhileIsKnownWithHisSoldier) {
    Game game;
    std::unique_ptr<BarePlayer> wren;
    ASSERT_TRUE(game.EnterWith([&] {
        wren = std::make_unique<BarePlayer>(PlAddress{kPlLoopback, game.port});
        uint32_t now = pl_Ticks();
        for (int tick = 0; tick < Seconds(20) && !wren->IsPlaying(); ++tick) {
            wren->Pump(now += 16);
            game.host.Do([](ScriptedPlayer& there) { there.Wait(1); });
        }
    }));
    ASSERT_TRUE(wren->IsPlaying());
    game.guest.Wait(Seconds(1));
    const ClientPlayerEntry& entry = client_PlayerList[wren->number];
    EXPECT_EQ(entry.name.view(), "Wren");
    ASSERT_TRUE(entry.soldier);
    EXPECT_EQ(std::pair(int{entry.soldier->player_no}, entry.soldier->team), std::pair(int{wren->number}, entry.team));

    // Nobody loses his side when another leaves.
    const auto sides = [] {
        std::vector<int> of_soldiers;
        for (int number = 0; number < 2; ++number) of_soldiers.push_back(client_PlayerList[number].soldier->team);
        return of_soldiers;
    };
    const std::vector<int> before = sides();
    wren->Leave();
    ASSERT_TRUE(game.guest.WaitUntil([&] { return !entry.in_use; }, Seconds(2)));
    EXPECT_EQ(sides(), before);
}

// He would enter a mission that is over, and be put out of the next for other game files.
PLAY(LoadingTogether, WhoseHostGoesOnToTheNextMissionFollowsHim) {
    Game game;
    ASSERT_TRUE(game.EnterWith([&] {
        game.host.Do([](ScriptedPlayer& there) {
            MissionState = MissionCode::kGameOver;
            there.WaitUntil([] { return LookAtKey(2).there; }, Seconds(60));
        });
    }));
    EXPECT_TRUE(game.guest.WaitUntil([&] { return game.guest.IsInMission() && LookAtKey(2).there; }, Seconds(60)))
        << net_ReportConnectError();
    game.guest.Wait(Seconds(3));
    EXPECT_TRUE(game.guest.IsInMission()) << net_ReportConnectError();
    EXPECT_TRUE(game.host.Do([](ScriptedPlayer&) {
        const SrvPlayer* ben = server_FindPlayerByNumber(1);
        return ben && ben->IsInGame() && ben->LiveSoldier();
    }));
}
