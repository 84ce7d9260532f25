// What every class of vehicle must do, whoever drives it.
#include <gmock/gmock.h>

#include <random>

#include "ai/ai_record.h"
#include "ai/net_state.h"
#include "code/draw/object_draw.h"
#include "code/netstream.h"
#include "code/objects/lifetime.h"
#include "code/objects/object_bounds.h"
#include "core/math/geometry.h"
#include "mission/create_object.h"
#include "netgame/net_game.h"
#include "render/models/control_drivers.h"
#include "server/settings.h"
#include "session/session.h"
#include "terrain/sky/env_def.h"
#include "tests/support/damage.h"
#include "tests/support/proving_ground.h"
#include "vehicles/body/body.h"
#include "vehicles/damage.h"
#include "vehicles/wreck.h"
#include "weapons/round_query.h"

namespace {

enum class InWater { kDrowns, kFloats };

struct Class {
    const char* name;
    const char* item;
    double top_km_per_hour;  // 0 = nobody can drive it
    InWater in_water = InWater::kDrowns;
    bool flies = false;

    bool IsBoat() const { return std::string_view(name) == "Boat"; }
};

void PrintTo(const Class& vehicle_class, std::ostream* out) { *out << vehicle_class.name; }

const Class kClasses[] = {
    {"Car", "Scout Car", 100},
    {"Truck", "Gun Truck", 70},
    {"Tank", "Tank", 45},
    {"Motorbike", "Motorbike", 90},
    {"Amphibian", "Amphibian", 55, InWater::kFloats},
    {"Boat", "Patrol Boat", 65, InWater::kFloats},
    {"Helicopter", "Light Helicopter", 190, InWater::kDrowns, true},
    {"Plane", "Strike Plane", 0, InWater::kDrowns, true},
    {"Train", "Ore Train", 0},
};

class EachClass : public testing::TestWithParam<Class>, public ProvingGround {
protected:
    const Class& kind = GetParam();

    // A boat on the lake, any other on the plain.
    VehicleDcb& AtHome(double above = 0) const { return Park(kind.item, kind.IsBoat() ? 820 : 300, 0, 90, above); }

    // Straight on: by a player's keys, or by its own mind.
    void SetOff(VehicleDcb& vehicle) const {
        if (kind.top_km_per_hour == 0)
            return Send(vehicle, vehicle.loc.pos + math_AlongYaw(vehicle.loc.yaw, 400 * kFixOne));
        Hold(Man(vehicle), Keys::kAhead);
        if (kind.flies) vehicle.ai->lift_height = 4 * kFixOne;
    }

    void Send(VehicleDcb& vehicle, FixVec3 point) const {
        AiRecord& ai = *vehicle.ai;
        ai.target = {.kind = GoalKind::kPoint, .point = point};
        ai.state = ai.next_state = ai.home_state = kind.flies ? AiState::kHeloFollowWp : AiState::kGroundFollowWp;
        if (!kind.flies) return;
        mission_StartRotor(vehicle);
        ai.lift_height = 4 * kFixOne;
    }

    // The most that it moves and tilts from where it is now.
    static std::pair<double, double> Unrest(const DCB& vehicle, int ticks) {
        const Placement start = vehicle.loc;
        int32_t moved = 0, tilted = 0;
        for (; ticks > 0; --ticks) {
            Tick();
            moved = std::max(moved, math_Length(vehicle.loc.pos - start.pos));
            tilted = std::max({tilted, math_AngleBetween(vehicle.loc.pitch, start.pitch),
                               math_AngleBetween(vehicle.loc.roll, start.roll),
                               math_AngleBetween(vehicle.loc.yaw, start.yaw)});
        }
        return {InMetres(moved), 1.0 * tilted / kOneDegree};
    }
};

INSTANTIATE_TEST_SUITE_P(Vehicles, EachClass, testing::ValuesIn(kClasses), testing::PrintToStringParamName());

using testing::Lt;
using testing::Pair;

TEST_P(EachClass, StaysWhereItIsParked) {
    const VehicleDcb& vehicle = kind.IsBoat() ? AtHome() : Park(kind.item, -50, 0, 30);
    const FixVec3 put = vehicle.loc.pos;
    Tick(kind.flies ? 2500 : 400);  // an aircraft settles on a slope very gently
    EXPECT_THAT(Unrest(vehicle, 1000), Pair(Lt(kind.IsBoat() ? 0.05 : 0.01), Lt(0.1)));
    EXPECT_LT(InMetres(math_Length(vehicle.loc.pos - put)), 0.4);
    EXPECT_EQ(vehicle.hit_points, vehicle.def->hit_points);
    if (!kind.IsBoat()) {
        EXPECT_NEAR(1.0 * vehicle.loc.pitch / kOneDegree, -13, 1);
    }
}

TEST_P(EachClass, ComesToRestAfterAFallOfFiveMetres) {
    const VehicleDcb& vehicle = AtHome(5);
    Tick(700);
    EXPECT_THAT(Unrest(vehicle, 200), Pair(Lt(kind.IsBoat() ? 0.05 : 0.01), Lt(0.1)));
    EXPECT_NEAR(HeightAboveGround(vehicle), kind.IsBoat() ? 7.4 : 0, 0.2);
    EXPECT_TRUE(vehicle.hit_points > 0 && !vehicle.crashed);
}

TEST_P(EachClass, IsStoppedByAWall) {
    VehicleDcb& vehicle = AtHome();
    const FixVec3 wall = vehicle.loc.pos + Metres(0, 70, 0);
    PlaceBlock(wall, {60, 2, 30});
    SetOff(vehicle);
    int32_t furthest = INT32_MIN;
    for (int tick = 0; tick < 1500 && vehicle.type_index != 0; ++tick) {
        Tick();
        furthest = std::max(furthest, vehicle.loc.pos.y - wall.y);
    }
    EXPECT_THAT(InMetres(furthest), testing::AllOf(testing::Gt(-8), Lt(-1)));
}

TEST_P(EachClass, FloatsOrDrownsInDeepWater) {
    VehicleDcb& vehicle = Park(kind.item, 850, 0, 0, 1.5);
    vehicle.flags.Set(DcbFlag::kIndestructible);  // which doesn't keep it from drowning
    const bool drowned = RunUntil([&] { return vehicle.hit_points <= 0; }, 45);
    EXPECT_EQ(drowned, kind.in_water == InWater::kDrowns);
    EXPECT_TRUE(vehicle.flags.Has(DcbFlag::kInWater));
    if (!drowned) {
        EXPECT_NEAR(HeightAboveGround(vehicle), 7.5, 0.3);
    }
}

TEST_P(EachClass, StandsDryOnTheLowestGroundOfAMapWithoutWater) {
    if (kind.IsBoat()) return;
    EnvDef.water_level = 0;
    const VehicleDcb& vehicle = Park(kind.item, 850, 0);
    Tick(200);
    EXPECT_FALSE(vehicle.flags.Has(DcbFlag::kInWater));
    EXPECT_NEAR(HeightAboveGround(vehicle), 0, 0.2);
}

TEST_P(EachClass, GathersSpeedTurnsTheWayItIsSteeredAndStops) {
    VehicleDcb& vehicle = AtHome();
    if (kind.top_km_per_hour == 0) {  // it steers itself
        const FixVec3 beside = vehicle.loc.pos + Metres(-150, 200, 0);
        Send(vehicle, beside);
        const auto is_there = [&] { return math_FlatLength(vehicle.loc.pos - beside) < 30 * kFixOne; };
        EXPECT_TRUE(RunUntil(is_there, 60)) << InMetres(math_FlatLength(vehicle.loc.pos - beside));
        EXPECT_GT(KmPerHour(vehicle), 10);
        EXPECT_EQ(vehicle.hit_points, vehicle.def->hit_points);
        return;
    }
    SetOff(vehicle);
    if (kind.flies) vehicle.ai->lift_height = 12 * kFixOne;
    DCB& driver = *vehicle.holder;
    Tick(560);
    EXPECT_THAT(KmPerHour(vehicle) / kind.top_km_per_hour, testing::AllOf(testing::Gt(0.6), Lt(1.1)));
    EXPECT_LT(math_AngleBetween(vehicle.loc.yaw, math_Degrees(90)), kOneDegree);

    Hold(driver, Keys::kAheadLeft);
    Tick(125);
    EXPECT_GT(math_Bearing(vehicle.vel) - math_Degrees(90), math_Degrees(kind.flies ? 3 : 15));
    Hold(driver, Keys::kNone);
    Tick(kind.flies ? 1200 : 500);
    EXPECT_LT(KmPerHour(vehicle), 1);
    EXPECT_EQ(vehicle.hit_points, vehicle.def->hit_points);
}

// It begins anew when it has left the map, is wrecked or on its roof, and now and then in case it is stuck.
TEST_P(EachClass, TenMinutesOfAnyControlsNeverPutItUnderTheGround) {
    VehicleDcb& vehicle = Park(kind.item, kind.IsBoat() ? 800 : 620, kind.IsBoat() ? 0 : -300);
    vehicle.respawn_count = 1;
    ServerSettings.unlimited_vehicles = 1;
    DCB* driver = nullptr;
    std::mt19937 random(16);
    double lowest = 0, fastest = 0, travelled = 0;
    for (int second = 0; second < 600; ++second) {
        const bool lost = !math_WithinBox(vehicle.loc.pos - At(412, -12, 0), 470 * kFixOne);
        if (second % 100 == 0 || lost || vehicle.hit_points <= 0 || vehicle.crashed) {
            if (driver) dcb_Free(driver);
            vehicle.loc = vehicle.start_loc;
            aiveh_Restore(vehicle);
            Tick(70);
            driver = kind.top_km_per_hour != 0 ? &Man(vehicle) : nullptr;
        }
        const auto keys = random() % 3 != 0
                              ? std::array{Keys::kAhead, Keys::kAheadLeft, Keys::kAheadRight}[random() % 3]
                              : static_cast<Keys>(random() % 9);
        if (driver) Hold(*driver, keys, FlagSet<Control>::FromBits(random() & random() & 0x3E0));
        if (!driver && second % 10 == 0) Send(vehicle, At(random() % 700, -1.0 * (random() % 450), 0));
        for (int tick = 0; tick < 62 && vehicle.hit_points > 0; ++tick) {
            Tick();
            if (vehicle.hit_points <= 0) break;
            lowest = std::min(lowest, HeightAboveGround(vehicle));
            fastest = std::max(fastest, InMetres(math_Length(vehicle.loc.pos - vehicle.prev_loc.pos)));
            travelled += KmPerHour(vehicle) / 225;
        }
    }
    EXPECT_GT(lowest, -0.75);
    EXPECT_LT(fastest, 1.5);
    EXPECT_GT(travelled, 1000);
}

class Driven : public testing::Test, public ProvingGround {};

TEST_F(Driven, ASlideBringsNoHeavyVehicleToFullSpeedAtOnce) {
    VehicleDcb& car = Park("Scout Car", 300, 0, 90);
    car.def->physics.acceleration = 12;
    Hold(Man(car), Keys::kAhead);
    Tick(100);
    const int32_t speed = car.speed;
    car.slide_dir = aiveh_AxesOf(car).left;
    car.slide_stamp = 1;
    Tick();
    EXPECT_NEAR(car.speed, speed, 100);
}

TEST_F(Driven, WheelsThatSpinGripAgainInReverseToo) {
    VehicleDcb& car = Park("Scout Car", 300, 0, 90);
    Hold(Man(car), Keys::kBack);
    car.wheel_spin = kHalfTurn / 5;
    Tick(300);
    ASSERT_LT(car.speed, 0);
    EXPECT_EQ(car.wheel_spin, 0);
}

// Forwards is negative: the two axes would cancel each other.
TEST_F(Driven, AStickPushedFullyForwardsAndToTheRightSteersToTheRight) {
    VehicleDcb& car = Park("Scout Car", 300, 0, 90);
    Man(car).ctrl_extra = {-127, 127, 0};
    Tick(125);
    EXPECT_GT(KmPerHour(car), 10);
    EXPECT_LT(car.loc.yaw, math_Degrees(75));
}

// Else it goes on turning after he has let go, and in the end the other way.
TEST_F(Driven, AVehicleTurnsAsLongAsTheStickIsHeldToTheSide) {
    for (const char* item : {"Scout Car", "Tank", "Motorbike", "Patrol Boat", "Light Helicopter"}) {
        const bool flies = item == std::string_view("Light Helicopter");
        VehicleDcb& vehicle = Park(item, item == std::string_view("Patrol Boat") ? 850 : 300, 0, 90);
        vehicle.def->physics.turn_rate = std::min(vehicle.def->physics.turn_rate, 50 * 192426);
        DCB& driver = Man(vehicle);
        if (flies) vehicle.ai->lift_height = 12 * kFixOne;
        Tick(200);
        for (const int8_t throttle : {-127, 45}) {
            if (flies && throttle > 0) continue;  // the wind turns its nose ahead again
            driver.ctrl_extra = {throttle, 0, 0};
            Tick(300);
            const int8_t left = -127;
            driver.ctrl_extra = {throttle, flies ? int8_t{0} : left, flies ? left : int8_t{0}};
            Tick(100);
            const int32_t side = vehicle.spin.yaw > 0 ? 1 : -1;
            for (int tick = 0; tick < 500; ++tick) {
                Tick();
                ASSERT_GT(vehicle.spin.yaw * side, 0) << item << " in tick " << tick << " at " << int{throttle};
            }
            driver.ctrl_extra = {throttle, 0, 0};
            const int32_t yaw = vehicle.loc.yaw;
            Tick(200);
            EXPECT_LT(math_AngleBetween(vehicle.loc.yaw, yaw), math_Degrees(20)) << item << " at " << int{throttle};
        }
        dcb_Free(&driver);
        dcb_Free(&vehicle);
    }
}

TEST_F(Driven, WhoTakesTheWheelFindsTheHandBrakeReleased) {
    VehicleDcb& car = Park("Scout Car", 300, 0, 90);
    DCB& player = Man(car);
    Hold(player, Keys::kNone, Control::kExtraKey2);
    Tick(10);
    EXPECT_TRUE(car.hand_brake);
    dcb_Free(&player);
    Tick(10);
    Man(car).flags.Clear(DcbFlag::kPlayer);
    car.ai->target = {.kind = GoalKind::kPoint, .point = car.loc.pos + Metres(0, 400, 0)};
    Tick(200);
    EXPECT_GT(KmPerHour(car), 10);
}

TEST_F(Driven, AnAmphibianThatWasBrakedIntoTheWaterSwimsOn) {
    VehicleDcb& amphibian = Park("Amphibian", 850, 0, 90);
    Tick(200);
    amphibian.hand_brake = 1;
    Hold(Man(amphibian), Keys::kAhead);
    Tick(300);
    EXPECT_GT(KmPerHour(amphibian), 5);
}

TEST_F(Driven, APilotsEyesTurnWithHisPedalsAndTheHullFollowsThem) {
    VehicleDcb& helicopter = Park("Light Helicopter", 300, 0, 90, 30);
    DCB& pilot = Man(helicopter);
    pilot.control_bits.Clear(Control::kFreeLook);
    pilot.loc.yaw = helicopter.loc.yaw;
    helicopter.ai->lift_height = 30 * kFixOne;
    pilot.ctrl_extra = {0, 0, 127};
    Tick(120);
    EXPECT_LT(pilot.loc.yaw, math_Degrees(40));
    EXPECT_LT(math_AngleBetween(pilot.loc.yaw, helicopter.loc.yaw), math_Degrees(25));
    pilot.ctrl_extra = {};
    Tick(200);
    EXPECT_LT(math_AngleBetween(pilot.loc.yaw, helicopter.loc.yaw), math_Degrees(2));
}

TEST_F(Driven, AHelicoptersGunTurnsToItsTargetWhicheverWayTheHullTurns) {
    VehicleDcb& helicopter = Park("Light Helicopter", 300, 0, 90, 30);
    DCB& pilot = Man(helicopter);
    AiRecord& ai = *helicopter.ai;
    ai.lift_height = 30 * kFixOne;
    for (const int8_t pedals : {-127, 127}) {
        pilot.ctrl_extra = {0, 0, pedals};
        ai.turret_place.yaw = 0;
        ai.turret_place2.yaw = math_Degrees(90);
        Tick(60);
        EXPECT_GT(ai.turret_place.yaw, kOneDegree);
    }
}

TEST_F(Driven, TheMiddleWheelsOfATruckStandBetweenThoseOfTheirSide) {
    VehicleDcb& truck = Park("Gun Truck", 300, 0);
    const auto lifts = [&](std::array<int32_t, 4> offsets, int32_t physics) {
        truck.wheel_offset = offsets;
        truck.def->physics.physics = physics;
        objdraw_RunPreDraw(truck);
        const auto first = std::begin(ControlRegisters) + ControlDriver("VEHICLE_TIRE00");
        std::vector<int32_t> values;
        std::transform(first, first + 6, std::back_inserter(values), [](const auto& each) { return each.value; });
        return values;
    };
    const auto on_left_kerb = testing::ElementsAre(8000, 0, 8000, 0, 8000, 0);
    EXPECT_THAT(lifts({8000, 0, 0, 8000}, 1), on_left_kerb);
    EXPECT_THAT(lifts({8000, 0, 8000, 0}, 0), on_left_kerb);
}

// It stopped dead: in every tick it slid the other way.
TEST_F(Driven, AnOverturnedVehicleSlidesOnBackwardsToo) {
    for (const char* item : {"Scout Car", "Gun Truck", "Motorbike"}) {
        VehicleDcb& vehicle = Park(item, 300, 0, 90, 1.5);
        const FixVec3 from = vehicle.loc.pos;
        vehicle.loc.roll = math_Degrees(150);
        vehicle.speed = vehicle.vel.y = -15000;
        vehicle.tumbling = 1;
        vehicle.flags.Set({DcbFlag::kAirborne, DcbFlag::kRigidBody});
        Tick(400);
        EXPECT_GT(InMetres(math_FlatLength(vehicle.loc.pos - from)), 10) << item;
        dcb_Free(&vehicle);
    }
}

// The host tells of it in steps of 1.4 degrees.
TEST_F(Driven, AGuestSeesATurretTurnSmoothly) {
    VehicleDcb& tank = Park("Tank", 300, 0);
    NetGame.is_host = false;
    tank.net_tick = 1;
    const int32_t from = tank.ai->turret_place.yaw, step = 1 << 24;
    tank.ai->turret_place2.yaw = from + step;
    Tick();
    EXPECT_LT(tank.ai->turret_place.yaw - from, step / 4);
    Tick(40);
    EXPECT_NEAR(tank.ai->turret_place.yaw - from, step, step / 50);
}

class Harmed : public testing::Test, public ProvingGround {};

// Else a rifle turns a tank on its side.
TEST_F(Harmed, OnlyARoundAsHeavyAsAShellRocksATank) {
    VehicleDcb& tank = Park("Tank", 300, 0, 90);
    tank.flags.Set(DcbFlag::kIndestructible);
    for (const int grains : {150, 25'000}) {
        Ammo("AMMO_762").weight_in_grains = grains;
        Fire("AMMO_762", Aimed(At(250, 0, 1), tank.loc.pos + Metres(0, 0, 0.8)));
        int32_t tilt = 0;
        for (int tick = 0; tick < 100; ++tick) {
            Tick();
            tilt = std::max(tilt, math_Abs(tank.loc.roll));
        }
        EXPECT_EQ(tilt > kOneDegree, grains == 25'000);
    }
}

// Else it is drawn twice as large, and hit four times as high.
TEST_F(Harmed, ARoundMeetsAVehicleAtTheSizeThatItsItemGivesIt) {
    VehicleDcb& tank = Park("Tank", 300, 0);
    const auto height_at = [&](int scale) {
        tank.def->scale = scale * kFixOne;
        render_CalcObjectSphere(tank);
        Tick();
        RoundQuery query = *rounds_InitQuery(tank.loc.pos + Metres(0, 0, 30), tank.loc.pos);
        return InMetres(rounds_HitTestWorld(query).HitPoint().z - tank.loc.pos.z);
    };
    const double height = height_at(1);
    EXPECT_GT(height, 1);
    EXPECT_NEAR(height_at(2), 2 * height, 0.01);
}

// Else it stays as it was pushed, with its nose in the road.
TEST_F(Harmed, AParkedCarThatWasRammedStandsLevelAgain) {
    VehicleDcb &rammer = Park("Scout Car", 300, 0, 90), &parked = Park("Scout Car", 300, 22, 165);
    Hold(Man(rammer), Keys::kAhead);
    Tick(250);
    EXPECT_GT(math_FlatLength(parked.loc.pos - parked.start_loc.pos), kFixOne / 2);
    Hold(*rammer.holder, Keys::kBack);
    Tick(400);
    EXPECT_LT(std::max(math_Abs(parked.loc.pitch), math_Abs(parked.loc.roll)), kOneDegree);
    EXPECT_NEAR(HeightAboveGround(parked), 0, 0.05);
}

// At full speed it would slip in underneath, or in at the door.
TEST_F(Harmed, WhatStandsOnTheGroundStopsACar) {
    VehicleDcb& car = Park("Scout Car", 300, 0, 180);
    DCB& driver = Man(car);
    for (const char* item : {"Gun Truck", "Container", "Lamp Post", "Pine", "House", "Relay Station"}) {
        DCB& obstacle = Place(item, At(200, 0, 0));
        car.loc = car.prev_loc = car.start_loc;
        Hold(driver, Keys::kAhead);
        const bool came_through = RunUntil([&] { return car.loc.pos.x < obstacle.loc.pos.x; }, 12);
        EXPECT_FALSE(came_through) << item;
        dcb_Free(&obstacle);
        collide_BuildLists();
    }
}

// Each has moved on before the other has pushed it back, or they never hear of each other.
TEST_F(Harmed, TwoThatMeetAtFullSpeedDoNotDriveThroughEachOther) {
    constexpr std::pair<const char*, double> kWidths[] = {
        {"Scout Car", 1.7}, {"Amphibian", 1.8}, {"Gun Truck", 2.2}, {"Motorbike", 0.5}};
    for (const auto& [item, width] : kWidths) {
        VehicleDcb &car = Park(item, 230, 0), &other = Park(item, 370, 0, 180);
        for (VehicleDcb* each : {&car, &other}) Hold(Man(*each), Keys::kAhead);
        const bool passed = RunUntil([&] { return car.loc.pos.x > other.loc.pos.x; }, 12);
        EXPECT_TRUE(!passed || InMetres(math_Abs(car.loc.pos.y - other.loc.pos.y)) > 0.9 * width) << item;
        EXPECT_LT(KmPerHour(car), 50) << item;
        dcb_Free(&car);
        dcb_Free(&other);
        collide_BuildLists();
    }
}

// Parked ones sleep, and hung in the air.
TEST_F(Harmed, WhatAVehicleIsParkedOnIsGoneAndItFalls) {
    for (const char* item : {"Scout Car", "Tank", "Motorbike", "Light Helicopter"}) {
        DCB& roof = PlaceBlock(At(300, 0, 1), {8, 8, 1});
        VehicleDcb& vehicle = Park(item, 300, 0, 0, 2.1);
        Tick(600);
        ASSERT_NEAR(HeightAboveGround(vehicle), 2, 0.05) << item;
        dcb_Free(&roof);
        collide_BuildLists();
        Tick(300);
        EXPECT_NEAR(HeightAboveGround(vehicle), 0, 0.05) << item;
        dcb_Free(&vehicle);
    }
}

// Else whoever jumps off the wreck is flung as far as off the moving car.
TEST_F(Harmed, ACarHitAtFullSpeedLiesStillAsAWreck) {
    VehicleDcb& car = Park("Scout Car", 300, 0, 90);
    Hold(Man(car), Keys::kAhead);
    Tick(400);
    ASSERT_GT(KmPerHour(car), 50);
    aiveh_Destroy(car);
    Tick(200);
    EXPECT_EQ(std::pair(car.vel, car.speed), std::pair(FixVec3{}, 0));
}

// Else the water puts its fire out at once.
TEST_F(Harmed, ABoatHitUnderWayDriftsToAStopBeforeItSinks) {
    VehicleDcb& boat = Park("Patrol Boat", 850, 0, 90);
    Hold(Man(boat), Keys::kAhead);
    Tick(400);
    ASSERT_GT(KmPerHour(boat), 30);
    aiveh_Destroy(boat);
    Tick(20);
    const int32_t afloat = boat.loc.pos.z;
    ASSERT_TRUE(RunUntil([&] { return boat.vel.x == 0 && boat.vel.y == 0; }, 10));
    EXPECT_LT(InMetres(afloat - boat.loc.pos.z), 0.1);
    Tick(600);
    EXPECT_GT(InMetres(afloat - boat.loc.pos.z), 2);
}

TEST_F(Harmed, ALightWreckNeitherStopsATankNorIsMoved) {
    ServerSettings.unlimited_vehicles = 1;
    VehicleDcb &tank = Park("Tank", 300, 0, 90), &wreck = Park("Scout Car", 300, 25, 20);
    aiveh_Destroy(wreck);
    Tick(400);
    const FixVec3 lay = wreck.loc.pos;
    Hold(Man(tank), Keys::kAhead);
    Tick(500);
    EXPECT_GT(InMetres(tank.loc.pos.y - lay.y), 10);
    EXPECT_LT(InMetres(math_FlatLength(wreck.loc.pos - lay)), 0.1);
}

TEST_F(Harmed, ABurningHelicopterSpinsUnlessItsPilotLooksRound) {
    for (const bool looks_round : {false, true}) {
        VehicleDcb& helicopter = Park("Light Helicopter", 300, 0, 90, 30);
        DCB& pilot = Man(helicopter);
        pilot.control_bits.SetIf(looks_round, Control::kFreeLook);
        pilot.loc.yaw = helicopter.loc.yaw;
        helicopter.ai->lift_height = 30 * kFixOne;
        helicopter.hit_points = helicopter.def->critical_hp;
        const int32_t yaw = helicopter.loc.yaw;
        Tick(200);
        EXPECT_EQ(math_AngleBetween(helicopter.loc.yaw, yaw) > math_Degrees(20), !looks_round);
        dcb_Free(&pilot);
        dcb_Free(&helicopter);
    }
}

// Else it keeps the roll with which it fell, one skid in the hill.
TEST_F(Harmed, AHelicoptersWreckLiesAlongTheSlope) {
    ServerSettings.unlimited_vehicles = 1;
    VehicleDcb& helicopter = Park("Light Helicopter", -50, 0, 90, 40);
    aiveh_Destroy(helicopter);
    Tick(900);
    const FixVec3 up = aiveh_AxesOf(helicopter).up;
    const double size = std::hypot(up.x, up.y, up.z);
    EXPECT_NEAR(up.x / size, std::sin(0.262), 0.05);
    EXPECT_NEAR(up.z / size, std::cos(0.262), 0.05);
}

// A client's vehicle must survive whatever it is told.
TEST_P(EachClass, NoDamageToItsNetworkRecordHarmsAClient) {
    VehicleDcb& vehicle = AtHome();
    SetOff(vehicle);
    Tick(120);
    uint8_t body[32];
    StateStream out = {vehicle, StateMode::kHostWrites, kVehicleStateKind};
    out.out = BoundedWriter(body);
    out.reference = vehicle.loc.pos;
    ASSERT_TRUE(ai_NetPackVehicle(out));
    const Bytes record(out.out.Written().begin(), out.out.Written().end());
    const auto hear = [&](const Bytes& bytes) {
        StateStream in = {vehicle, StateMode::kClientReads, kVehicleStateKind, ByteReader(bytes)};
        in.reference = out.reference;
        ai_NetPackVehicle(in);
        Tick(8);
    };

    NetGame.is_host = false;
    ForEachDamage(record, hear);
    hear(record);
    EXPECT_FALSE(vehicle.flags.Has(DcbFlag::kDead));
    EXPECT_LT(InMetres(math_FlatLength(vehicle.net_target - out.reference)), 0.1);
}

}  // namespace
