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
#include "session/session.h"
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
place "Scout Car" 268 -760 key 20)";

struct Game {
    Game() {
        port = host.Do([](ScriptedPlayer& there) {
            const uint16_t at = HostMission(there, kValley, SessionRole::kDedicated);
            there.Wait(Seconds(1));
            return at;
        });
        player.company = &host;
        in = port != 0 && JoinGame(player, {kPlLoopback, port}) && EnterGame(player);
        player.Wait(Seconds(1));
    }

    void KillOnHost(int key) {
        host.Do([](ScriptedPlayer&, int number) { dcb_FindByKey(number)->hit_points = 0; }, key);
    }

    OtherMachine host;
    ScriptedPlayer player;
    uint16_t port;
    bool in;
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
    player.Wait(Seconds(5));
    player.Picture("fallen");
    const _ListWnd* places = menu_ListOf("DEATH", "SPAWNPOINTS_LIST");
    ASSERT_TRUE(menu_IsOpenInGame() && places);
    const int outpost = IndexOf(*places, "'A'");
    ASSERT_NE(outpost, -1);
    EXPECT_EQ(IndexOf(*places, "'B'"), -1) << "the enemy's";

    ASSERT_TRUE(player.ClickWindow("SPAWNPOINTS_LIST", outpost));
    player.Wait(Seconds(1));
    player.Picture("waiting");
    EXPECT_NE(IndexOf(*places, "** Ben **"), -1);
    EXPECT_TRUE(player.Soldier().flags.Has(DcbFlag::kDead));
    ASSERT_TRUE(player.WaitUntil([&] { return !player.Soldier().flags.Has(DcbFlag::kDead); }, Seconds(8)));
    player.Wait(Seconds(1));
    player.Picture("back");
    EXPECT_FALSE(menu_IsOpenInGame());
    EXPECT_LT(math_FlatLength(player.Soldier().loc.pos - dcb_FindByKey(10)->loc.pos), 20 * kFixOne);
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
    }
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
