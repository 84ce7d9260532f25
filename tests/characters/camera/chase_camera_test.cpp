// tests/characters/camera/chase_camera_test.cpp
//
// When these fail, the player looks out of his neck, from inside a wall, or away from who shot him.
#include "characters/chase_camera.h"

#include "code/items/itemdef.h"
#include "core/math/geometry.h"
#include "netgame/net_game.h"
#include "session/session.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "tests/support/island_view.h"
#include "tests/support/object_pools.h"
#include "weapons/local_player.h"

namespace {

void ExpectNear(FixVec3 actual, FixVec3 expected, double metres = 0.002) {
    EXPECT_LT(math_FixToFloat(math_Distance(actual, expected)), metres)
        << math_FixToFloat(actual.x) << ", " << math_FixToFloat(actual.y) << ", " << math_FixToFloat(actual.z);
}

// A soldier alone on level ground at height 0.
class Camera : public testing::Test {
protected:
    Camera() {
        math_InitSinTable();
        item_.type = ItemType::kPerson;
        soldier_.def = &item_;
        soldier_.loc = soldier_.prev_loc = {Metres(10, 20, 0.95)};
        soldier_.view_offset = Metres(0.1, 0, 0.75);
        LocalPlayer.dcb = &soldier_;
        NetGame.is_host = true;
        EnvDef.water_level = 0;
        camera_Reset(kCameraFirstPerson);
    }
    ~Camera() override {
        LocalPlayer = {};
        ChaseCamera = {};
        NetGame.is_host = false;
        gameTick = 0;
    }

    static Placement Settled() {
        for (int tick = 0; tick < 400; ++tick) camera_Frame();
        camera_Update();
        return ChaseCamera.view;
    }

    ItemDefS item_ = {};
    DCB soldier_ = {};
};

TEST_F(Camera, LooksThroughHisEyesWithRecoilLeanAndPain) {
    ExpectNear(Settled().pos, Metres(9.9125, 20, 1.7));
    soldier_.recoil = math_Degrees(1);
    soldier_.lean = math_Degrees(20);
    const Placement steady = Settled();
    EXPECT_EQ(std::pair(steady.pitch, steady.roll), std::pair(math_Degrees(2), math_Degrees(5)));

    LocalPlayer.hurt_level = 255;
    EnvDef.random_state = 0x2F3A5C71;
    const int32_t jolt = math_AngleBetween(Settled().yaw, steady.yaw);
    EXPECT_TRUE(jolt > 0 && jolt < math_Degrees(1));

    LocalPlayer.dcb = nullptr;
    EXPECT_EQ(Settled(), Placement{});
}

// Standing on it he would see from his feet.
TEST_F(Camera, IsTurnedOverOnlyWithTheVehicleInWhichHeSits) {
    ItemDefS car_item = {.type = ItemType::kVehicle};
    const ObjectPools pools;
    VehicleDcb& car = *AsVehicle(&pools.Add(PoolId::kVehicles, &car_item));
    car.loc = {Metres(10, 20, 0), 0, 0, kHalfTurn};
    car.crashed = 1;
    soldier_.parent = &car;
    ExpectNear(Settled().pos, Metres(9.9125, 20, 1.7));
    soldier_.controlled = &car;
    EXPECT_LT(Settled().pos.z, soldier_.loc.pos.z);
}

TEST_F(Camera, LooksAlongTheVehiclesWeaponWhileHisGunFiresThat) {
    ItemDefS tank_item = {.type = ItemType::kVehicle}, gun_item = {.type = ItemType::kObject};
    gun_item.attrib.Set(ItemAttrib::kEWeap);
    gun_item.display_point = 1;
    gun_item.input.view_point = tank_item.input.view_point = [](DCB& object) { return object.loc; };
    const ObjectPools pools;
    DCB& tank = pools.Add(PoolId::kVehicles, &tank_item);
    VehicleDcb& gun = *AsVehicle(&pools.Add(PoolId::kVehicles, &gun_item));
    tank.loc.pos = Metres(10, 20, 2);
    gun.loc.pos = Metres(10, 20, 3);
    gun.parent = &tank;
    soldier_.controlled = &gun;
    EXPECT_EQ(Settled().pos, gun.loc.pos);
    gun.gun_mode = GunMode::kUseParentWeapon;
    EXPECT_EQ(Settled().pos, tank.loc.pos);
}

TEST_F(Camera, ChasesFromBehindAndStaysAboveGroundAndWater) {
    camera_SetTarget(&soldier_, kCameraChase);
    ExpectNear(Settled().pos, Metres(10.1 + 0.125 - 1, 20.125, 1.825));

    ChaseCamera.distance = 10 * kFixOne;
    ChaseCamera.orbit_pitch = math_Degrees(45);
    EXPECT_EQ(Settled().pos.z, kFixOne / 4);
    EnvDef.water_level = kFixOne / 2;
    EXPECT_EQ(Settled().pos.z, kFixOne * 3 / 4);
}

TEST_F(Camera, FollowsWhomAFallenPlayerWatchesDownIntoACellar) {
    camera_SetTarget(&soldier_, kCameraChase);
    ChaseCamera.distance = 10 * kFixOne;
    ChaseCamera.orbit_pitch = math_Degrees(45);
    soldier_.flags.Set(DcbFlag::kIndoors);
    EnvDef.water_level = -kFixOne;
    const Placement own = Settled();
    EXPECT_EQ(own.pos.z, 0);

    DCB watcher = {.loc = {Metres(90, 0, 1)}, .view_offset = Metres(0, 0.8, 0)};
    LocalPlayer.dcb = &watcher;
    EXPECT_EQ(Settled(), own);
}

TEST_F(Camera, FollowsADrivenVehicleAlsoWhenItJumpsAcrossTheMap) {
    DCB car = {.loc = {Metres(900, -700, 1), kQuarterTurn}, .bound_radius = 2 * kFixOne};
    soldier_.controlled = &car;
    soldier_.ride_state = SeatKind::kDriver;
    soldier_.loc.yaw = kQuarterTurn;
    camera_SetTarget(&soldier_, kCameraChase);
    const Placement view = Settled();
    ExpectNear(ChaseCamera.focus, Metres(900, -700, 2), 0.4);
    ExpectNear(view.pos, Metres(900, -703.8, 3.3), 0.6);
    EXPECT_LT(math_AngleBetween(view.yaw, kQuarterTurn), math_Degrees(1));
}

TEST_F(Camera, StaysWithAGunnerAndNotWithHisGun) {
    DCB gun = {.loc = {Metres(11, 20, 0)}, .bound_radius = 2 * kFixOne};
    camera_SetTarget(&soldier_, kCameraChase);
    const Placement on_foot = Settled();
    soldier_.controlled = &gun;
    soldier_.ride_state = SeatKind::kGunner;
    EXPECT_EQ(Settled(), on_foot);
}

TEST_F(Camera, AFixedPointMovesUpWhenHeGetsFarAway) {
    camera_SetTarget(&soldier_, kCameraFixedPoint);
    const FixVec3 first = Settled().pos;
    EXPECT_NEAR(math_FlatLength(first - soldier_.loc.pos), 6 * kFixOne, 64);
    soldier_.loc.pos.x += 30 * kFixOne;
    EXPECT_EQ(Settled().pos, first);
    ExpectNear(Settled().pos, first + Metres(30, 0, 0));
}

TEST_F(Camera, MovesRoundTheBodyUntilItLooksAtTheKiller) {
    DCB killer = {.loc = {Metres(10, 60, 0.95)}};
    soldier_.killer = &killer;
    soldier_.flags.Set(DcbFlag::kDead);
    camera_SetTarget(&soldier_, kCameraDeathView);
    for (const double metres : {10.0, 9.0, 8.0, 7.0, 6.75, 6.516}) {
        EXPECT_NEAR(math_FixToFloat(ChaseCamera.distance), metres, 0.001);
        camera_Frame();
    }

    const Placement start = Settled();
    EXPECT_NEAR(math_FlatLength(start.pos - soldier_.loc.pos), 5 * kFixOne, 256);
    EXPECT_LT(math_AngleBetween(start.yaw, math_Bearing(soldier_.loc.pos - start.pos)), math_Degrees(1));
    gameTick = 64;
    const FixVec3 halfway = Settled().pos;
    gameTick = 5000;
    const Placement end = Settled();
    ExpectNear(end.pos, Metres(10, 15, 1.45));
    ExpectNear(halfway + halfway, start.pos + end.pos);
    EXPECT_LT(math_AngleBetween(end.yaw, kQuarterTurn), math_Degrees(1));
}

// At a network game's end.
TEST_F(Camera, DoesNotTurnFromAGuestWhoIsAliveToWhereHeWasKilledLongAgo) {
    NetGame.is_host = false;
    ChaseCamera.death_focus = Metres(900, -700);
    camera_SetTarget(&soldier_, kCameraDeathView);
    const Placement start = Settled();
    gameTick = 5000;
    EXPECT_EQ(Settled(), start);
}

TEST(CameraAtAHouse, StopsBeforeItsWall) {
    const IslandView island(test::Drawing::Recorded);
    island.Place("House", EyeAt(255, -500, 0, 0));
    DCB& soldier = island.Place("Galesworn Rifleman", EyeAt(250, -500, 0.95, 180));  // its back wall is at 252.3
    soldier.view_offset = Metres(0, 0, 0.75);
    island.Settle();
    LocalPlayer.dcb = &soldier;
    camera_Reset(kCameraChase);
    for (int tick = 0; tick < 60; ++tick) camera_Frame();

    for (const auto& [distance, x] : {std::pair(1.5, 251.125), {5.0, 252.05}, {7.9, 252.05}, {8.0, 257.875}}) {
        ChaseCamera.distance = math_FloatToFix(distance);
        camera_Update();
        EXPECT_NEAR(math_FixToFloat(ChaseCamera.view.pos.x), x, 0.1) << distance;
    }
}

}  // namespace
