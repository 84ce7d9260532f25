// tests/weapons/player/local_player_test.cpp
//
// The local player's hands: his keys, his choice of weapons, their poses and sights, and his record.
#include "weapons/local_player.h"

#include <gmock/gmock.h>

#include "characters/chase_camera.h"
#include "code/ammo/ammo_counts.h"
#include "code/items/itemdef.h"
#include "code/weapons/inventory.h"
#include "core/math/geometry.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "picture/optics/optics.h"
#include "session/game_record.h"
#include "session/input/input_record.h"
#include "session/input/key_actions.h"
#include "session/session.h"
#include "terrain/sky/env_def.h"
#include "tests/support/armoury.h"
#include "weapons/player/aim.h"
#include "weapons/player/gun_pose.h"
#include "weapons/player/saved_image.h"
#include "weapons/player/trigger.h"
#include "weapons/player/troop_input.h"
#include "weapons/player/view_model.h"
#include "weapons/player/weapon_choice.h"
#include "weapons/soldier_aim.h"

namespace {

constexpr std::string_view kWeapons = R"(
    ammoclass_max_carry BULLETS 99
    ammoclass_max_carry BOMBS 9
    weapon Rifle
        category 3
        flags Sighted
        weapon_class primary
        ammoclass BULLETS 1
        clipsize 5
        startrounds 20
        scope_max_mag 3 3
        pos 70 -30 -50 0 0 0
        tpos 40 0 -35 0 0 0
    end
    weapon Scoped
        category 3
        rank 2
        flags Scoped
        weapon_class primary
        round_type default
        ammoclass BULLETS 1
        clipsize 5
        startrounds 20
        scope_max_mag 8 3
        scope_max_zero 4 100 100
        scope_paralax_distance 0.06
        pos 70 -30 -50 0 0 0
        tpos 40 0 -35 0 0 0
    end
    weapon Bomb
        category 5
        flags NoClipsNoDraw
        ammoclass BOMBS 1
        startrounds 1
    end
    weapon Last
        category 11
        rank 64
        clipsize -1
    end
    weapon Armour
        category 4
        flags NoSelect
    end)";

class Hands : public testing::Test, public Armoury, public LocalSoldier {
protected:
    Hands() {
        EXPECT_EQ(Load(kWeapons, "ammo default\nvelocity 800\nmax_age 3\ndrag 0.4\nend"), "");
        soldier.def = &ItemDef[0];
        soldier.placement_rec = &placement_;
        soldier.hit_points = 100;
        for (const char* name : {"Scoped", "Bomb", "Last", "Armour"}) Give(name);
        Take("Rifle");
    }

    static void Key(int32_t action, int32_t value = 0) { EXPECT_TRUE(player_DoWeaponAction(action, value, 0, 0, 0)); }

    void HoldKeys(std::initializer_list<int32_t> actions, int ticks = 1) {
        for (; ticks > 0; --ticks) {
            InputRecord = {};
            for (const int32_t action : actions) Key(action);
            player_UpdateControls();
            Tick();
        }
    }

    std::string_view InHandAfter(int32_t action) {
        Key(action);
        Tick(80);
        return soldier.cur_slot->weapon->name;
    }

    InvSlot& ThroughTheScope() {
        InvSlot& slot = Take("Scoped");
        Key(kActionScope);
        Tick(20);
        return slot;
    }

    PlacementRec placement_ = {};
};

TEST_F(Hands, WalkingKeysGiveOneOfEightDirectionsAndOpposedOnesCancel) {
    constexpr int32_t kF = kActionForward, kB = kActionBack, kL = kActionStrafeLeft, kR = kActionStrafeRight;
    const struct {
        std::initializer_list<int32_t> keys;
        uint32_t word;
    } cases[] = {{{kF}, 8},
                 {{kF, kL}, 9},
                 {{kB, kL}, 11},
                 {{kB, kR}, 13},
                 {{kR}, 14},
                 {{kF, kR}, 15},
                 {{kF, kB}, 0},
                 {{kF, kB, kL}, 10},
                 {{kF, kL, kR}, 8},
                 {{kF, kB, kL, kR}, 0},
                 {{kActionJump, kActionLeanRight, kActionTurnLeft, kActionLookDown}, 0x90A0}};
    for (const auto& c : cases) {
        HoldKeys(c.keys);
        EXPECT_EQ(soldier.control_bits.Bits(), c.word);
    }
    EXPECT_FALSE(player_DoWeaponAction(kActionPause, 0, 0, 0, 0));
}

TEST_F(Hands, AJoystickCountsOnceItHasReallyMovedAndUntilAKeyTakesOver) {
    const auto passed_on = [&](int32_t amount) {
        InputRecord = {};
        Key(kActionForward, amount);
        player_UpdateControls();
        return soldier.ctrl_extra[0];
    };
    EXPECT_EQ(passed_on(256), 0);
    EXPECT_EQ(passed_on(-400), -50);
    EXPECT_EQ(passed_on(16), 2);
    HoldKeys({kActionBack});
    EXPECT_EQ(passed_on(80), 0);
}

TEST_F(Hands, AJoystickTurnsHisViewUnlessItSteersAVehicle) {
    const auto turns = [&](SeatKind seat) {
        soldier.ride_state = seat;
        InputRecord = {};
        Key(kActionTurnLeft, -kFullAxis);
        Key(kActionStrafeLeft, -kFullAxis);
        player_UpdateControls();
        return std::pair(soldier.control_bits.Has(Control::kLookLeft), soldier.control_bits.Has(Control::kMoving));
    };
    EXPECT_EQ(turns(SeatKind::kOnFoot), std::pair(true, true));
    EXPECT_EQ(turns(SeatKind::kGunner), std::pair(true, false));
    EXPECT_EQ(turns(SeatKind::kPassenger), std::pair(true, false));
    EXPECT_EQ(turns(SeatKind::kDriver), std::pair(false, false));
}

TEST_F(Hands, HeLooksUpToEightyDegreesAndHalfAsFarLying) {
    Key(kActionLookPitch, 40000);
    EXPECT_EQ(soldier.loc.pitch, math_Degrees(80));
    soldier.control_bits = Control::kProne;
    Key(kActionLookPitch, 1);
    EXPECT_EQ(soldier.loc.pitch, math_Degrees(40));
    Key(kActionLookPitch, -40000);
    EXPECT_EQ(soldier.loc.pitch, -math_Degrees(80));
}

TEST_F(Hands, ATapThrowsHardestAndAHeldThrowGrows) {
    for (const auto& [ticks, power] : {std::pair(20, 255), {31, 25}, {60, 79}, {124, 255}, {9999, 255}}) {
        EXPECT_EQ(player_ThrowPower(ticks), power) << ticks;
    }
}

TEST_F(Hands, KeysAndWheelGoRoundHisWeaponsButNotToTheEmptyOrUnselectable) {
    EXPECT_EQ(InHandAfter(kActionFirstCategory + 3), "Scoped");
    EXPECT_EQ(InHandAfter(kActionFirstCategory + 4), "Scoped");
    EXPECT_EQ(InHandAfter(kActionPreviousWeapon), "Bomb");
    EXPECT_EQ(InHandAfter(kActionPreviousWeapon), "Last");
    EXPECT_EQ(InHandAfter(kActionPreviousWeapon), "Rifle");
    EXPECT_EQ(soldier.weapon_index, wpn_GetIndexByName("Rifle"));
    EXPECT_EQ(LocalPlayer.gun_offset, Placement{}) << "it has come all the way up";

    (*slots)[inv_SlotNumber(5, 0)].clip_rounds = 0;
    EXPECT_EQ(InHandAfter(kActionFirstCategory + 5), "Rifle");
    soldier.ride_state = SeatKind::kDriver;
    EXPECT_EQ(InHandAfter(kActionNextWeapon), "Rifle");

    ASSERT_TRUE(player_SelectWeapon(inv_SlotNumber(3, 2)));
    EXPECT_EQ(soldier.cur_slot->weapon->name.view(), "Rifle");
}

TEST_F(Hands, SightsComeUpInFifteenTicksAndNarrowTheView) {
    EnvDef.field_of_view.base = kUnaidedFov;
    Key(kActionScope);
    Tick(14);
    player_UpdateFieldOfView();
    EXPECT_EQ(EnvDef.field_of_view.target, 1747600);
    EXPECT_FALSE(LocalPlayer.aimed);
    Tick(2);
    EXPECT_TRUE(player_GetScopeZoom());
    EXPECT_EQ(LocalPlayer.gun_offset.pos, (FixVec3{-30 * 256, 30 * 256, 15 * 256}));

    soldier.flags.Set(DcbFlag::kAirborne);
    Key(kActionScope);
    EXPECT_TRUE(LocalPlayer.aimed) << "the key does nothing in a jump";
    soldier.flags.Clear(DcbFlag::kAirborne);
    Key(kActionScope);
    EXPECT_FALSE(LocalPlayer.aimed);
    Tick(16);
    player_UpdateFieldOfView();
    EXPECT_EQ(std::pair(LocalPlayer.gun_offset.pos, EnvDef.field_of_view.target), std::pair(FixVec3{}, kUnaidedFov));
}

// His weapon would stay in his hand, and he would drop the other.
TEST_F(Hands, TheWheelDoesNothingUntilAShotIsOut) {
    InvSlot& rifle = *soldier.cur_slot;
    rifle.state = WeaponState::kFire;
    rifle.status = SlotStatus::kStarted;
    Key(kActionNextWeapon);
    EXPECT_NE(LocalPlayer.chosen_slot, &(*slots)[inv_SlotNumber(11, 64)]);
    rifle.status = SlotStatus::kDone;
    Key(kActionNextWeapon);
    EXPECT_EQ(LocalPlayer.chosen_slot, &(*slots)[inv_SlotNumber(11, 64)]);
}

// He could neither lower it nor run.
TEST_F(Hands, AWeaponWithoutSightsIsNotLeftAimedByTheOneBeforeIt) {
    Tick(2);
    player_ToggleAim();
    Tick(5);
    EXPECT_EQ(InHandAfter(kActionNextWeapon), "Last");
    EXPECT_FALSE(LocalPlayer.aimed);
}

// He would get out of the truck with it half way up.
TEST_F(Hands, WhoTakesTheWheelWhileHeRaisesHisWeaponPutsItBackToRest) {
    Key(kActionScope);
    Tick(8);
    ASSERT_NE(LocalPlayer.gun_offset, Placement{});
    player_ResetAim();
    Tick();
    EXPECT_EQ(LocalPlayer.gun_offset, Placement{});
}

TEST_F(Hands, APoseTurnsByWholeStepsOrHoldsForItsTime) {
    const auto steps_to = [&](int32_t yaw) {
        GunPoseTransition transition = {.slot = soldier.cur_slot};
        pose_StartTransition({.yaw = yaw}, transition, 15, {});
        int steps = 0;
        for (; transition.active; ++steps) pose_StepTransition(transition);
        return steps;
    };
    EXPECT_EQ(steps_to(30), 31);
    EXPECT_EQ(steps_to(-30), 16);
    EXPECT_EQ(steps_to(0), 15);
}

TEST_F(Hands, WalkingTakesAScopeFromTheEyeAndKeepsItDown) {
    ThroughTheScope();
    ASSERT_TRUE(player_GetWeaponZoom());
    HoldKeys({kActionForward}, 20);
    Key(kActionScope);
    HoldKeys({kActionForward}, 20);
    HoldKeys({}, 20);
    EXPECT_FALSE(LocalPlayer.aimed);
}

TEST_F(Hands, AKeyForAWeaponThatHeLacksLeavesHisScopeAtTheEye) {
    ThroughTheScope();
    const Placement at_the_eye = LocalPlayer.gun_offset;
    Key(kActionFirstCategory + 7);
    for (int tick = 0; tick < 20; ++tick) {
        HoldKeys({});
        EXPECT_TRUE(player_GetWeaponZoom());
        EXPECT_EQ(LocalPlayer.gun_offset, at_the_eye);
    }
}

// Else the others see him with the old one, and his hits count for it.
TEST_F(Hands, WhatTakesThePlaceOfHisWeaponIsWhatHeHolds) {
    const auto index = [](const char* name) { return wpn_GetIndexByName(name); };
    InvSlot& slot = Take("Rifle");
    soldier.weapon_index = static_cast<uint8_t>(index("Rifle"));
    inv_InitSlot(slot, &soldier, wpn_GetRecord(index("Scoped")));
    player_FillEmptyHands();
    EXPECT_EQ(soldier.weapon_index, index("Scoped"));
}

TEST_F(Hands, HisWeaponLagsBehindHimWhicheverWayHeGoes) {
    math_InitSinTable();
    for (const int32_t yaw : {0, kQuarterTurn}) {
        ChaseCamera.view = {.yaw = yaw};
        ChaseCamera.lag = {};
        player_UpdateWeaponMatrix();
        const FixVec3 still = LocalPlayer.weapon_loc.pos;
        ChaseCamera.lag = math_AlongYaw(yaw, -64000);
        player_UpdateWeaponMatrix();
        EXPECT_NEAR(math_Distance(LocalPlayer.weapon_loc.pos, still + math_AlongYaw(yaw, -500)), 0, 4);
    }
}

// When this fails, the scopes and heat sights of mounted guns show nothing.
TEST_F(Hands, AGunnerLooksThroughHisOpticAndOneWhoSteersDoesNot) {
    ThroughTheScope();
    for (const auto& [seat, looks] : {std::pair(SeatKind::kPassenger, true),
                                      {SeatKind::kGunner, true},
                                      {SeatKind::kController, false},
                                      {SeatKind::kDriver, false}}) {
        soldier.ride_state = seat;
        EXPECT_EQ(render_IsOpticView(), looks) << static_cast<int>(seat);
    }
}

TEST_F(Hands, TheWheelZoomsAndTheZeroRaisesTheBarrelWithinTheirLimits) {
    InvSlot& slot = ThroughTheScope();
    for (const auto& [key, zoom] : {std::pair(kActionNextWeapon, 2),
                                    {kActionPreviousWeapon, 4},
                                    {kActionStepZoom, 6},
                                    {kActionStepZoom, 8},
                                    {kActionStepZoom, 8}}) {
        Key(key);
        EXPECT_EQ(player_GetZoomLevel(), zoom);
    }

    const int32_t sight_line = soldier.loc.pitch - slot.zero_range;
    for (int i = 0; i < 6; ++i) Key(kActionScopeZeroUp);
    EXPECT_EQ(std::pair(int{slot.zero}, slot.zero_range), std::pair(4, slot.weapon->range_table[4]));
    EXPECT_EQ(soldier.loc.pitch - slot.zero_range, sight_line);
    EXPECT_NEAR(slot.zero_angle, 0.06 / 400 * kAnglesPerRadian, 50);

    NetGame.networked = true;
    for (int i = 0; i < 6; ++i) Key(kActionScopeZeroDown);
    EXPECT_EQ(slot.zero, 0);
    NetGame.networked = false;
    Key(kActionScopeZeroDown);
    EXPECT_EQ(std::pair(int{slot.zero}, slot.zero_range), std::pair(-1, 0));
}

TEST_F(Hands, BinocularsAreLookedThroughOnlyWhileHeStands) {
    Key(kActionBinoculars);
    player_UpdateFrame();
    EXPECT_TRUE(LocalPlayer.binocular_view);
    EXPECT_EQ(InHandAfter(kActionFirstCategory + 5), "Rifle");
    HoldKeys({kActionForward});
    player_UpdateFrame();
    EXPECT_FALSE(LocalPlayer.binocular_raised);
}

TEST_F(Hands, FlashesFadeAndAShadeSettles) {
    for (int hit = 0; hit < 3; ++hit) player_DamageFeedback(nullptr, {});
    LocalPlayer.fade_count = 255;
    LocalPlayer.whiteout = 3;
    LocalPlayer.lock_warn = 31;  // or the missile's tone would never end
    for (int tick = 0; tick < 100; ++tick) player_UpdateFrame();
    EXPECT_EQ(std::tuple(LocalPlayer.hit_flash, LocalPlayer.hurt_level, LocalPlayer.whiteout, LocalPlayer.fade_count),
              std::tuple(55, 0, 0, 196));
    EXPECT_EQ(LocalPlayer.lock_warn, 0);
}

TEST_F(Hands, AShotLeavesFromHisEyeAndHisAimEndsAtTheWater) {
    soldier.view_offset = {0, 0, kFixOne};
    soldier.loc.pitch = math_Degrees(-50);
    soldier.recoil = math_Degrees(5);
    soldier.flags = DcbFlag::kIndoors;  // there is no ground here
    EnvDef.water_level = kFixOne;
    const FixVec3 end = soldier_GetAimPoint(soldier, 100 * kFixOne, kQuarterTurn, 0);
    EnvDef.water_level = 0;
    EXPECT_LT(math_Length(end - FixVec3{0, 10 * kFixOne, kFixOne}), kFixOne / 50);
}

TEST_F(Hands, HeTakesHisWeaponsAndRoundsIntoTheNextMission) {
    InvSlot& held = Take("Scoped");
    held.clip_rounds = 2;
    held.state = WeaponState::kReload;
    const int32_t loose = inv_GetAmmoCount(soldier, held.weapon->ammo_class);
    player_KeepLocalSlots();

    slots->fill({});
    LocalPlayer = {.dcb = &soldier, .slots = slots.get()};
    player_AdoptLocalSlots();
    ASSERT_EQ(soldier.cur_slot, &held);
    EXPECT_EQ(std::tuple(held.clip_rounds, held.state, inv_GetAmmoCount(soldier, held.weapon->ammo_class)),
              std::tuple(2, WeaponState::kIdle, loose));
}

TEST_F(Hands, HisRecordIsSavedInItsFixedLayoutAndAnyBytesReadBackSafely) {
    DCB& goal = pools.Add(PoolId::kMarkers);
    LocalPlayer.goal = LocalPlayer.goal_list[128] = &goal;
    LocalPlayer.special_slot = &(*slots)[inv_SlotNumber(5, 0)];
    LocalPlayer.binoculars = LocalPlayer.want_prone = true;
    LocalPlayer.location_id = 7;
    LocalPlayer.gun_offset.roll = 8;
    LocalPlayer.centre_text_tick = 9;
    LocalPlayerImage image = player_WriteImage();
    for (const auto& [offset, word] : {std::pair(20, 325),
                                       {1052, 7},
                                       {1208, 1},
                                       {1240, 0xFFFF},
                                       {1384, 8},
                                       {1388, 0x100},
                                       {1432, 0x3000},
                                       {1948, 0x3000},
                                       {12624, 9}}) {
        EXPECT_EQ(ByteReader(std::span(image).subspan(offset)).I32(), word) << offset;
    }

    LocalPlayer = {.slots = slots.get()};
    ASSERT_TRUE(player_ReadImage(image));
    EXPECT_EQ(player_WriteImage(), image);

    image.fill(0x7F);
    EXPECT_FALSE(player_ReadImage(image));
    std::fill_n(image.begin(), 4, 0);  // the handle of his soldier
    ASSERT_TRUE(player_ReadImage(image));
    EXPECT_LT(LocalPlayer.wanted_slot, std::ssize(*slots));
    player_UpdateFrame();
    EXPECT_EQ(LocalPlayer.special_slot, nullptr);
}

}  // namespace
