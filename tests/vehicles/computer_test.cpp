// The computer at the controls, in missions on the proving ground, and what becomes of a vehicle that is destroyed.
#include <gmock/gmock.h>

#include "ai/ai_record.h"
#include "code/dcb_pool.h"
#include "code/objects/objectives.h"
#include "code/objects/search.h"
#include "code/seats/seats.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapondef.h"
#include "core/math/geometry.h"
#include "mission/events/relations.h"
#include "netgame/net_game.h"
#include "server/settings.h"
#include "server/vehicles/rearming.h"
#include "session/session.h"
#include "tests/support/proving_ground.h"
#include "vehicles/damage.h"
#include "vehicles/service_point.h"

namespace {

class Computer : public testing::Test, public ProvingGround {
protected:
    static DCB& Key(int32_t key) { return *dcb_FindByKey(key); }
    static double Between(const DCB& a, FixVec3 b) { return InMetres(math_FlatLength(a.loc.pos - b)); }
    static void Run(double seconds) {
        RunUntil([] { return false; }, seconds);
    }
    static bool HasEndedItsRoute(const DCB& vehicle) {
        return vehicle.ai->target.kind == GoalKind::kNone && KmPerHour(vehicle) < 1;
    }
};

// The others would go at 30 km/h. They only ever slow down, so a moment's nudge is within the rules.
TEST_F(Computer, AConvoyFollowsItsRouteAndEachSlowsBehindTheOneAhead) {
    Start(R"(
        route road once 300 -400 radius 8, 380 -340 radius 8, 480 -340 radius 8
        place "Gun Truck" 300 -470 side 2 key 20 route road
        place "Scout Car" 300 -490 side 2 key 21 route road
        place "Tank"      300 -510 side 2 key 22 route road
        place "Galesworn Rifleman" 296 -470 side 2 key 10
        place "Galesworn Rifleman" 296 -490 side 2 key 11
        place "Galesworn Rifleman" 296 -510 side 2 key 12
        at start do set object 20 speed 23)",
          "IF past 0 ENTER ssn2ssn 10 20 ssn2ssn 11 21 ssn2ssn 12 22 END");
    int ticks = 0, crowded_ticks = 0;
    ASSERT_TRUE(RunUntil(
        [&] {
            ++ticks;
            crowded_ticks += std::min(Between(Key(20), Key(21).loc.pos), Between(Key(21), Key(22).loc.pos)) < 6;
            return HasEndedItsRoute(Key(20));
        },
        90));
    EXPECT_LT(Between(Key(20), Metres(480, -340)), 10);
    EXPECT_LT(Between(Key(22), Key(20).loc.pos), 30);
    EXPECT_LT(crowded_ticks, ticks / 8);
    for (const int32_t key : {20, 21, 22}) EXPECT_EQ(Key(key).hit_points, Key(key).def->hit_points);
}

TEST_F(Computer, EachReachesTheEndOfItsRoute) {
    Start(R"(
        route line once 300 -400 radius 8, 380 -360 radius 8
        route lane once 900 -400 radius 12, 960 -340 radius 12
        route path once 500 -400 radius 8, 440 -340 radius 8
        route ford once 800 -600 radius 8, 880 -620 radius 8
        place "Ore Train" 300 -470 key 20 route line
        place "Patrol Boat" 900 -470 z 8 key 21 route lane
        place "Motorbike" 500 -470 key 22 route path
        place "Amphibian" 760 -600 heading 90 key 23 route ford
        place "Guard Rifleman" 900 -470 key 11
        place "Guard Rifleman" 497 -470 key 12
        place "Guard Rifleman" 760 -596 key 13
        at start do set object 20 patrolling)",
          "IF past 0 ENTER ssn2ssn 11 21 ssn2ssn 12 22 ssn2ssn 13 23 END IF past 1 ENTER ssnuse 11 END");
    Run(5);
    Key(22).loc.pos.x += 25 * kFixOne;  // whoever is shoved off his way finds back to it
    Run(45);
    for (const auto& [key, end] : {std::pair(20, Metres(380, -360)),
                                   {21, Metres(960, -340)},
                                   {22, Metres(440, -340)},
                                   {23, Metres(880, -620)}}) {
        EXPECT_TRUE(HasEndedItsRoute(Key(key))) << key;
        EXPECT_LT(Between(Key(key), end), 15) << key;
    }
}

TEST_F(Computer, APilotTakesOffFliesHisRouteAndLandsAtItsEnd) {
    Start(R"(
        route tour once 300 -350 above 30 radius 20, 450 -300 above 30 radius 20, 560 -420 radius 40
        place "Light Helicopter" 300 -500 key 20 route tour
        place "Guard Rifleman" 296 -500 key 11)",
          "IF past 0 ENTER ssn2ssn 11 20 END");
    const DCB& helicopter = Key(20);
    ASSERT_TRUE(RunUntil([&] { return HeightAboveGround(helicopter) > 20; }, 45));
    ASSERT_TRUE(RunUntil([&] { return !helicopter.flags.Has(DcbFlag::kAirborne) && KmPerHour(helicopter) < 1; }, 90));
    EXPECT_LT(Between(helicopter, Metres(560, -420)), 8);
    EXPECT_EQ(helicopter.hit_points, helicopter.def->hit_points);
}

TEST_F(Computer, EachHunterFindsAndKillsItsPrey) {
    Start(R"(
        route west 200 -250 radius 10, 200 -600 radius 10
        route middle 450 -250 above 25 radius 25, 450 -650 above 25 radius 25
        route east 730 -150 above 25 radius 40, 730 -650 above 25 radius 40
        place "Galesworn Tank" 200 -640 side 2 group hunters key 20 route west
        place "Gunship" 450 -690 above 25 hover side 2 group hunters key 21 route middle ai gunship
        place "Strike Plane" 730 -690 above 25 hover side 2 group hunters key 22 route east ai plane
        place "Ore Train" 170 -350 side 1 key 30
        place "Ore Train" 470 -350 side 1 key 31
        place "Ore Train" 750 -200 side 1 key 32
        at start do set hunters patrolling, set object 20 target object 30, set object 21 target object 31,
            set object 22 target object 32)");
    EXPECT_TRUE(
        RunUntil([] { return Key(30).hit_points <= 0 && Key(31).hit_points <= 0 && Key(32).hit_points <= 0; }, 150));
    for (const int32_t hunter : {20, 21, 22}) {
        EXPECT_LE(Key(hunter + 10).hit_points, 0) << hunter;
        EXPECT_GT(Key(hunter).hit_points, 0) << hunter;
    }
}

TEST_F(Computer, AnAircraftThatNobodyCanBoardFlies25MetresUp) {
    Start(R"(
        route beat 450 -250 above 25 radius 50, 450 -650 above 25 radius 50
        place "Strike Plane" 450 -500 above 60 hover side 2 key 22 route beat ai plane
        at start do set object 22 patrolling)");
    Run(30);
    EXPECT_NEAR(HeightAboveGround(Key(22)), 25, 8);
}

// Unmanned ones used to turn east, and saw nobody on foot.
TEST_F(Computer, ATankStandsAsItWasPlacedAndThenHuntsASoldier) {
    Start(R"(
        place "Galesworn Tank" 300 -500 heading 230 side 2 key 20
        place "Guard Rifleman" 210 -560 side 1 key 10 blind
        when always after 5 do set object 20 patrolling)");
    Run(4);
    EXPECT_NEAR(1.0 * Key(20).loc.yaw / kOneDegree, 90 - 230, 2);
    EXPECT_TRUE(RunUntil([] { return Key(10).hit_points <= 0; }, 60));
}

// Otherwise it shoots out of nothing.
TEST_F(Computer, AHiddenVehicleDrivesOnAndHoldsItsFire) {
    Start(R"(
        route road 500 -400 radius 8, 500 -600 radius 8
        place "Galesworn Tank" 300 -500 heading 230 side 2 key 20
        place "Gun Truck" 300 -400 heading 90 side 2 key 21 route road
        place "Galesworn Rifleman" 300 -396 side 2 key 11
        place "Guard Rifleman" 210 -560 side 1 key 10 blind
        at start do set object 20 patrolling)",
          "IF past 0 ENTER ssn2ssn 11 21 hideSSN 20 END IF past 12 ENTER hideSSN 21 END "
          "IF past 25 ENTER unhideSSN 20 unhideSSN 21 END");
    Run(16);
    const FixVec3 car = Key(21).loc.pos;
    EXPECT_GT(Between(Key(21), Metres(300, -400)), 10);
    for (const DCB& part : dcb_Vehicles()) {
        EXPECT_FALSE(part.parent == &Key(21) && !part.flags.Has(DcbFlag::kHidden)) << "its gun hangs in the air";
    }
    Run(7);
    EXPECT_GT(Between(Key(21), car), 10);
    EXPECT_EQ(Key(10).hit_points, Key(10).def->hit_points);
    EXPECT_TRUE(RunUntil([&] { return Key(10).hit_points <= 0; }, 60));
}

TEST_F(Computer, ADrivenTankTurnsOnItsEnemyAndBackToItsRoute) {
    Start(R"(
        route road 500 -500 radius 8
        place "Tank" 300 -500 heading 90 side 2 key 20 route road ai tank
        place "Galesworn Rifleman" 300 -496 side 2 key 10
        place "Ore Train" 360 -400 side 1 key 30)",
          "IF past 0 ENTER ssn2ssn 10 20 END");
    DCB &tank = Key(20), &enemy = Key(30);
    const auto off_course = [&](const DCB& goal) {
        return math_AngleBetween(tank.loc.yaw, math_Bearing(goal.loc.pos - tank.loc.pos));
    };
    ASSERT_TRUE(RunUntil([&] { return tank.ai->enemy == &enemy; }, 5));
    EXPECT_TRUE(RunUntil([&] { return off_course(enemy) < math_Degrees(10); }, 10));
    enemy.hit_points = 0;
    EXPECT_TRUE(
        RunUntil([&] { return tank.ai->target.marker && off_course(*tank.ai->target.marker) < math_Degrees(5); }, 30));
}

constexpr std::string_view kGunshipOnPatrol = R"(
        route beat 450 -250 above 25 radius 25, 450 -650 above 25 radius 25
        place "Gunship" 450 -500 above 25 hover side 2 key 21 route beat ai gunship
        at start do set object 21 patrolling)";

// With its rotor at rest it would come down out of sight, and stand there for good.
TEST_F(Computer, AGunshipFliesOnWhileItIsHidden) {
    Start(kGunshipOnPatrol, "IF past 3 ENTER hideSSN 21 END IF past 12 ENTER unhideSSN 21 END");
    for (int second = 0; second < 24; ++second) {
        Run(1);
        EXPECT_GT(HeightAboveGround(Key(21)), 10) << second;
    }
}

TEST_F(Computer, AGunshipThatIsShotAtEvades) {
    Start(kGunshipOnPatrol);
    Run(2);
    const DCB& gunship = Key(21);
    DCB& gunner = PlaceSoldier(350, -100, 1);
    Fire("AMMO_762", Aimed(gunship.loc.pos + Metres(0, 6, 0), gunship.loc.pos), &gunner);
    ASSERT_TRUE(RunUntil([&] { return gunship.ai->state == AiState::kHeloEvade; }, 1));
    EXPECT_TRUE(RunUntil([&] { return Between(gunship, {Metres(450, 0).x, gunship.loc.pos.y}) > 15; }, 15));
}

TEST_F(Computer, AGunshipThrowsFlaresAtWhatSeeksIt) {
    Start(kGunshipOnPatrol);
    Run(2);
    const DCB& gunship = Key(21);
    const RoundSlot& seeker =
        *Fire("AMMO_SEEKER", Aimed(Metres(250, -500, 12), gunship.loc.pos), &PlaceSoldier(150, 0, 1));
    ASSERT_EQ(seeker.missile.target, &gunship);
    EXPECT_TRUE(RunUntil([] { return std::ranges::any_of(rounds_Flares(), rounds_IsFlare, &FlareSlot::owner); }, 3));
}

TEST_F(Computer, SoldiersComeDownTheRope) {
    Start(R"(
        place "Rescue Helicopter" 300 -500 above 25 hover key 20 ai H_BHawkN
        place "Guard Rifleman" 300 -500 above 23.6 key 11
        at start do set object 20 rope out
        when always after 5 do set object 11 on rope of object 20
        when always after 20 do set object 20 rope in)");
    Key(20).ai->lift_height = 15 * kFixOne;
    const DCB& soldier = Key(11);
    Run(4);
    ASSERT_EQ(soldier.parent, &Key(20));
    EXPECT_TRUE(RunUntil([&] { return soldier.loc.pos.z < At(0, 0, 1.3).z; }, 15));
    Run(1);
    EXPECT_EQ(soldier.hit_points, soldier.def->hit_points);
    EXPECT_FALSE(soldier.attached_to) << "he has not let go";
    EXPECT_GT(soldier.loc.pos.z, At(0, 0, 0.5).z) << "he has sunk into the ground";
    const AiRecord& ai = *Key(20).ai;
    EXPECT_LT(ai.rope_end, At(0, 0, 2).z);
    EXPECT_TRUE(RunUntil([&] { return ai.rope_end == ai.rope_level; }, 20));
}

TEST_F(Computer, AHelicopterThatIsDestroyedOnTheGroundAlarmsItsOwnSide) {
    Start(R"(
        place "Light Helicopter" 300 -500 side 2 key 20
        place "Scout Car" 340 -500 side 2 key 21
        place "Scout Car" 260 -500 key 22)");
    Run(2);
    aiveh_Destroy(Key(20));
    Run(2);
    EXPECT_EQ(Key(21).ai->alert, AiAlert::kRed);
    EXPECT_EQ(Key(22).ai->alert, AiAlert::kGreen);
}

TEST_F(Computer, APilotLandsWhereHeIsTold) {
    Start(R"(
        route tour 300 -350 above 30 radius 20, 450 -300 above 30 radius 20
        place "Light Helicopter" 300 -500 key 20 route tour
        place "Guard Rifleman" 296 -500 key 11
        when object 20 reached tour point 1 do set object 20 landing)",
          "IF past 0 ENTER ssn2ssn 11 20 END");
    const DCB& helicopter = Key(20);
    ASSERT_TRUE(RunUntil([&] { return helicopter.ai->state == AiState::kHeloLand; }, 60));
    EXPECT_GT(HeightAboveGround(helicopter), 15);
    double touchdown = 0;  // metres a second
    RunUntil(
        [&] {
            if (HeightAboveGround(helicopter) < 1)
                touchdown = std::max(touchdown, InMetres(helicopter.prev_loc.pos.z - helicopter.loc.pos.z) * 62.5);
            return false;
        },
        20);
    EXPECT_LT(touchdown, 2.5);
    EXPECT_LT(HeightAboveGround(helicopter), 0.1);
    EXPECT_LT(KmPerHour(helicopter), 1);
    EXPECT_EQ(helicopter.hit_points, helicopter.def->hit_points);
}

TEST_F(Computer, AMineStopsATruck) {
    Start(R"(
        route road once 300 -300 radius 8
        place "Gun Truck" 300 -470 side 2 key 20 route road
        place "Galesworn Rifleman" 296 -470 side 2 key 10)",
          "IF past 0 ENTER ssn2ssn 10 20 END");
    ServerSettings.unlimited_vehicles = 1;
    const FixVec3 mine = Metres(300, -420, 11);
    Fire("AV_Mine", Aimed(mine, mine - Metres(0, 0, 1)), &PlaceSoldier(0, 0, 1));
    const DCB& truck = Key(20);
    ASSERT_TRUE(RunUntil([&] { return truck.flags.Has(DcbFlag::kHusk); }, 30));
    Run(8);
    EXPECT_LT(Between(truck, mine), 20);
}

// Its rounds are all that a truck ever has without one.
TEST_F(Computer, ATrucksGunIsFilledUpOnAPadOfItsSide) {
    NetGame.game_type = GameType::kTeamDeathmatch;
    Start(R"(
        place "Rearming Pad" 300 -480 side 1
        place "Rearming Pad" 340 -480 side 1
        place "Gun Truck" 300 -480 side 1 key 20
        place "Gun Truck" 340 -480 side 2 key 21)");
    dcb_BuildFarpList();
    const auto gun_of = [](const DCB& truck) -> VehicleDcb& {
        for (VehicleDcb& gun : dcb_Vehicles()) {
            if (gun.parent == &truck) return gun;
        }
        throw std::runtime_error("it has no gun");
    };
    for (const int32_t key : {20, 21}) {
        objwpn_GetMountedSlot(gun_of(Key(key)))->clip_rounds = 0;
        *objwpn_GetMountedReserve(gun_of(Key(key))) = 0;
    }
    const auto run = [&](const auto& condition, double seconds) {
        return RunUntil([&] { return server_RearmVehicles(), condition(); }, seconds);
    };
    EXPECT_TRUE(run([&] { return objwpn_HasStartRounds(gun_of(Key(20))); }, 8));
    EXPECT_EQ(objwpn_GetMountedSlot(gun_of(Key(21)))->clip_rounds, 0);

    VehicleDcb& truck = *AsVehicle(&Key(20));
    Hold(Man(truck), Keys::kAhead);
    EXPECT_TRUE(run([&] { return Between(truck, Metres(300, -480)) > 15 && !dcb_LinkTeamTest(truck); }, 8));
    NetGame.game_type = {};
}

TEST_F(Computer, AWreckLiesWithoutItsRidersAndOneThatPlayersDriveComesBack) {
    Start(R"(
        place "Troop Carrier" 150 -500 key 19
        place "Scout Car" 200 -500 key 20
        place "Gun Truck" 250 -500 key 21
        place "Tank" 300 -500 key 22
        place "Motorbike" 350 -500 key 23
        place "Amphibian" 400 -500 key 24
        place "Light Helicopter" 450 -500 key 25
        place "Patrol Boat" 900 -500 z 8 key 26
        place "Ore Train" 500 -500 key 27
        place "Strike Plane" 550 -500 above 25 hover key 28 ai plane
        place "Gunship" 600 -500 above 25 hover key 29 ai gunship)");
    ServerSettings.unlimited_vehicles = 1;
    std::vector<DCB*> riders;
    for (int32_t key = 19; key <= 26; ++key) {
        while (const std::optional<Seat> seat = seat_FindFree(nullptr, Key(key))) {
            DCB& rider = Place("Guard Rifleman", Key(key).loc.pos);
            seat_Enter(seat->point, *seat->carrier, rider);
            ASSERT_TRUE(rider.controlled);
            riders.push_back(&rider);
        }
    }
    Run(1);
    Key(19).loc.pos.z += 25 * kFixOne;
    for (int32_t key = 19; key <= 29; ++key) {
        Key(key).loc.pos.y += 20 * kFixOne;
        aiveh_Destroy(Key(key));
    }
    Run(12);
    for (int32_t key = 19; key <= 29; ++key) {
        EXPECT_TRUE(Key(key).flags.Has(DcbFlag::kHusk)) << key;
        if (key != 26) {
            EXPECT_NEAR(HeightAboveGround(Key(key)), 0, 1.5) << key;
        }
    }
    for (const DCB* rider : riders) {
        EXPECT_FALSE(rider->controlled);
        EXPECT_LT(InMetres(rider->loc.pos.z), 13.5);
    }

    Run(20);
    for (int32_t key = 19; key <= 29; ++key) {
        const DCB& vehicle = Key(key);
        EXPECT_EQ(vehicle.hit_points, key <= 26 ? vehicle.def->hit_points : 0) << key;
        if (key <= 26) {
            EXPECT_LT(Between(vehicle, vehicle.start_loc.pos), 1) << key;
        }
    }
    ServerSettings.unlimited_vehicles = 0;
    aiveh_Destroy(Key(20));
    EXPECT_TRUE(RunUntil([] { return !dcb_FindByKey(20); }, 5));
}

}  // namespace
