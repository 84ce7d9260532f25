// Where players begin and come back.
#include <gmock/gmock.h>

#include "code/dcb_pool.h"
#include "core/math/geometry.h"
#include "netgame/messages/to_host.h"
#include "netgame/net_game.h"
#include "server/players.h"
#include "server/players/starts.h"
#include "server/settings.h"
#include "terrain/query.h"
#include "tests/support/guests.h"
#include "tests/support/network_game.h"
#include "tests/support/scripted_player.h"

namespace {

int32_t MetresBetween(FixVec3 a, FixVec3 b) { return math_FlatLength(a - b) / kFixOne; }

// Where the host's player would come back if he were of that team.
FixVec3 StartOfNext(int8_t team) {
    SrvPlayer& player = *server_LocalPlayer();
    player.team = player.soldier->team = team;
    return server_ChooseStart(player, kSpawnAtHome).pos;
}

}  // namespace

PLAY(Starts, ATeamBeginsAtItsBaseAndNobodyInAnybody) {
    ScriptedPlayer player;
    ASSERT_NE(HostMission(player, R"(
        game team_deathmatch
        terrain isle1
        start 262 -770
        place "Team 2 Base" 262 -700
        place "Galesworn Rifleman" 262 -700 blind)",
                          SessionRole::kPlayingHost),
              0);
    EXPECT_LE(MetresBetween(StartOfNext(1), Metres(262, -770)), 1);
    const int32_t beside = MetresBetween(StartOfNext(2), Metres(262, -700));
    EXPECT_TRUE(beside >= 1 && beside <= 3) << beside;
}

PLAY(Starts, AloneAgainstAllHeBeginsFarFromTheOthersWhoPlay) {
    Guests guests;
    ScriptedPlayer player;
    const uint16_t port = HostMission(player, R"(
        game deathmatch
        terrain isle1
        start 262 -770
        start 262 -700 side 2
        place "Galesworn Rifleman" 262 -765 blind)",
                                      SessionRole::kPlayingHost);
    ASSERT_NE(port, 0);
    ServerSettings.mpnumspectatorsmax = 1;
    const SrvPlayer* watcher = guests.LetIn(player, port, {.player_name = "Eve", .spectate = true});
    ASSERT_TRUE(watcher);
    FixVec3& place = watcher->soldier->loc.pos;
    place = Metres(262, -700);
    place.z = polytrn_GetHeightInterp(place.x, place.y);
    for (const int8_t team : {1, 2}) EXPECT_LE(MetresBetween(StartOfNext(team), Metres(262, -700)), 1);
}
