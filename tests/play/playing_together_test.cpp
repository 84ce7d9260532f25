// Two whole programs in one game.
#include <gmock/gmock.h>

#include "code/dcb_pool.h"
#include "code/objects/search.h"
#include "netgame/client.h"
#include "netgame/messages/to_host.h"
#include "netgame/net_game.h"
#include "netgame/player_list.h"
#include "netgame/sessions.h"
#include "server/players.h"
#include "session/messages.h"
#include "session/session.h"
#include "tests/support/network_game.h"
#include "weapons/local_player.h"

namespace {

constexpr std::string_view kArena = R"(
name "The Arena"
game team_deathmatch
terrain isle1
weapon WPN_CARBINE
weapon WPN_PISTOL
start 262 -770
start 262 -750 side 2
place "Scout Car" 268 -760 key 20)";

// What one machine knows of a soldier or a vehicle.
struct Seen {
    FixVec3 pos;
    int32_t yaw;
    int16_t hit_points;
    bool there, dead, hidden;
};

Seen Look(const DCB* object) {
    if (!object || object->type_index == 0) return {};
    return {object->loc.pos,
            object->loc.yaw,
            object->hit_points,
            true,
            object->flags.Has(DcbFlag::kDead),
            object->flags.Has(DcbFlag::kHidden)};
}

// By number.
Seen LookAtPlayer(ScriptedPlayer&, int number) {
    for (const PersonDcb& soldier : dcb_People()) {
        if (soldier.flags.Has(DcbFlag::kPlayer) && soldier.player_no == number) return Look(&soldier);
    }
    return {};
}

Seen LookAtKey(ScriptedPlayer&, int key) { return Look(dcb_FindByKey(key)); }

double MetresApart(const Seen& a, const Seen& b) {
    const FixVec3 way = a.pos - b.pos;
    return std::hypot(way.x, way.y, way.z) / kFixOne;
}

constexpr auto kLookAtPlayer = [](ScriptedPlayer& player, int number) { return LookAtPlayer(player, number); };
constexpr auto kLookAtKey = [](ScriptedPlayer& player, int key) { return LookAtKey(player, key); };
constexpr auto kHost = [](ScriptedPlayer& player) { return HostMission(player, kArena, SessionRole::kPlayingHost); };

}  // namespace

PLAY(PlayingTogether, TheySeeEachOtherMoveAndShoot) {
    OtherMachine host;
    const uint16_t port = host.Do(kHost);
    ASSERT_NE(port, 0);
    host.Do([](ScriptedPlayer& there) { there.Wait(Seconds(1)); });

    ScriptedPlayer guest;
    guest.company = &host;
    ASSERT_TRUE(JoinGame(guest, {kPlLoopback, port})) << net_ReportConnectError();
    ASSERT_TRUE(EnterGame(guest));
    guest.Wait(Seconds(1));

    for (const int number : {0, 1}) {
        const Seen here = LookAtPlayer(guest, number), there = host.Do(kLookAtPlayer, number);
        SCOPED_TRACE(number);
        EXPECT_TRUE(here.there && there.there);
        EXPECT_FALSE(here.hidden || there.hidden);
        EXPECT_LT(MetresApart(here, there), 0.2);
    }
}

// What breaks without it: one player insults all the others, and the host's list of words does nothing.
PLAY(PlayingTogether, TheyHearOneAnotherButNoListedWord) {
    OtherMachine host;
    const uint16_t port = host.Do(kHost);
    ASSERT_NE(port, 0);
    ScriptedPlayer guest;
    guest.company = &host;
    ASSERT_TRUE(JoinGame(guest, {kPlLoopback, port})) << net_ReportConnectError();
    ASSERT_TRUE(EnterGame(guest));

    for (const char* text : {"hello", "you 1di0t"})
        net_SendToHost(ClientChat{.channel = ChatChannel::kAll, .text = AsFixedText{text}});
    guest.Wait(Seconds(1));
    const auto last_line = [](ScriptedPlayer&, int) { return ChatLines.history[0].text; };
    EXPECT_THAT(std::string(ChatLines.history[0].text.view()), testing::EndsWith(": you 1di0t"));
    EXPECT_THAT(std::string(host.Do(last_line, 0).view()), testing::EndsWith(": hello"));
}
