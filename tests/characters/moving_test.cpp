// A soldier's body against the ground, walls, vehicles and other soldiers.
#include <gmock/gmock.h>

#include <random>

#include "characters/hit_reaction.h"
#include "characters/local_view.h"
#include "characters/soldier.h"
#include "characters/soldier/body.h"
#include "code/objects/carrying.h"
#include "code/objects/frames.h"
#include "code/objects/lifetime.h"
#include "code/seats/seats.h"
#include "code/weapons/invslot.h"
#include "code/weapons/weapondef.h"
#include "mission/areas.h"
#include "mission/script/script_state.h"
#include "netgame/net_game.h"
#include "session/game_record.h"
#include "session/session.h"
#include "session/spectator.h"
#include "terrain/sky/env_def.h"
#include "tests/support/drill_ground.h"
#include "tools/models/model_plan.h"
#include "tools/models/recipes.h"
#include "weapons/local_player.h"

namespace {

using enum DcbFlag;

class Moving : public testing::Test, public DrillGround {
protected:
    static double Height(const DCB& object) { return InMetres(object.loc.pos.z - At(0, 0, 0).z); }

    // It moves so far in every tick from now on, and turns.
    static void Drive(DCB& vehicle, FixVec3 speed, int32_t turn = 0) {
        vehicle.vel = speed;
        vehicle.spin.yaw = turn;
        vehicle.move_fn = [](DCB& self) {
            self.prev_loc = self.loc;
            self.loc.pos += self.vel;
            self.loc.yaw += self.spin.yaw;
        };
    }

    DCB& PlaceVolume(GpmVolumeKind kind, ItemType type = ItemType::kObject) const {
        models::ModelPlan plan("volume", "gnrc");
        const models::Mesh box = models::Box({-1, -1, 0}, {1, 1, 2});
        plan.AddLevels({0}).front().Add(models::kIron, box);
        plan.volumes.push_back({box, 0, kind, 0});
        return Place(plan, At(0, 0, 0), type);
    }
};

TEST_F(Moving, HisBodyFollowsHisViewLegByLeg) {
    PersonDcb& player = PlacePlayer(At(0, 0, 0));
    gameTick = 0;
    player.loc.yaw = math_Degrees(20);
    for (const auto& [tick, degrees] : {std::pair{31u, 0.0}, {32u, 2.11}, {63u, 10.0}, {64u, 12.11}, {90u, 20.0}}) {
        Tick(static_cast<int>(tick - gameTick));
        EXPECT_NEAR(InDegrees(player.prev_loc.yaw), degrees, 0.02) << "at tick " << tick;
    }

    player.loc.yaw = math_Degrees(60);
    Tick(2);
    EXPECT_NEAR(InDegrees(player.prev_loc.yaw), 28.44, 0.02) << "beyond 30 degrees it does not wait";
    player.loc.yaw = math_Degrees(-170);
    Tick();
    EXPECT_NEAR(InDegrees(player.prev_loc.yaw), 122.5, 0.02)
        << "and it never lags by more than 67.5, across the wrap too";
}

TEST_F(Moving, KeysPostureAndLoadChooseHisAction) {
    using enum Control;
    const struct {
        FlagSet<Control> keys;
        int direction, kilograms;
        int32_t action;
    } cases[] = {
        {kMoving, kGoRight, 0, 3},
        {{kMoving, kCrouch}, kGoBackLeft, 0, 16},
        {{kMoving, kProne}, kGoForward, 0, 19},
        {kMoving, kGoForwardLeft, 0, kAnimWalkForwardLeft},
        {kMoving, kGoForward, 32, kAnimRun3},
        {kMoving, kGoForward, 67, kAnimRun2},
        {kMoving, kGoForward, 68, kAnimWalkForward},
        {{kProne, kLeanLeft}, kGoForward, 0, kAnimRollLeft},
    };
    PersonDcb& player = PlacePlayer(At(0, 0, 0));
    for (const auto& c : cases) {
        player.control_bits = FlagSet<Control>::FromBits(c.keys.Bits() | c.direction);
        player.carried_weight = c.kilograms * kFixOne;
        Tick(8);
        EXPECT_EQ(player.anim_request, c.action);
    }

    player.control_bits = kMoving;
    Tick(4);
    EXPECT_EQ(player.anim_request, kAnimRollLeft) << "a roll is finished first";
    EXPECT_EQ(player.anim_queued, kAnimRun3);
}

TEST_F(Moving, ALandingHurtsByWhatItIsTooFast) {
    PersonDcb& player = PlacePlayer(At(0, 0, 0));
    WacState.fallmps = 0;
    Tick(4);
    EXPECT_EQ(player.hit_points, player.def->hit_points) << "he only stands";
    player.flags.Set(kAirborne);
    player.vel.z = 0xD0 - 800;
    Tick();
    EXPECT_EQ(player.def->hit_points - player.hit_points, 50);
    WacState.fallmps = 13;
    for (const auto& [speed, damage] : {std::pair{13740, 0}, {13757, 1}, {14541, 50}, {30000, 100}}) {
        Tick(4);
        player.hit_points = 100;
        player.vel.z = 0xD0 - speed;
        Tick();
        EXPECT_EQ(100 - player.hit_points, damage);
    }
    Tick();
    EXPECT_TRUE(player.flags.Has(kDead));
    EXPECT_EQ(player.killer, &player);
}

TEST_F(Moving, AComputerSoldierFallsNoSlowerAndNoHarderThanAPlayer) {
    const PersonDcb &player = PlacePlayer(At(0, 0, 5)), &trooper = PlaceTrooper(At(4, 0, 5));
    for (int tick = 0; tick < 80; ++tick) {
        Tick();
        ASSERT_NEAR(Height(trooper), Height(player), 0.3) << tick;
    }
    EXPECT_NEAR(Height(trooper), kPelvis, 0.05);
    EXPECT_EQ(trooper.hit_points, trooper.def->hit_points);
}

TEST_F(Moving, WhoIsPutUnderTheGroundComesUp) {
    const PersonDcb& player = PlacePlayer(At(0, 0, -20));
    Tick(2);
    EXPECT_NEAR(Height(player), kPelvis, 0.02);
}

// Sentries hung in the air: who stood still was never looked at again when the clocks ran a tick apart.
TEST_F(Moving, WhatHeStandsOnIsGoneAndHeFalls) {
    for (int apart = 0; apart < 2; ++apart, ++gameTick) {
        DCB& crate = PlaceProp(At(0, 0, 0.5), {0.5, 0.5, 0.5});
        PersonDcb& sentry = PlaceTrooper(At(0, 0, 1));
        Tick(100);
        ASSERT_NEAR(Height(sentry), 1 + kPelvis, 0.05);
        dcb_Free(&crate);
        Tick(150);
        EXPECT_NEAR(Height(sentry), kPelvis, 0.05);
        dcb_Free(&sentry);
    }
}

TEST_F(Moving, TwoOnTheSameSpotStepApart) {
    const PersonDcb &first = PlaceTrooper(At(0, 0, 0)), &second = PlaceTrooper(At(0, 0, 0));
    Tick(200);
    EXPECT_GT(InMetres(math_Distance(first.loc.pos, second.loc.pos)), 0.4);
}

// A pen with walls of 20 cm. He runs, crawls, rolls and jumps at random, and blasts throw him about.
TEST_F(Moving, NothingTakesHimThroughAWall) {
    for (const double side : {-2, 2}) {
        PlaceBlock(At(side, 0, 4), {0.1f, 2.1f, 5});
        PlaceBlock(At(0, side, 4), {2.1f, 0.1f, 5});
    }
    PersonDcb& player = PlacePlayer(At(0, 0, 0));
    PersonDcb& trooper = PlaceTrooper(At(1, 0, 0));
    trooper.placement_rec->alert = kAlertRed;
    trooper.placement_rec->order = kOrderFollow;
    DCB& lure = PlaceProp(At(40, 0, 0), {1, 1, 1});
    trooper.placement_rec->order_key = lure.ssn;
    player.flags.Set(kIndestructible);

    std::minstd_rand random(1);
    for (int bout = 0; bout < 500; ++bout) {
        constexpr uint32_t kPostures[] = {0, 0, 0, 0x100, 0x200};
        const uint32_t direction = random() % 2 ? 0 : random() % 8, jump_and_lean = random() & 0xE0;
        player.control_bits = FlagSet<Control>::FromBits(direction | jump_and_lean | kPostures[random() % 5] | 0x8);
        player.loc.yaw = static_cast<int32_t>(random() << 1);
        lure.loc.pos = At(0, 0, 0) + math_AlongYaw(player.loc.yaw, 40 * kFixOne);
        const int blast_at = random() % 200;
        for (int tick = 0; tick < 80; ++tick) {
            Tick();
            for (PersonDcb* soldier : {&player, &trooper}) {
                if (tick == blast_at) soldier_HitKnockback(0, *soldier, Knockback::kBlast, At(0, 0, 0), nullptr);
                const FixVec3 at = soldier->loc.pos - At(0, 0, 0);
                ASSERT_TRUE(math_WithinBox({at.x, at.y, 0}, 2 * kFixOne))
                    << (soldier == &player ? "player" : "trooper") << ", bout " << bout << ", tick " << tick
                    << ", keys " << std::hex << player.control_bits.Bits();
            }
        }
    }
}

// Its walls are blocks round windows, and each has ends at which he could be caught.
TEST_F(Moving, WhoPressesAgainstAHouseRunsOnAlongItsWall) {
    Place(models::House(), At(0, 0, 0));
    PersonDcb& player = PlacePlayer(At(-2.3, 4.3, 0));
    for (const int32_t kilograms : {0, 68}) {  // with the most he can only walk
        for (const int degrees : {30, 45, 60}) {
            player.loc.pos = player.prev_loc.pos = At(-2.3, 4.3, kPelvis);
            player.loc.yaw = player.prev_loc.yaw = math_Degrees(-degrees);
            player.carried_weight = kilograms * kFixOne;
            player.control_bits = Control::kMoving;
            EXPECT_TRUE(TickUntil([&] { return player.loc.pos.x > At(2, 0, 0).x; }, kilograms ? 900 : 300))
                << degrees << " degrees, " << kilograms << " kg, at " << InMetres(player.loc.pos.x - At(0, 0, 0).x);
        }
    }
}

TEST_F(Moving, HeStepsOntoAKerbAndBumpsHisHeadOnABeam) {
    const DCB& kerb = PlaceBlock(At(6, 0, 0), {3, 2, 0.3f});
    PlaceBlock(At(6, 0, 2.6), {3, 2, 0.1f});
    PersonDcb& player = PlacePlayer(At(0, 0, 0));
    player.control_bits = Control::kMoving;
    ASSERT_TRUE(TickUntil([&] { return player.loc.pos.x > At(5, 0, 0).x; }, 200));
    player.control_bits = {};
    Tick(40);
    EXPECT_EQ(player.parent, &kerb);
    EXPECT_NEAR(Height(player), 0.3 + kPelvis, 0.02);

    player.control_bits = Control::kJump;
    EXPECT_FALSE(TickUntil([&] { return Height(player) + InMetres(player.view_offset.z) > 2.5; }, 100));
}

TEST_F(Moving, OnADeckHeKeepsHisPlaceAndHisBearing) {
    DCB& ship = PlaceProp(At(0, 0, 1), {8, 4, 1});
    PersonDcb* crew[] = {&PlacePlayer(At(5, 2, 2), 30), &PlaceTrooper(At(-5, 2, 2), 30)};
    Tick(20);
    Drive(ship, Metres(0.1, 0.05, 0), kOneDegree / 4);
    Tick(2000);
    for (const PersonDcb* sailor : crew) {
        const Placement aboard = dcb_WorldToLocal(sailor->loc, ship.loc);
        EXPECT_NEAR(std::abs(InMetres(aboard.pos.x)), 5, 0.05);
        EXPECT_NEAR(InMetres(aboard.pos.y), 2, 0.05);
        EXPECT_NEAR(InDegrees(aboard.yaw), 30, 0.5);
    }
}

TEST_F(Moving, AFastVehicleOfTheEnemyRunsHimOver) {
    const struct {
        FixVec3 way;  // of a metre
        double metres_a_second;
        int team;
        int32_t action;
    } cases[] = {{Metres(0, 1, 0), 12, 2, 179},
                 {Metres(-1, 0, 0), 12, 2, 178},
                 {Metres(0, 1, 0), 5, 2, 0},
                 {Metres(0, 1, 0), 12, 1, 0}};
    for (double x = 0; const auto& c : cases) {
        x += 100;
        PersonDcb &victim = PlaceTrooper(At(x, 0, 0)), &driver = PlaceSoldier(x, 200);
        DCB& jeep = PlaceProp(At(x, 0, 1) - math_Scale(c.way, 4 * kFixOne), {1.5f, 1.5f, 1});
        jeep.team = static_cast<int8_t>(c.team);
        jeep.holder = &driver;
        victim.placement_rec->flags.Set(PlacementFlag::kBlind);
        Tick(20);  // he has come to rest
        Drive(jeep, math_Scale(c.way, math_FloatToFix(c.metres_a_second / 62.5)));
        Tick(60);
        EXPECT_EQ(victim.flags.Has(kDead) ? victim.anim_request : 0, c.action) << x;
        EXPECT_EQ(victim.killer, c.action ? &driver : nullptr);
        if (c.action) {
            Tick(200);
            EXPECT_TRUE(math_WithinBox(victim.loc.pos - At(x, 0, 0), 4 * kFixOne)) << "the jeep takes him along";
        }
    }
}

TEST_F(Moving, ASeatsNameChoosesHisPosture) {
    const struct {
        const char* name;
        int32_t speed, roll_degrees, action;
    } cases[] = {{"sitex05", 0, 0, 81},     {"sitex", 0, 0, 76},     {"sitex31", 0, 0, 76},
                 {"sitexAb", 0, 0, 76},     {"sitex24", 0, 20, 107}, {"sitex24", -900, 20, 108},
                 {"sitex24", 900, 20, 109}, {"sitex24", 900, 0, 100}};
    PersonDcb& player = PlacePlayer(At(0, 0, 0));
    for (const auto& c : cases) {
        DCB& vehicle = PlaceProp(At(5, 0, 1), {1, 1, 0.2f}, {{c.name, {1, 0, 0}, {0, 1, 0}}});
        vehicle.speed = c.speed;
        vehicle.loc.roll = vehicle.prev_loc.roll = math_Degrees(c.roll_degrees);
        seat_Enter(1, vehicle, player);
        Tick(5);
        EXPECT_EQ(player.anim_request, c.action) << c.name;
        EXPECT_LT(math_Distance(player.loc.pos, At(6, 0, 1)), 16);
        EXPECT_NEAR(InDegrees(player.prev_loc.yaw), 90, 0.01);
        seat_LeaveIfHost(player);
    }
}

// Or his eyes would be lifted onto the hill over a garage, and outside his rounds would fly through hills.
TEST_F(Moving, WhoRidesIsIndoorsWhileHisVehicleIs) {
    PlaceVolume(GpmVolumeKind::kInterior, ItemType::kBuilding);
    DCB& vehicle = PlaceProp(At(20, 0, 1), {1, 1, 0.2f}, {{"sitex", {}, {0, 1, 0}}});
    PersonDcb& player = PlacePlayer(At(20, 3, 0));
    seat_Enter(1, vehicle, player);
    for (const int x : {0, 20}) {
        vehicle.loc.pos = vehicle.prev_loc.pos = At(x, 0, 1);
        Tick(20);
        vehicle.think_timer = 0;
        Tick(2);
        EXPECT_EQ(player.flags.Has(kIndoors), x == 0);
    }
}

// Or tanks and aircraft would prefer him for the rest of the mission.
TEST_F(Moving, AShotOfHisIsSoonForgotten) {
    PersonDcb& player = PlacePlayer(At(0, 0, 0));
    for (int shot = 0; shot < 3; ++shot) {
        Fire("AMMO_762", Aimed(player.loc.pos, At(50, 0, 1)), &player);
        Tick(40);
        EXPECT_TRUE(player.flags.Has(kHasFired)) << "a handgun that comes up as he fires would sink between two shots";
    }
    Tick(24);
    EXPECT_FALSE(player.flags.Has(kHasFired));
}

TEST_F(Moving, AHazardHurtsAndARotorOnlyWhileItTurns) {
    DCB& rotor = PlaceVolume(GpmVolumeKind{17});
    rotor.def->unit_type = 3;
    PersonDcb& player = PlacePlayer(At(0, 0, 0));
    Tick(3);
    EXPECT_EQ(player.hit_points, 100);
    AsVehicle(&rotor)->rotor_speed = 0xCCCCCC0;
    Tick(3);
    EXPECT_EQ(player.hit_points, 82);
    Tick(60);
    EXPECT_EQ(player.hit_points, 52) << "who stands still is hurt eleven times, and then once a second";
}

TEST_F(Moving, HeTakesTheEnemysFlagAndNotHisOwn) {
    DCB& flag = PlaceVolume(GpmVolumeKind::kContact);
    flag.def->attrib.Set(ItemAttrib::kMovecb);
    PersonDcb& player = PlacePlayer(At(0, 0, 0));
    player.control_bits = Control::kMoving;
    for (const int32_t type_id : {4091, 4093}) {
        flag.def->type_id = type_id;
        Tick(2);
        EXPECT_EQ(player.carried, type_id == 4093 ? &flag : nullptr);
    }
    player.hit_points = 0;
    Tick();
    EXPECT_EQ(player.carried, nullptr);
}

TEST_F(Moving, ABaseTakesOnlyTheRightFlagFromItsOwnTeam) {
    const struct {
        int32_t base, flag;
        int8_t team;
        GameType game;
        bool captured;
    } cases[] = {{4098, 4093, 1, GameType::kCaptureTheFlag, true},    {4100, 4093, 1, GameType::kCaptureTheFlag, false},
                 {4100, 4091, 2, GameType::kCaptureTheFlag, true},    {4098, 4095, 2, GameType::kFlagball, false},
                 {4098, 4095, 2, GameType::kDeathmatchVariant, true}, {4102, 4095, 4, GameType::kFlagball, true},
                 {4103, 4095, 3, GameType::kFlagball, true},          {4103, 4091, 3, GameType::kFlagball, false}};
    DCB &base = PlaceVolume(GpmVolumeKind::kContact), &flag = PlaceProp(At(50, 0, 1), {0.1f, 0.1f, 1});
    base.def->attrib.Set(ItemAttrib::kMovecb);
    PlacementRec home = {.home = flag.loc.pos};
    flag.placement_rec = &home;
    PersonDcb& player = PlacePlayer(At(0, 0, 0));
    player.control_bits = Control::kMoving;
    const GameType usual = NetGame.game_type;
    for (const auto& c : cases) {
        base.def->type_id = c.base;
        flag.def->type_id = c.flag;
        player.team = c.team;
        NetGame.game_type = c.game;
        dcb_PickUp(flag, player);
        Tick(2);
        EXPECT_EQ(player.carried == nullptr, c.captured) << c.base << " " << c.flag;
        EXPECT_EQ(flag.flags.Has(kHidden), !c.captured);
        EXPECT_LT(math_FlatLength(flag.loc.pos - home.home), kFixOne);
    }
    NetGame.game_type = usual;
    flag.placement_rec = nullptr;
}

TEST_F(Moving, HisSightsLockOnAFarEnemyVehicleOnly) {
    const struct {
        double metres;
        int8_t team;
        uint8_t unit_type;
        int16_t rounds;
        bool only_scoped, locks;
    } cases[] = {{200, 2, 1, 1, false, true},  {60, 2, 1, 1, false, false},  {200, 1, 1, 1, false, false},
                 {200, 2, 3, 1, false, false}, {200, 2, 1, 0, false, false}, {80, 2, 10, 1, false, true},
                 {200, 2, 1, 1, true, false}};
    WeaponDef launcher = {};
    launcher.flags2.Set(WeaponFlag2::kViewLock);
    PersonDcb& player = PlacePlayer(At(0, 0, 0));
    InvSlot slot = {.weapon = &launcher, .holder = &player};
    player.cur_slot = &slot;
    for (const auto& c : cases) {
        DCB& tank = PlaceProp(At(c.metres, 0, 2), {2, 2, 2});
        tank.team = c.team;
        tank.def->unit_type = c.unit_type;
        slot.clip_rounds = c.rounds;
        launcher.flags2.SetIf(c.only_scoped, WeaponFlag2::kOnlyLockScoped);
        Tick(32);
        EXPECT_EQ(player.look_target, &tank);
        EXPECT_NEAR(InMetres(LocalPlayer.scope_range), c.metres, 0.1);
        EXPECT_EQ(player.placement_rec->lock_on, c.locks) << &c - cases;
        EXPECT_EQ(player.placement_rec->lock_target, c.locks ? &tank : nullptr);
        dcb_Free(&tank);
    }
    player.cur_slot = nullptr;
}

TEST_F(Moving, TheLastZoneThatHoldsHimCounts) {
    const auto add_zone = [](ZoneKind kind, int32_t value) {
        MissionPlaces.zones[MissionPlaces.zone_count++] = {At(-5, -5, 0), At(5, 5, 5), kind, value};
    };
    PersonDcb& player = PlacePlayer(At(0, 0, 0));
    add_zone(ZoneKind::kHeal, 5);
    add_zone(ZoneKind::kHeal, -30);
    add_zone(ZoneKind::kLocation, 7);
    add_zone(ZoneKind::kNextMission, '.' | '.' << 8 | '/' << 16 | 'x' << 24);
    Tick(32);
    EXPECT_EQ(player.hit_points, 40);
    EXPECT_EQ(LocalPlayer.location_id, 7);
    EXPECT_EQ(MissionState, MissionCode::kRunning);

    add_zone(ZoneKind::kNextMission, 'm' | '2' << 8);
    Tick(40);
    EXPECT_EQ(std::exchange(MissionState, MissionCode::kRunning), MissionCode::kNextMission);
    EXPECT_EQ(GameRecord.mission_file, "m2.bms");
    EXPECT_EQ(player.anim_request, kAnimDeathPungi);
    EXPECT_EQ(player.killer, nullptr);
}

TEST_F(Moving, UnderWaterHeDrownsOnceHisBreathIsSpent) {
    const PersonDcb& player = PlacePlayer(At(0, 0, 0));
    EnvDef.water_level = At(0, 0, 15).z;
    Tick(19 * kTicksPerSecond);
    EXPECT_EQ(player.hit_points, 100);
    Tick(3 * kTicksPerSecond);
    EXPECT_LT(player.hit_points, 100);
    EXPECT_FALSE(player.flags.Has(kDead)) << "he can still come up";
    Tick(5 * kTicksPerSecond);
    EXPECT_EQ(player.anim_request, kAnimDeathDrown);
}

TEST_F(Moving, ASpectatorFliesWhereHeLooksThroughEverything) {
    PlaceBlock(At(0, 10, 0), {5, 1, 20});
    PersonDcb& player = PlacePlayer(At(0, 0, 0), 90);
    Spectator.on = true;
    player.loc.pitch = math_Degrees(30);
    player.control_bits = {Control::kMoving, Control::kCrouch};
    Tick(62);
    EXPECT_LT(InMetres(math_Distance(player.loc.pos, At(0, 34.64, 20 + kPelvis))), 0.2);
    Spectator = {};
}

TEST_F(Moving, TheLookKeysStopSoonerWhenHeLies) {
    PersonDcb& player = PlacePlayer(At(0, 0, 0));
    player.control_bits = Control::kLookUp;
    Tick(50);
    EXPECT_NEAR(InDegrees(player.loc.pitch), 80, 0.1);
    player.control_bits.Set(Control::kProne);
    Tick(50);
    EXPECT_NEAR(InDegrees(player.loc.pitch), 40, 0.1);
}

// A sway that never settled would leave the picture trembling.
TEST_F(Moving, HisViewDipsOnceWhenHeHaltsAndComesToRest) {
    PersonDcb& player = PlacePlayer(At(0, 0, 0));
    player.control_bits = Control::kMoving;
    Tick(60);
    player.control_bits = {};
    EXPECT_TRUE(TickUntil([] { return LocalPlayer.sway[0] < -128; }, 60));
    EXPECT_FALSE(TickUntil([] { return math_Abs(LocalPlayer.sway[0]) > 4000; }, 1000));
}

}  // namespace
