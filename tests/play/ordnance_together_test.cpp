// Three whole programs in one game. What one of them fires, throws or lays down does the same for all.
#include <gmock/gmock.h>

#include "characters/animation/actions.h"
#include "code/classes/anim_states.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/search.h"
#include "code/weapons/weapondef.h"
#include "core/math/geometry.h"
#include "hud/markers.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "server/players.h"
#include "server/players/player_life.h"
#include "session/session.h"
#include "settings/loadout_text.h"
#include "tests/support/ear.h"
#include "tests/support/network_game.h"
#include "tests/support/seen_effects.h"
#include "weapons/local_player.h"
#include "weapons/player/weapon_choice.h"

namespace {

enum Key { kTruck = 1, kCar, kFarCar, kGate, kGuard, kSentry };

constexpr std::string_view kRange = R"(
name "The Range"
game team_deathmatch
terrain isle1
hour 11
start 262 -660 heading 0
start 240 -700 heading 0 side 2
place "Gun Truck" 280 -652 heading 90 key 1
place "Scout Car" 262 -620 heading 90 key 2
place "Scout Car" 262 -540 heading 90 side 2 key 3
place "Yard Gate" 250 -650 heading 180 key 4
place "Galesworn Rifleman" 274 -648 heading 180 side 2 blind guard key 5
place "Galesworn Rifleman" 256 -630 heading 180 side 2 blind guard key 6)";

// What a machine knows of it.
struct Fate {
    bool there, dead, husk;
    bool operator==(const Fate&) const = default;
};

constexpr auto kFateOf = [](ScriptedPlayer&, int key) -> Fate {
    const DCB* object = dcb_FindByKey(key);
    if (!object || object->type_index == 0) return {};
    return {true, object->flags.Has(DcbFlag::kDead), object->flags.Has(DcbFlag::kHusk)};
};

constexpr auto kCharges = [](ScriptedPlayer&) {
    constexpr int kSatchel = 3608, kClaymore = 3609;
    int count = 0;
    for (const VehicleDcb& object : dcb_Vehicles())
        count += object.def && (object.def->type_id == kSatchel || object.def->type_id == kClaymore);
    return count;
};

constexpr auto kBlasts = [](ScriptedPlayer&) { return CountEffects("Effect_LargeAirExp"); };

constexpr auto kThrowers = [](ScriptedPlayer&) {
    int count = 0;
    for (const PersonDcb& soldier : dcb_People()) count += soldier.anim_upper_request == kAnimGrenadeAttack;
    return count;
};

constexpr auto kGateState = [](ScriptedPlayer&) { return animstate_OfDoor(*dcb_FindByKey(kGate), 0)->state; };

// The time of both goes on together.
class Both : public Company {
public:
    Both(Company& first, Company& second) : first_(first), second_(second) {}
    void BeginTicks(int ticks) override {
        first_.BeginTicks(ticks);
        second_.BeginTicks(ticks);
    }
    void EndTicks() override {
        first_.EndTicks();
        second_.EndTicks();
    }

private:
    Company &first_, &second_;
};

class Range {
public:
    Range() {
        port_ = host.Do([](ScriptedPlayer& there) { return HostMission(there, kRange, SessionRole::kPlayingHost); });
        // He has inherited the line to the host's machine, which nobody else uses meanwhile.
        const bool ben_in = ben.Do(
            [](ScriptedPlayer& there, OtherMachine* hosts, uint16_t port) {
                there.company = hosts;
                const bool in =
                    JoinGame(there, {kPlLoopback, port}, nullptr, {.player_name = "Ben", .wanted_team = 2}) &&
                    EnterGame(there);
                there.company = nullptr;
                return in;
            },
            &host, port_);
        player.company = &others_;
        in = ben_in && JoinGame(player, {kPlLoopback, port_}, nullptr, {.player_name = "Cat", .wanted_team = 1}) &&
             EnterGame(player);
        player.Wait(Seconds(1));
    }

    void Arm(const char* weapon) {
        host.Do(
            [](ScriptedPlayer&, const char* name) {
                SrvPlayer& cat = *server_FindPlayerByNumber(2);
                cat.loadout = loadout_Write(std::array{LoadoutItem{name}, LoadoutItem{"WPN_DETONATOR"}});
                server_RefreshLoadout(cat);
            },
            weapon);
        player.Wait(Seconds(0.5));
        EXPECT_TRUE(player.Take(weapon));
    }

    void FireAt(FixVec3 point) {
        EXPECT_TRUE(player.AimAt(point));
        player.Click();
    }

    // All three see the same, and soon.
    void ExpectDown(int key, const char* by) {
        const auto is_down = [&] { return host.Do(kFateOf, key).dead; };
        EXPECT_TRUE(player.WaitUntil(is_down, Seconds(12), 8)) << by;
        player.Wait(Seconds(2));
        const Fate fate = host.Do(kFateOf, key);
        EXPECT_EQ(kFateOf(player, key), fate) << by;
        EXPECT_EQ(ben.Do(kFateOf, key), fate) << by;
        Picture(by);
    }

    void Picture(const char* name) {
        player.Picture(std::string("cat_") + name);
        ben.Do([](ScriptedPlayer& there, const char* what) { there.Picture(std::string("ben_") + what); }, name);
        host.Do([](ScriptedPlayer& there, const char* what) { there.Picture(std::string("host_") + what); }, name);
    }

    OtherMachine host, ben;

private:
    Both others_{host, ben};
    uint16_t port_ = 0;

public:
    ScriptedPlayer player;
    bool in = false;
};

}  // namespace

PLAY(OrdnanceTogether, RocketsMissilesGrenadesAndChargesDoTheSameOnEveryMachine) {
    Range range;
    ASSERT_TRUE(range.in) << net_ReportConnectError();
    ScriptedPlayer& player = range.player;
    EXPECT_EQ(range.host.Do([](ScriptedPlayer&) { return server_Players().size(); }), 3u);

    range.Arm("WPN_LAUNCHER");
    player.Click(Button::kRight);
    player.Wait(Seconds(1));
    range.FireAt(dcb_FindByKey(kSentry)->loc.pos + Metres(0, 0, 0.3));
    std::array<int, 3> blasts = {};
    for (int tick = 0; tick < Seconds(1.5); tick += 2) {
        player.Wait(2);
        const std::array now = {kBlasts(player), range.host.Do(kBlasts), range.ben.Do(kBlasts)};
        std::ranges::transform(blasts, now, blasts.begin(), [](int a, int b) { return std::max(a, b); });
    }
    EXPECT_THAT(blasts, testing::Each(1)) << "he falls without an explosion";
    range.ExpectDown(kSentry, "rocket_on_man");
    player.Wait(Seconds(3));  // until the next is loaded
    range.FireAt(dcb_FindByKey(kCar)->loc.pos + Metres(0, 0, 0.8));
    range.ExpectDown(kCar, "rocket");

    range.Arm("WPN_SEEKER");
    player.Click(Button::kRight);
    player.Wait(Seconds(1));
    player.AimAt(dcb_FindByKey(kFarCar)->loc.pos + Metres(8, 0, 14));
    ASSERT_TRUE(player.WaitUntil([&] { return player.Soldier().placement_rec->lock_on; }, Seconds(5)));
    player.Click();
    range.ExpectDown(kFarCar, "missile");

    range.Arm("WPN_GRENADE");
    ASSERT_TRUE(player.WalkTo(Metres(274, -670), 0.5));
    range.FireAt(dcb_FindByKey(kGuard)->loc.pos + Metres(0, 0, 1));
    EXPECT_TRUE(
        player.WaitUntil([&] { return range.host.Do(kThrowers) == 1 && range.ben.Do(kThrowers) == 1; }, Seconds(2), 2));
    range.ExpectDown(kGuard, "grenade");

    // The charge lies there for everybody until it goes off.
    ASSERT_TRUE(player.WalkTo(Metres(280, -657), 1));
    range.Arm("WPN_SATCHEL");
    range.FireAt(dcb_FindByKey(kTruck)->loc.pos);
    player.Wait(Seconds(3));
    EXPECT_EQ(kCharges(player), 1);
    EXPECT_EQ(range.host.Do(kCharges), 1);
    EXPECT_EQ(range.ben.Do(kCharges), 1);
    range.Picture("charge");
    ASSERT_TRUE(player.WalkTo(Metres(280, -684)));
    EXPECT_TRUE(range.player.Take("WPN_DETONATOR"));
    player.Click();
    range.ExpectDown(kTruck, "satchel");
    EXPECT_EQ(kCharges(player), 0);
    EXPECT_EQ(range.ben.Do(kCharges), 0);
}

PLAY(OrdnanceTogether, ADoorOpensForAllAndAnEnemyWalksIntoAClaymore) {
    pl_SetAudioByHand(true);  // what is heard once stays
    Range range;
    ASSERT_TRUE(range.in) << net_ReportConnectError();
    ScriptedPlayer& player = range.player;
    ASSERT_TRUE(player.WalkTo(Metres(250, -655), 0.5));
    EXPECT_EQ(range.ben.Do(kGateState), PartState::kClosed);
    player.Face(math_Bearing(Metres(250, -645) - player.Soldier().loc.pos));
    player.Hold('W');
    int32_t farthest = 0, back = 0;
    for (int tick = 0; tick < Seconds(4); ++tick) {
        player.Wait(1);
        const int32_t position = animstate_OfDoor(*dcb_FindByKey(kGate), 0)->position;
        farthest = std::max(farthest, position);
        back = std::max(back, farthest - position);
    }
    player.Release('W');
    EXPECT_EQ(back, 0) << "it shuts before his face until the host has seen him there";
    EXPECT_EQ(kGateState(player), PartState::kOpen);
    EXPECT_EQ(range.host.Do(kGateState), PartState::kOpen);
    EXPECT_EQ(range.ben.Do(kGateState), PartState::kOpen);
    range.Picture("gate");

    // The host's mission shuts it, and he hears it too.
    snd_StopAll();
    range.host.Do([](ScriptedPlayer&) {
        DCB& gate = *dcb_FindByKey(kGate);
        gate.ai_fn(gate, ThinkEvent::kClose, {});
    });
    player.Wait(Seconds(0.3));
    EXPECT_EQ(kGateState(player), PartState::kClosing);
    const auto source = [](const MixerChannel& channel) { return channel.active.owner; };
    EXPECT_NE(std::ranges::count(snd_Channel, dcb_FindByKey(kGate), source), 0);

    // He lays it down with his back to his friends, and Ben comes along.
    ASSERT_TRUE(player.WalkTo(Metres(240, -660), 1));
    range.Arm("WPN_CLAYMORE");
    range.FireAt(Metres(240, -690, 8));
    player.Wait(Seconds(4));
    EXPECT_EQ(range.host.Do(kCharges), 1);
    EXPECT_EQ(range.ben.Do(kCharges), 1);
    range.Picture("claymore");
    ASSERT_TRUE(player.WalkTo(Metres(240, -640), 1));
    range.ben.Do([](ScriptedPlayer& there) {
        there.Face(math_Bearing(Metres(240, -661) - there.Soldier().loc.pos));
        there.Hold('W');
    });
    const auto is_dead = [](ScriptedPlayer& there) { return there.Soldier().flags.Has(DcbFlag::kDead); };
    EXPECT_TRUE(player.WaitUntil([&] { return range.ben.Do(is_dead); }, Seconds(25), 4));
    EXPECT_EQ(range.host.Do([](ScriptedPlayer&) { return server_FindPlayerByNumber(2)->stats.enemy_kills; }), 1);
}

PLAY(OrdnanceTogether, AGuestMarksATargetOnTheMapsOfHisSide) {
    constexpr auto kIsMarked = [](ScriptedPlayer&) {
        constexpr int kDesignated = 1, kHisTeam = 1;
        return hud_FindNearestTargetMarker(dcb_FindByKey(kFarCar)->loc.pos, kDesignated, kHisTeam).has_value();
    };
    Range range;
    ASSERT_TRUE(range.in) << net_ReportConnectError();
    range.Arm("WPN_DESIGNATOR");
    range.player.Click(Button::kRight);
    range.player.Wait(Seconds(1));
    range.FireAt(dcb_FindByKey(kFarCar)->loc.pos);
    range.player.Wait(Seconds(2));
    EXPECT_TRUE(kIsMarked(range.player) && range.host.Do(kIsMarked));
    EXPECT_FALSE(range.ben.Do(kIsMarked));
}
