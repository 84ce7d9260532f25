#include "code/classes/mounted_gun.h"

#include "ai/event_routines.h"
#include "code/seats/gunner.h"
#include "code/seats/seats.h"
#include "code/weapons/aiming.h"
#include "code/weapons/gun_groups.h"
#include "code/weapons/mounted_weapon.h"
#include "tests/code/yard.h"

namespace {

using testing::ElementsAre;

double Degrees(int32_t angle) { return angle / double{kOneDegree}; }

class MountedGun : public Yard {
protected:
    MountedGun() { seat_Enter(kUseGunPoint, gun_, gunner_); }

    VehicleDcb& gun_ = PlaceThing("Gun Post", At(0, 0, 0));
    PersonDcb& gunner_ = PlaceSoldier(-1, 0);
};

TEST_F(MountedGun, PointsWhereItsGunnerLooksAsFarAsItCanTurn) {
    const struct {
        int yaw, pitch, barrel_yaw, barrel_pitch;
    } cases[] = {{30, 10, 30, 10}, {-50, -8, -50, -8}, {100, 60, 75, 35}, {-90, -40, -75, -12}};
    for (const auto& c : cases) {
        gunner_.loc.yaw = math_Degrees(c.yaw);
        gunner_.loc.pitch = math_Degrees(c.pitch);
        Tick(2);
        for (const Placement& looks :
             {objwpn_GetMountMatrix(nullptr, gun_, nullptr).loc, objwpn_GunnerView(gunner_), gunner_.loc}) {
            EXPECT_NEAR(Degrees(looks.yaw), c.barrel_yaw, 0.05);
            EXPECT_NEAR(Degrees(looks.pitch), c.barrel_pitch, 0.05);
        }
        objwpn_PlaceGunner(gunner_, gun_);
        EXPECT_THAT(gunner_.loc.pos,
                    IsNear(At(0, 0, 0.95) - math_AlongYaw(gunner_.loc.yaw, math_FloatToFix(0.95)), 0.02));
    }
}

TEST_F(MountedGun, WithoutAModelAHitTiltsItsGunnersView) {
    gun_.graphic = nullptr;
    RoundSlot round = {};
    for (const auto& [came_from, tilt] : {std::pair(0, 8), {180, -8}}) {
        round.vel = math_AlongYaw(gunner_.loc.yaw + math_Degrees(came_from + 180), 100 * kFixOne);
        aifn_SoldierEvent(gunner_, ThinkEvent::kRoundHit, {.round = &round, .part = 1});
        EXPECT_EQ(objwpn_GunnerView(gunner_).pitch - gunner_.loc.pitch, math_Degrees(tilt)) << came_from;
    }
}

TEST_F(MountedGun, ATurretTakesItsTime) {
    gun_.def->attrib2.Set(ItemAttrib2::kIsTurret);
    gunner_.flags.Set(DcbFlag::kPlayer);
    gunner_.loc.yaw = math_Degrees(10);
    Tick(12);
    EXPECT_NEAR(Degrees(-gun_.gun_yaw << 16), 9.68, 0.05);
    Tick();
    EXPECT_NEAR(Degrees(-gun_.gun_yaw << 16), 10, 0.01);

    gunner_.flags.Clear(DcbFlag::kPlayer);
    gunner_.loc.yaw = math_Degrees(60);
    Tick();
    EXPECT_NEAR(Degrees(gunner_.loc.yaw), 14, 0.05);
}

TEST_F(MountedGun, NeverHoldsMoreThanItsStartRounds) {
    WeaponDef& weapon = *gun_.gun_slot.weapon;
    weapon.start_rounds = 200;
    weapon.clip_size = 50;
    EXPECT_EQ(objwpn_Reload(500, gun_), 150);
    EXPECT_EQ(objwpn_ClipCount(&gun_), 50);
    EXPECT_EQ(objwpn_TakeReserve(gun_, 170), 0);
    EXPECT_FALSE(objwpn_HasStartRounds(gun_));
    EXPECT_EQ(objwpn_AddToClip(gun_, INT32_MAX), 150);
    EXPECT_TRUE(objwpn_HasStartRounds(gun_));
    weapon.clip_size = -1;
    EXPECT_EQ(objwpn_Reload(10, gun_), -1);
    EXPECT_EQ(objwpn_ReserveCount(&gun_), 150);
}

TEST_F(MountedGun, ThrowsItsGunnerOffWhenItIsDestroyed) {
    gun_.hit_points = 0;
    Tick(2);
    EXPECT_TRUE(gun_.flags.HasAll({DcbFlag::kDead, DcbFlag::kHusk}));
    EXPECT_FALSE(gunner_.controlled || gunner_.cur_slot || seat_CanEnter(gun_, &gunner_));
}

TEST_F(MountedGun, RidesOnItsVehicleAndIsResetWithIt) {
    const auto [vehicle, gun] = PlaceLorry(At(30, 0, 0));
    VehicleDcb& gun_on_gun = PlaceThing("Gun Post", At(30, 0, 3));
    gun_on_gun.parent = &gun;
    seat_Enter(kUseGunPoint, gun, gunner_);
    EXPECT_EQ(gun_.holder, nullptr);
    vehicle.flags.Clear(DcbFlag::kStatic);
    vehicle.loc = {At(40, 5, 0), kQuarterTurn};
    vehicle.hit_points = 77;
    vehicle.flags.Set(DcbFlag::kIndoors);
    Tick();
    EXPECT_TRUE(gun.flags.Has(DcbFlag::kIndoors)) << "its gunner looks about in the garage";
    EXPECT_THAT(gun.loc.pos, IsNear(At(40, 5, 2), 0.01));
    EXPECT_NEAR(Degrees(gun.loc.yaw), 90, 0.01);
    EXPECT_EQ(gun.hit_points, 77);

    gun.gun_slot.clip_rounds = 3;
    vehicle.flags.Set(DcbFlag::kDead);
    objwpn_ResetGroupGuns(vehicle);
    Tick();
    EXPECT_TRUE(gun.flags.Has(DcbFlag::kHidden) && !gunner_.controlled && objwpn_HasStartRounds(gun));
    EXPECT_TRUE(gun_on_gun.flags.Has(DcbFlag::kHidden)) << "it stays in the air";
    vehicle.flags.Clear(DcbFlag::kDead);
    Tick();
    EXPECT_FALSE(gun.flags.Has(DcbFlag::kHidden) || gun_on_gun.flags.Has(DcbFlag::kHidden));
}

TEST(GunAim, MissingBarrelsAreTheFirstAndAnglesSnapToTheirLimits) {
    BarrelTable table = {5, 6};
    objwpn_FillMountTable(table);
    EXPECT_THAT(table, ElementsAre(5, 6, 0, 5, 6, 0, 5, 6, 0, 5, 6, 0, 5));

    const Aim aim = objwpn_AimAt({Metres(100, 100, 0), kQuarterTurn}, Metres(70, 140, 50));
    EXPECT_EQ(aim.ground_distance, 50 * kFixOne);
    EXPECT_EQ(aim.distance, 70 * kFixOne);
    EXPECT_NEAR(Degrees(aim.yaw), 36.87, 0.01);
    EXPECT_NEAR(Degrees(aim.pitch), 45, 0.01);

    int32_t near = 0x1000000 - 0x1FFFE, clear = near - 1;
    EXPECT_TRUE(objwpn_Clamp(near, 0x1000000, 0) && near == 0x1000000);
    EXPECT_FALSE(objwpn_Clamp(clear, 0x1000000, 0));
}

}  // namespace
