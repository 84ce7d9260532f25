// What a host's settings make of coming back.
#include <gmock/gmock.h>

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/search.h"
#include "core/math/geometry.h"
#include "netgame/messages/to_host.h"
#include "server/administration/host_commands.h"
#include "server/host.h"
#include "server/players.h"
#include "server/players/respawning.h"
#include "server/players/spawn_points.h"
#include "server/settings.h"
#include "session/messages.h"
#include "session/session.h"
#include "tests/support/network_game.h"
#include "tests/support/scripted_player.h"

namespace {

constexpr std::string_view kCamp = R"(
    game team_deathmatch
    terrain isle1
    start 262 -770
    place "Outpost" 320 -760 side 1 key 10
    place "Scout Car" 268 -760 side 1 key 20 budget 3
    place "Scout Car" 268 -740 side 2 key 21)";

bool IsDead(const ScriptedPlayer& player) { return player.Soldier().flags.Has(DcbFlag::kDead); }

void Fall(ScriptedPlayer& player) {
    player.Soldier().hit_points = 0;
    ASSERT_TRUE(player.WaitUntil([&] { return IsDead(player); }, Seconds(1)));
}

}  // namespace

PLAY(Respawning, ASpawnPointLetsItsMenInAtOnceAndOnlyNowAndThen) {
    ScriptedPlayer player;
    ASSERT_NE(HostMission(player, kCamp, SessionRole::kPlayingHost), 0);
    ServerSettings.timeout = 2;
    ServerSettings.spawnregulator_psp = 10;
    Fall(player);
    SrvPlayer& record = *server_LocalPlayer();
    server_AskForRespawn(record, dcb_GetHandle(dcb_FindByKey(10)));
    ASSERT_TRUE(player.WaitUntil([&] { return !IsDead(player); }, Seconds(13)));
    EXPECT_LE(gameTick % (10 * kTicksPerSecond), 2u);
    EXPECT_LT(math_FlatLength(player.Soldier().loc.pos - dcb_FindByKey(10)->loc.pos), 15 * kFixOne);

    // At home he need not wait for others.
    Fall(player);
    server_AskForRespawn(record, kSpawnAtHome);
    EXPECT_TRUE(player.WaitUntil([&] { return !IsDead(player); }, Seconds(2.5)));
}

PLAY(Respawning, WithoutEndlessVehiclesATeamHasWhatTheMissionGivesIt) {
    ScriptedPlayer player;
    ASSERT_NE(HostMission(player, kCamp, SessionRole::kPlayingHost), 0);
    const int32_t car = dcb_FindByKey(20)->def->type_id;
    EXPECT_EQ(spawn_VehiclesFor(1, car).left, kAnyNumberOfVehicles);
    ServerSettings.unlimited_vehicles = 0;
    spawn_TakeVehicle(1, car);
    EXPECT_EQ(spawn_VehiclesFor(1, car).left, 1);
    EXPECT_EQ(spawn_VehiclesFor(1, car).total, 3);
    EXPECT_EQ(spawn_VehiclesFor(2, car).left, 0);

    dcb_FindByKey(20)->hit_points = 0;
    EXPECT_TRUE(player.WaitUntil([] { return !dcb_FindByKey(20); }, Seconds(40), 8));
}

PLAY(Respawning, AGunThatStandsByItselfComesBack) {
    ScriptedPlayer player;
    ASSERT_NE(HostMission(player, std::string(kCamp) + "\n place \"Gun Post\" 275 -770 side 2 key 30",
                          SessionRole::kPlayingHost),
              0);
    const auto stands = [] {
        const DCB* gun = dcb_FindByKey(30);
        return gun && !gun->flags.Has(DcbFlag::kDead) && gun->hit_points > 0;
    };
    ASSERT_TRUE(stands());
    dcb_FindByKey(30)->hit_points = 0;
    ASSERT_TRUE(player.WaitUntil(
        [&] { return !stands() && (!dcb_FindByKey(30) || dcb_FindByKey(30)->flags.Has(DcbFlag::kDead)); },
        Seconds(10)));
    EXPECT_TRUE(player.WaitUntil(stands, Seconds(40), 8));
}

// What a dedicated server's host sees, and his keys.
PLAY(Respawning, TheHostsScreenShowsTheGame) {
    ScriptedPlayer player;
    ASSERT_NE(HostMission(player, kCamp, SessionRole::kPlayingHost), 0);
    Server.team_wins = {2, 1};
    player.Press(kKeyF1 + 10);
    player.Wait(Seconds(1));
    EXPECT_TRUE(Server.screen_shown);
    player.Picture("server_screen");
    server_ShowDelay(250);
    EXPECT_EQ(ConsoleLines.history[0].text.view(), "Delay set to 100ms");
    player.Wait(Seconds(1));
    player.Picture("server_screen_lines");
}
