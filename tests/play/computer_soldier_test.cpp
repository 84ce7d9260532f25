// The computer's soldiers on the island, with the player looking on.
#include <gmock/gmock.h>

#include "characters/animation/actions.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/search.h"
#include "core/math/geometry.h"
#include "mission/events/relations.h"
#include "mission/placement_rec.h"
#include "tests/support/guests.h"
#include "tests/support/mission_text.h"
#include "tests/support/network_game.h"
#include "tests/support/scripted_player.h"

namespace {

double MetresFrom(const DCB& object, FixVec3 place) { return math_FlatLength(object.loc.pos - place) / 65536.0; }

class Onlooker : public ScriptedPlayer {
public:
    explicit Onlooker(const std::string& mission, const std::string& script = "") {
        PutMission(Folder(), "drill", "terrain isle1\nhour 10\nweapon WPN_CARBINE\n" + mission, script);
        if (!StartMission("drill.bms")) throw std::runtime_error("the mission does not start");
    }

    static PersonDcb& Trooper(int32_t key) { return *AsPerson(dcb_FindByKey(key)); }

    bool WaitUntilAt(const DCB& trooper, FixVec3 place, double within, double seconds) {
        return WaitUntil([&] { return MetresFrom(trooper, place) < within; }, Seconds(seconds), 8);
    }
    bool WaitForAction(const DCB& trooper, int32_t action, double seconds) {
        return WaitUntil([&] { return trooper.anim_request == action; }, Seconds(seconds), 4);
    }
    void Look(const DCB& trooper, const std::string& picture) {
        AimAt(trooper.loc.pos);
        Wait(1);
        Picture(picture);
    }
};

}  // namespace

PLAY(ComputerSoldier, PatrolsHisRouteAndWaitsWhereItSaysSo) {
    Onlooker player(R"(
start 258 -662
route beat 264 -650, 276 -650 wait 3 heading 90, 276 -638
place "Guard Rifleman" 264 -660 side 1 key 1 route beat)");
    const PersonDcb& guard = player.Trooper(1);

    ASSERT_TRUE(player.WaitUntilAt(guard, Metres(264, -656), 1, 6));
    EXPECT_EQ(guard.anim_request, kAnimWalkForward);
    player.Look(guard, "patrol");
    ASSERT_TRUE(player.WaitUntilAt(guard, Metres(276, -650), 2, 20));
    player.Wait(Seconds(1));
    const FixVec3 halt = guard.loc.pos;
    player.Wait(Seconds(1.5));
    EXPECT_LT(MetresFrom(guard, halt), 0.05);
    EXPECT_NEAR(guard.prev_loc.yaw, 0, kOneDegree) << "he faces as the marker does";

    EXPECT_TRUE(player.WaitUntilAt(guard, Metres(276, -638), 2.1, 15));
    EXPECT_TRUE(player.WaitUntilAt(guard, Metres(264, -650), 2.1, 20)) << "the route goes round";
    EXPECT_TRUE(event_ObjectReached(1, guard.placement_rec->order, 2));
}

PLAY(ComputerSoldier, OnGuardHeLooksWhereHeWasToldToWhoeverFires) {
    Onlooker player(R"(
start 264 -735 indestructible
place "Galesworn Rifleman" 264 -640 heading 180 side 2 key 1 sight 45 fires 45 guard
place "Galesworn Rifleman" 304 -640 heading 180 side 2 key 2 sight 140 fires 140 guard alert red interval 1)");
    const PersonDcb& guard = player.Trooper(1);
    player.WalkTo(Metres(264, -700));  // his comrade fires from here on
    player.Wait(Seconds(4));
    EXPECT_LT(math_AngleBetween(guard.loc.yaw, -kQuarterTurn), math_Degrees(20));
    player.WalkTo(Metres(264, -655));
    EXPECT_TRUE(player.WaitUntil([&] { return guard.placement_rec->lock_target == &player.Soldier(); }, Seconds(10)));
}

PLAY(ComputerSoldier, KeepsLookingWhereHisEnemyHides) {
    Onlooker player(R"(
start 264.9 -661 indestructible
place Outpost 264 -660 heading 270
place "Galesworn Rifleman" 264 -610 heading 180 side 2 key 1 sight 130 fires 110 closes 140 interval 3 alert red)");
    const PersonDcb& raider = player.Trooper(1);
    ASSERT_TRUE(player.WaitForAction(raider, kAnimIdle3, 10));
    player.Press('Z');  // behind the sandbags
    ASSERT_TRUE(player.WaitForAction(raider, kAnimIdle2, 10));
    player.Wait(Seconds(2));
    EXPECT_LT(math_AngleBetween(raider.loc.yaw, -kQuarterTurn), math_Degrees(20));
}

PLAY(ComputerSoldier, FollowsThePlayerRoundACrate) {
    Onlooker player(R"(
start 264 -650
place Crate 264 -658
place "Guard Rifleman" 264 -664 side 1 key 1)");
    PersonDcb& guard = player.Trooper(1);
    player.Wait(Seconds(2));
    EXPECT_LT(MetresFrom(guard, Metres(264, -664)), 0.05);

    guard.placement_rec->order = kOrderFollowPlayer;
    double widest = 0;
    ASSERT_TRUE(player.WaitUntil(
        [&] {
            EXPECT_GT(MetresFrom(guard, Metres(264, -658)), 0.6);
            widest = std::max(widest, std::abs(guard.loc.pos.x / 65536.0 - 264));
            return MetresFrom(guard, player.Soldier().loc.pos) < 4;
        },
        Seconds(20), 4));
    EXPECT_THAT(widest, testing::AllOf(testing::Gt(0.8), testing::Lt(4)));

    player.Wait(Seconds(2));
    EXPECT_GT(MetresFrom(guard, player.Soldier().loc.pos), 3) << "he keeps his distance";
    ASSERT_TRUE(player.WalkTo(Metres(280, -640)));
    EXPECT_TRUE(player.WaitUntilAt(guard, player.Soldier().loc.pos, 4, 25));
}

PLAY(ComputerSoldier, OnAServerHeFollowsAGuest) {
    Guests guests;
    ScriptedPlayer player;
    const uint16_t port = HostMission(player, R"(
        game coop
        terrain isle1
        start 264 -650
        place "Guard Rifleman" 264 -664 side 1 key 1)",
                                      SessionRole::kDedicated);
    ASSERT_NE(port, 0);
    const SrvPlayer* ben = guests.LetIn(player, port, "Ben");
    ASSERT_TRUE(ben);
    const DCB& guard = *dcb_FindByKey(1);
    guard.placement_rec->order = kOrderFollowPlayer;
    EXPECT_TRUE(player.WaitUntil([&] { return MetresFrom(guard, ben->soldier->loc.pos) < 4; }, Seconds(15), 4));
}

// The door is on the east side, and he comes from the west.
PLAY(ComputerSoldier, FollowsTheNodesRoundTheHouseAndThroughItsDoor) {
    Onlooker player(R"(
start 276 -652
place House 264 -650 heading 90 key 9
way 258 -650, 259.5 -655.5, 268.5 -655.5, 269.5 -650, 266.6 -650 above 0.3, 264 -650 above 0.3
route home once 264 -650 radius 1 above 0.3
route away once 264 -600
place "Guard Rifleman" 254 -650 heading 90 side 1 key 1 route home
place "Guard Rifleman" 264 -650 above 0.3 side 1 key 2 route away)");
    const PersonDcb& guard = player.Trooper(1);
    EXPECT_TRUE(player.WaitUntilAt(guard, Metres(264, -655.5), 1.5, 15));
    EXPECT_TRUE(player.WaitUntilAt(guard, Metres(266.8, -650), 0.7, 15));
    player.Look(guard, "through_the_door");
    EXPECT_TRUE(player.WaitUntilAt(guard, Metres(264, -650), 1, 10));
    player.Wait(Seconds(1));
    EXPECT_EQ(guard.parent, dcb_FindByKey(9));
    EXPECT_NE(guard.interior_refs[0], 0u);
    EXPECT_TRUE(player.WaitUntilAt(player.Trooper(2), Metres(264, -600), 3, 30)) << "no node lies near his goal";
}

PLAY(ComputerSoldier, MansAGunWhenOrderedAndFiresIt) {
    Onlooker player(R"(
start 258 -648
place "Gun Post" 264 -650 side 1 key 9
place "Guard Medic" 268 -660 side 1 key 1 accuracy 95
place "Galesworn Rifleman" 284 -550 heading 180 side 2 key 2 blind)",
                    "if never then ssn2ssn 1 9 endif");
    const PersonDcb &gunner = player.Trooper(1), &raider = player.Trooper(2);
    ASSERT_TRUE(player.WaitUntil([&] { return gunner.ride_state == SeatKind::kGunner; }, Seconds(20), 8));
    player.Wait(Seconds(1));
    EXPECT_EQ(gunner.anim_request, kAnimEmplaced);
    player.Look(gunner, "gunner");

    const int loaded = gunner.cur_slot->clip_rounds;
    raider.placement_rec->order = kOrderFollowPlayer;
    EXPECT_TRUE(player.WaitUntil([&] { return raider.hit_points <= 0; }, Seconds(40), 8));
    EXPECT_LT(gunner.cur_slot->clip_rounds, loaded);
}

PLAY(ComputerSoldier, SeesThePlayerByDistanceAndCover) {
    Onlooker player(R"(
start 264 -690 indestructible
place House 265.3 -630 heading 90
place Oak 284 -650
place "Galesworn Rifleman" 264 -615 heading 180 side 2 key 1 sight 80 closes 80)");
    const PersonDcb& raider = player.Trooper(1);
    const auto is_seen = [&] { return raider.placement_rec->lock_target == &player.Soldier(); };

    ASSERT_TRUE(player.WalkTo(Metres(280, -670)));
    EXPECT_FALSE(player.WaitUntil(is_seen, Seconds(6), 8)) << "calm, he sees half as far as he could";
    ASSERT_TRUE(player.WalkTo(Metres(264, -665), 0.5));
    ASSERT_TRUE(player.WalkTo(Metres(264, -640)));
    EXPECT_FALSE(player.WaitUntil(is_seen, Seconds(6), 8)) << "the house is between them";
    EXPECT_EQ(raider.alert_count, 0);

    ASSERT_TRUE(player.WalkTo(Metres(278, -640)));
    EXPECT_TRUE(player.WaitUntil(is_seen, Seconds(3), 8));
    ASSERT_TRUE(player.WalkTo(Metres(290, -675)));
    player.Wait(Seconds(1));
    EXPECT_TRUE(player.WaitUntil(is_seen, Seconds(3), 8)) << "alarmed, he sees all the way";
    ASSERT_TRUE(player.WalkTo(Metres(285, -651.7), 0.2));
    EXPECT_TRUE(player.WaitUntil([&] { return !is_seen(); }, Seconds(5), 8)) << "a trunk is between them";
}

PLAY(ComputerSoldier, ClosesInFiresAndReloads) {
    Onlooker player(R"(
start 264 -660 indestructible
place "Galesworn Rifleman" 264 -615 heading 180 side 2 key 1 closes 12 interval 1)");
    const PersonDcb& raider = player.Trooper(1);
    ASSERT_TRUE(player.WaitForAction(raider, kAnimAttack, 5));
    EXPECT_TRUE(player.WaitUntilAt(raider, player.Soldier().loc.pos, 12.5, 60));
    player.Wait(Seconds(2));
    player.Look(raider, "raider_aims");

    ASSERT_TRUE(player.WaitForAction(raider, kAnimReload, 30));
    EXPECT_TRUE(player.WaitForAction(raider, kAnimAttack, 6));
    EXPECT_GT(raider.clip_rounds, 24);

    // At arm's length he has no pause between his attacks, and must not stick in one.
    ASSERT_TRUE(player.WalkTo(raider.loc.pos, 2));
    for (int clips = 0; clips < 2; ++clips) {
        EXPECT_TRUE(player.WaitUntil([&] { return raider.clip_rounds <= 3; }, Seconds(25), 4));
        EXPECT_TRUE(player.WaitUntil([&] { return raider.clip_rounds > 20; }, Seconds(10), 4));
    }
}

PLAY(ComputerSoldier, TurnsOnWhoHitsHimFromAfar) {
    Onlooker player(R"(
start 264 -660 indestructible
place "Galesworn Gunner" 264 -635 side 2 key 1 sight 40)");
    const PersonDcb& raider = player.Trooper(1);
    player.Wait(Seconds(5));
    ASSERT_EQ(raider.placement_rec->lock_target, nullptr);

    player.Click(Button::kRight);
    for (int shots = 0; shots < 60 && raider.hit_points == raider.def->hit_points; ++shots) {
        player.AimAt(raider.loc.pos - Metres(0, 0, 0.2));
        player.Click();
        player.Wait(12);
    }
    ASSERT_LT(raider.hit_points, raider.def->hit_points) << "nobody hits him";
    ASSERT_GT(raider.hit_points, 0);
    EXPECT_TRUE(player.WaitForAction(raider, kAnimAttack, 3));
    player.Wait(Seconds(1));
    EXPECT_LT(math_AngleBetween(raider.loc.yaw, -kQuarterTurn), math_Degrees(5));
}

PLAY(ComputerSoldier, DiesInThePoseOfTheShotsDirection) {
    Onlooker player(R"(
start 264 -660
place "Galesworn Rifleman" 264 -652 heading 180 side 2 key 1 blind
place "Galesworn Rifleman" 272 -660 heading 180 side 2 key 2 blind
place "Galesworn Rifleman" 264 -668 heading 180 side 2 key 3 blind
place "Galesworn Rifleman" 256 -660 heading 180 side 2 key 4 blind)");
    player.Click(Button::kRight);

    // From the front, the right, behind and the left.
    for (int side = 0; side < 4; ++side) {
        PersonDcb& raider = player.Trooper(side + 1);
        raider.hit_points = 1;  // a second shot would find him turned
        ASSERT_TRUE(player.ShootDead(raider));
        player.Wait(Seconds(2));
        ASSERT_GE(raider.anim_request, kAnimDeathBullet);
        EXPECT_EQ((raider.anim_request - kAnimDeathBullet) % 4, side);
        player.Look(raider, "fallen_" + std::to_string(side));
    }
}

PLAY(ComputerSoldier, TwoSquadsLeftAloneFightItOut) {
    std::string mission = "start 264 -780\n";
    for (int i = 0; i < 6; ++i) {
        const std::string kind = i == 0 ? "Medic" : i == 1 ? "Gunner" : "Rifleman", x = std::to_string(250 + 5 * i);
        mission += "place \"Galesworn " + kind + "\" " + x + " -665 side 1 alert yellow\n";
        mission += "place \"Galesworn " + kind + "\" " + x + " -600 heading 180 side 2 sight 100\n";
    }
    Onlooker player(mission);
    const auto standing = [&](int team) {
        int count = 0;
        for (const PersonDcb& person : dcb_People())
            count += person.team == team && person.hit_points > 0 && &person != &player.Soldier();
        return count;
    };
    EXPECT_TRUE(player.WaitUntil([&] { return standing(1) == 0 || standing(2) == 0; }, Seconds(180), 30));
    EXPECT_LT(standing(1) + standing(2), 6) << "neither side gets off free";
}
