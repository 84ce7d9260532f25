// A guest whose line falls silent for some seconds, and comes back.
#include <algorithm>

#include "code/dcb_pool.h"
#include "code/objects/search.h"
#include "code/weapons/weapondef.h"
#include "netgame/client.h"
#include "netgame/sessions.h"
#include "server/players.h"
#include "server/rules/scoring.h"
#include "tests/support/network_game.h"

namespace {

constexpr std::string_view kField = R"(
name "The Field"
game team_deathmatch
terrain isle1
weapon WPN_CARBINE
start 262 -660
start 262 -640 side 2
place "Scout Car" 268 -650 key 20
place "Galesworn Rifleman" 240 -610 side 1 blind key 30)";

constexpr LineQuality kGoodLine = {.delay_ms = 20};

struct Guest : GameOfTwo {
    Guest() : GameOfTwo({.mission = kField, .line = &kGoodLine}) {}

    // Answers how far he has got in a tick, at most, since it broke. He fires at first.
    double LoseLine(int seconds) {
        double most = 0;
        player.Hold(Button::kLeft);
        for (int tick = 0; tick < Seconds(seconds + 1); ++tick) {
            if (tick == Seconds(2)) player.Release(Button::kLeft);
            line->quality.lost_percent = tick < Seconds(seconds) ? 100 : 0;
            const Seen before = LookAtPlayer(1);
            player.Wait(1);
            most = std::max(most, MetresApart(before, LookAtPlayer(1)));
        }
        return most;
    }

    void TakeTheWheel() {
        const FixVec3 car = LookAtKey(20).pos;
        ASSERT_TRUE(player.WalkTo(car, 3));
        ASSERT_TRUE(player.AimAt(car + Metres(0, 0, 1)));
        player.Press('G');
        ASSERT_TRUE(player.WaitUntil([&] { return player.Soldier().controlled; }, Seconds(4)));
        player.Press('1', kKeyCtrl);
        ASSERT_TRUE(player.WaitUntil([&] { return player.Soldier().ride_state == SeatKind::kDriver; }, Seconds(4)));
    }
};

// What breaks without it: he runs or drives on for all others, into the water or an enemy's arms, and is thrown there.
PLAY(BrokenLine, WhoRunsShootsOrDrivesWhenItBreaksStopsForEverybodyAndIsNotThrown) {
    Guest guest;
    ASSERT_TRUE(guest.in) << net_ReportConnectError();
    ScriptedPlayer& player = guest.player;
    const InvSlot& carbine = *player.Soldier().cur_slot;
    const int full = carbine.clip_rounds;
    const auto clip = [](ScriptedPlayer&) -> int {
        const SrvPlayer& shooter = *server_FindPlayerByNumber(1);
        return shooter.slots[shooter.soldier->weapon_rec->SlotNumber()].clip_rounds;
    };
    for (const int seconds : {3, 10}) {
        SCOPED_TRACE(seconds);
        player.Face(0);
        player.Hold('W');
        player.Wait(Seconds(1));
        const Seen cut = LookAtPlayer(1);
        EXPECT_LT(guest.LoseLine(seconds), 0.2);
        player.Release('W');
        player.Wait(Seconds(1));
        EXPECT_LT(MetresApart(LookAtPlayer(1), cut), 10);
        ExpectSame(LookAtPlayer(1), guest.host.Do(kLookAtPlayer, 1), 0.3);
        EXPECT_LT(carbine.clip_rounds, full - 5);
        EXPECT_EQ(carbine.clip_rounds, guest.host.Do(clip));
        player.Press('R');
        player.Wait(Seconds(4));
    }

    const Seen car = LookAtKey(20);
    ASSERT_NO_FATAL_FAILURE(guest.TakeTheWheel());
    for (const int seconds : {3, 10}) {
        SCOPED_TRACE(seconds);
        player.Hold('W');
        player.Wait(Seconds(2));
        EXPECT_LT(guest.LoseLine(seconds), 1);
        player.Release('W');
        player.Wait(Seconds(3));
        ExpectSame(LookAtKey(20), guest.host.Do(kLookAtKey, 20), 1);
    }
    EXPECT_GT(MetresApart(LookAtKey(20), car), 10);
}

// What breaks without it: for the host he runs on for a second, and he is thrown there, out of his cover.
PLAY(BrokenLine, WhoTurnsBackJustAsItBreaksIsNotThrown) {
    Guest guest;
    ASSERT_TRUE(guest.in) << net_ReportConnectError();
    ScriptedPlayer& player = guest.player;
    player.Face(0);
    player.Hold('W');
    player.Wait(Seconds(1));
    guest.line->quality.lost_percent = 100;
    player.Face(kHalfTurn);
    EXPECT_LT(guest.LoseLine(1), 0.2);
    player.Release('W');
    player.Wait(Seconds(1));
    ExpectSame(LookAtPlayer(1), guest.host.Do(kLookAtPlayer, 1), 0.3);
}

// What breaks without it: on a long line his car leaps some metres while he brakes.
PLAY(BrokenLine, ADriverFarAwayBrakesAndTurnsRoundWithoutALeap) {
    Guest guest;
    ASSERT_TRUE(guest.in) << net_ReportConnectError();
    ScriptedPlayer& player = guest.player;
    ASSERT_NO_FATAL_FAILURE(guest.TakeTheWheel());
    guest.line->quality = {.lost_percent = 8, .delay_ms = 230, .jitter_ms = 60};
    player.Wait(Seconds(4));

    const VehicleDcb& car = *AsVehicle(dcb_FindByKey(20));
    double leap = 0;
    int32_t speed = 0;
    for (const int key : {'W', 'S', 'W', 'S'}) {
        player.Hold(key);
        for (int tick = 0; tick < Seconds(3); ++tick) {
            const FixVec3 before = car.loc.pos;
            player.Wait(1);
            const FixVec3 astray = car.loc.pos - before - car.vel;
            leap = std::max(leap, std::hypot(astray.x, astray.y) / kFixOne);
            speed = std::max(speed, car.speed);
        }
        player.Release(key);
    }
    EXPECT_GT(speed * kTicksPerSecond, 12 * kFixOne);
    EXPECT_LT(leap, 0.5);
}

// What breaks without it: what stops his car for the host alone leaves him in another place for as long as he drives
// on.
PLAY(BrokenLine, ADriverFarAwayLearnsThatHisCarIsHeldFast) {
    Guest guest;
    ASSERT_TRUE(guest.in) << net_ReportConnectError();
    ASSERT_NO_FATAL_FAILURE(guest.TakeTheWheel());
    guest.line->quality = {.lost_percent = 8, .delay_ms = 230, .jitter_ms = 60};
    guest.player.Wait(Seconds(4));
    guest.player.Hold('W');
    double farthest = 0, nearest_since = 0;
    for (int tick = 0; tick < Seconds(8); ++tick) {
        const Seen held = guest.host.Do([](ScriptedPlayer&) {
            VehicleDcb& car = *AsVehicle(dcb_FindByKey(20));
            car.loc.pos.x = 268 * kFixOne, car.loc.pos.y = -650 * kFixOne;
            return LookAtKey(20);
        });
        guest.player.Wait(1);
        const double apart = MetresApart(LookAtKey(20), held);
        farthest = std::max(farthest, apart);
        nearest_since = tick < Seconds(5) ? apart : std::min(nearest_since, apart);
    }
    EXPECT_GT(farthest, 6);
    EXPECT_LT(nearest_since, 4);
}

// What breaks without it: on a lossy line his crosshair stays as it is although he has hit.
PLAY(BrokenLine, AHitIsConfirmedAlsoWhenTheFirstWordOfItIsLost) {
    Guest guest;
    ASSERT_TRUE(guest.in) << net_ReportConnectError();
    guest.line->quality.lost_percent = 100;
    guest.host.Do(
        [](ScriptedPlayer& there) { server_ScorePlayerEvent(server_FindPlayerByNumber(1)->soldier, there.Soldier()); });
    guest.player.Wait(Seconds(0.3));
    EXPECT_EQ(ClientSession.hit_counter, 0);
    guest.line->quality.lost_percent = 0;
    EXPECT_TRUE(guest.player.WaitUntil([] { return ClientSession.hit_counter > 0; }, Seconds(0.5)));
    EXPECT_TRUE(guest.player.WaitUntil([] { return ClientSession.hit_counter == 0; }, Seconds(3))) << "only once";
}

PLAY(BrokenLine, WhoFallsMeanwhileDoesNotLieThereForGood) {
    Guest guest;
    ASSERT_TRUE(guest.in) << net_ReportConnectError();
    guest.line->quality.lost_percent = 100;
    guest.player.Wait(Seconds(1));
    guest.host.Do([](ScriptedPlayer&) { dcb_FindByKey(30)->hit_points = 0; });
    guest.player.Wait(Seconds(9));
    guest.line->quality.lost_percent = 0;
    guest.player.Wait(Seconds(1));
    EXPECT_TRUE(LookAtKey(30).dead);
    guest.player.Wait(Seconds(21));
    EXPECT_FALSE(guest.host.Do(kLookAtKey, 30).there);
    EXPECT_FALSE(LookAtKey(30).there);
}

}  // namespace
