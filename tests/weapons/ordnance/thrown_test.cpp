// tests/weapons/ordnance/thrown_test.cpp
//
// Grenades, stones and the charges that stay where they land.
#include <gmock/gmock.h>

#include "characters/animation/body_parts.h"
#include "code/objects/lifetime.h"
#include "netgame/net_game.h"
#include "terrain/sky/env_def.h"
#include "tests/support/battlefield.h"

namespace {

class Thrown : public testing::Test, public Battlefield {
protected:
    // Answers the object that it has become; null when there is none.
    DCB* Lay(std::string_view ammo, FixVec3 from) {
        const RoundSlot& round = *Fire(ammo, {from}, &owner_);
        Follow(round);
        for (DCB& object : dcb_Vehicles()) {
            if (object.ammo_type == round.ammo_type && object.net_id == round.net_id) return &object;
        }
        return nullptr;
    }

    PersonDcb& owner_ = PlaceSoldier(-40, 0, 1);
};

TEST_F(Thrown, AGrenadeComesToRestOnItsSideAndGoesOffWithItsFuse) {
    const RoundSlot& grenade = *Fire("AMMO_GRENADE", {At(0, 0, 1.7), 0, math_Degrees(20)}, &owner_);
    Tick(200);
    EXPECT_EQ(std::pair(grenade.loc.pos.z, grenade.loc.roll), std::pair(At(0, 0, 0).z, math_Degrees(90)));
    EXPECT_NEAR(InMetres(grenade.loc.pos.x - At(0, 0, 0).x), 38, 8);

    const PersonDcb& enemy = PlaceSoldier(InMetres(grenade.loc.pos.x - At(0, 0, 0).x), 2);
    EXPECT_EQ(200 + Follow(grenade), Ammo("AMMO_GRENADE").max_age);
    EXPECT_EQ(std::tuple(enemy.hit_points, enemy.killer), std::tuple(780, &owner_));
}

// Slow ones too, which no longer bounce.
TEST_F(Thrown, NothingFallsThroughAFloorOrRollsThroughAWall) {
    PlaceBlock(At(0, 0, 20), {3, 3, 0.05f});
    for (const int side : {-3, 3}) {
        PlaceBlock(At(side, 0, 24), {0.05f, 3.1f, 4});
        PlaceBlock(At(0, side, 24), {3.1f, 0.05f, 4});
    }
    for (const char* ammo : {"AMMO_GRENADE", "AMMO_STONE", "satchel", "claymore"}) {
        Ammo(ammo).kz_damage = 0;
        for (int i = 0; i < 60; ++i) {
            const Placement hand = {At(2.5 - i % 6, 0, 21), math_Degrees(i * 37), math_Degrees(10 - i * 7 % 100)};
            const RoundSlot& round = *rounds_Fire(
                {.loc = hand, .ammo = ammo_FindByName(ammo), .speed_scale = static_cast<uint8_t>(4 * i + 2)});
            ASSERT_LT(Follow(round), 600) << ammo << i;
            ASSERT_TRUE(math_WithinBox(round.loc.pos - At(0, 0, 20), 3 * kFixOne)) << ammo << i;
            ASSERT_NEAR(round.loc.pos.z, At(0, 0, 20.05).z, kFixOne / 25) << ammo << i;
            for (DCB& charge : dcb_Vehicles()) dcb_Free(&charge);  // or the next lands on it
        }
    }
}

TEST_F(Thrown, TreesAreInTheWayWithTheirTrunksOnly) {
    Place("Pine", At(8, 0, 0));
    const Placement through_crown = {At(0, 1, 1.7), 0, math_Degrees(20)},
                    from_above = {At(8, 1, 14), 0, math_Degrees(-90)};
    for (const char* ammo : {"AMMO_GRENADE", "AMMO_STONE"}) {
        const RoundSlot& thrown = *Fire(ammo, through_crown);
        Follow(thrown);
        EXPECT_GT(InMetres(thrown.loc.pos.x - At(0, 0, 0).x), 25) << ammo;
        const RoundSlot& dropped = *Fire(ammo, from_above);
        Follow(dropped);
        EXPECT_EQ(dropped.loc.pos.z, At(0, 0, 0).z) << ammo;
    }
    const RoundSlot& at_trunk = *Fire("AMMO_GRENADE", {At(0, 0, 1.7)});
    Follow(at_trunk);
    EXPECT_LT(at_trunk.loc.pos.x, At(8, 0, 0).x);
}

TEST_F(Thrown, WaterBrakesAGrenadeWhichSinksAndStillExplodes) {
    EnvDef.water_level = At(0, 0, 2).z;
    const PersonDcb& diver = PlaceSoldier(9, 0);
    const RoundSlot& grenade = *Fire("AMMO_GRENADE", {At(0, 0, 2.5)}, &owner_);
    Follow(grenade);
    EXPECT_LT(math_Distance(grenade.loc.pos, At(8, 0, 0)), kFixOne);
    EXPECT_EQ(diver.hit_points, 780);
}

TEST_F(Thrown, AStoneHurtsOnceAndFallsOffHim) {
    PersonDcb& enemy = PlaceSoldier(3, 0);
    const RoundSlot& stone = *Fire("AMMO_STONE", Aimed(At(0, 0, 1.5), Bone(enemy, kPartChest)), &owner_);
    Follow(stone);
    EXPECT_THAT(told, testing::ElementsAre(ThinkEvent::kRoundHit));
    EXPECT_LT(stone.loc.pos.x, enemy.loc.pos.x);
}

TEST_F(Thrown, ASatchelRidesOnWhatItLandsOnUntilItsOwnerFiresIt) {
    DCB& crate = Place("Crate", At(1, 0, 0));
    crate.move_fn = [](DCB& self) {
        self.prev_loc = self.loc;
        self.loc.pos.y += self.speed;
    };
    DCB* satchel = Lay("satchel", At(0, 0, 1.2));
    ASSERT_TRUE(satchel);
    EXPECT_EQ(satchel->parent, &crate);

    crate.speed = kFixOne / 10;
    Tick(100);
    EXPECT_NEAR(satchel->loc.pos.y, At(0, 10, 0).y, kFixOne / 8);
    Fire("AMMO_DETONATOR", {}, &PlaceSoldier(-50, 0, 1));
    Tick(5);
    EXPECT_EQ(crate.hit_points, 200);
    Fire("AMMO_DETONATOR", {}, &owner_);
    Tick(2);
    EXPECT_EQ(std::tuple(satchel->type_index, crate.hit_points), std::tuple(0, 0));
}

TEST_F(Thrown, AChargeGoesOffWhenItIsShotOrCaughtInABlast) {
    DCB *first = Lay("satchel", At(0, 0, 1)), *second = Lay("satchel", At(4, 0, 1));
    const PersonDcb& enemy = PlaceSoldier(16, 0);  // beyond the reach of the first
    Tick(70);
    Fire("AMMO_556", Aimed(At(2, 5, 2), first->loc.pos + Metres(0, 0, 0.04)), &owner_);
    Tick(5);
    EXPECT_EQ(first->type_index + second->type_index, 0);
    EXPECT_LT(enemy.hit_points, 1000);
}

TEST_F(Thrown, AClaymoreWaitsForAnEnemyInFrontOfIt) {
    const DCB* claymore = Lay("claymore", At(0, 0, 1));
    PersonDcb &behind = PlaceSoldier(-1, 0), &comrade = PlaceSoldier(6, 1, 1);
    Tick(200);
    ASSERT_NE(claymore->type_index, 0);

    const PersonDcb& enemy = PlaceSoldier(6, -1);
    Tick(15);
    EXPECT_EQ(claymore->type_index, 0);
    EXPECT_LT(enemy.hit_points, 800);
    EXPECT_EQ(std::tuple(behind.hit_points, comrade.hit_points), std::tuple(1000, 1000));
}

TEST_F(Thrown, AMineWaitsForAnEnemyVehicleThatMoves) {
    const DCB* mine = Lay("AV_Mine", At(0, 0, 1));
    DCB& car = Place("Scout Car", mine->loc.pos + Metres(1.5, 0, 0), 0, 2);
    car.move_fn = nullptr;
    Tick(100);
    ASSERT_NE(mine->type_index, 0);
    car.speed = kFixOne / 10;
    Tick(2);
    EXPECT_EQ(std::tuple(mine->type_index, car.hit_points), std::tuple(0, 0));
}

TEST_F(Thrown, HeKeepsThreeSatchelsAndWithoutAnObjectTheRoundEndsByItself) {
    for (int i = 0; i < 5; ++i) Lay("satchel", At(10 - i, 0, 1));
    int laid = 0;
    for (const DCB& object : dcb_Vehicles()) laid += object.holder == &owner_;
    EXPECT_EQ(laid, 3);

    NetGame = {.networked = true};
    EXPECT_EQ(Lay("satchel", At(0, 0, 1)), nullptr);
    EXPECT_EQ(rounds_CountActive(), 0);
}

}  // namespace
