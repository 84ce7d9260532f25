// tests/code/weapons/weapon_update_test.cpp
#include "code/weapons/weapon_update.h"

#include <gmock/gmock.h>

#include "code/ammo/ammo_counts.h"
#include "code/items/itemdef.h"
#include "code/weapons/inventory.h"
#include "code/weapons/weapon_firing.h"
#include "hud/hud_mode.h"
#include "netgame/client.h"
#include "session/game_flags.h"
#include "session/session.h"
#include "terrain/sky/env_def.h"
#include "tests/support/armoury.h"
#include "weapons/local_player.h"

namespace {

using enum WeaponState;
using testing::ElementsAre;
using testing::IsEmpty;

class WeaponStates : public testing::Test, public Armoury, public LocalSoldier {
protected:
    // In his hand: a gun with three rounds in the clip and four loose, changed by these lines. "Spare" is there too.
    InvSlot& Gun(const std::string& lines = "", const std::string& spare_lines = "") {
        EXPECT_EQ(Load("ammoclass_max_carry Bullets 999\n"
                       "weapon Gun\ncategory 3\nammoclass Bullets 1\nclipsize 3\nstartrounds 7\n"
                       "action fire\ndelaystart 2\ndelay 3\nend\naction recoil\ndelay 4\nend\n"
                       "action reload\ndelaystart 20\ndelay 5\nend\n" +
                       lines + "\nend\nweapon Spare\ncategory 2\nclipsize -1\n" + spare_lines + "\nend"),
                  "");
        gameTick = 0;
        return Take("Gun");
    }

    // Ticks until the weapon in his hand is in that state, and answers the tick that entered it.
    int TickUntil(WeaponState state) {
        for (int tick = 0; tick < 5000 && soldier.cur_slot->state != state; ++tick) Tick();
        return static_cast<int>(gameTick) - 1;
    }

    int Loose() { return inv_GetAmmoCount(soldier, soldier.cur_slot->weapon->ammo_class); }
};

TEST_F(WeaponStates, OneShotTickByTick) {
    struct {
        WeaponState state, request;
        int countdown, status, clip;
    } const ticks[] = {
        {kFire, kIdle, 2, 2, 3},   {kFire, kIdle, 1, 2, 3},   {kFire, kRecoil, 3, 4, 2}, {kFire, kRecoil, 2, 4, 2},
        {kFire, kRecoil, 1, 4, 2}, {kFire, kRecoil, 0, 4, 2}, {kRecoil, kIdle, 4, 4, 2}, {kRecoil, kIdle, 3, 4, 2},
        {kRecoil, kIdle, 2, 4, 2}, {kRecoil, kIdle, 1, 4, 2}, {kRecoil, kIdle, 0, 4, 2}, {kIdle, kIdle, 0, 4, 2},
    };
    InvSlot& slot = Gun();
    EXPECT_TRUE(wpn_RequestFireSimple(&slot));
    for (const auto& expected : ticks) {
        SCOPED_TRACE(gameTick);
        Tick();
        EXPECT_EQ(std::tuple(slot.state, slot.request, slot.countdown, slot.status.Bits(), slot.clip_rounds),
                  std::tuple(expected.state, expected.request, expected.countdown, expected.status, expected.clip));
    }
    EXPECT_THAT(HoldTrigger(3), ElementsAre(14));
}

// The third recoil ends in tick 34; the reload is entered in 35, done in 55 and left in 61.
TEST_F(WeaponStates, AGunEmptiesItsClipReloadsAndRunsDry) {
    InvSlot& slot = Gun();
    EXPECT_THAT(HoldTrigger(35), ElementsAre(2, 14, 26));
    EXPECT_EQ(TickUntil(kReload), 35);
    EXPECT_EQ(std::pair(int{slot.clip_rounds}, Loose()), std::pair(3, 1));
    EXPECT_THAT(HoldTrigger(60), ElementsAre(64, 76, 88));

    // Less than a clip is loaded by way of "emptyidle".
    EXPECT_EQ(TickUntil(kEmptyIdle), 97);
    EXPECT_EQ(HoldTrigger(300).size(), 1u);
    EXPECT_EQ(std::pair(int{slot.clip_rounds}, Loose()), std::pair(0, 0));
    wpn_RequestFireSimple(&slot);
    Tick();
    EXPECT_EQ(slot.state, kEmpty);
    Tick(50);
    EXPECT_EQ(slot.state, kEmptyIdle);

    slot.clip_rounds = 2;  // out of a case of weapons
    EXPECT_EQ(HoldTrigger(30).size(), 2u);
    TickUntil(kEmptyIdle);

    inv_AddAmmo(2, soldier, slot.weapon->ammo_class);
    wpn_RequestReload(&slot);
    TickUntil(kIdle);
    EXPECT_EQ(slot.clip_rounds, 2);
}

TEST_F(WeaponStates, AutomaticFireSkipsIdleAndABurstNeedsOnePull) {
    Gun("flags Auto");
    EXPECT_THAT(HoldTrigger(30), ElementsAre(2, 13, 24));

    InvSlot& slot = Gun("flags Burst\nclipsize 7");
    wpn_RequestFireSimple(&slot);
    for (const int left : {2, 1, 0}) {
        TickUntil(kFire);
        TickUntil(kRecoil);
        EXPECT_EQ(slot.burst_left, left);
    }
    Tick(50);
    EXPECT_EQ(slot.clip_rounds, 4);
}

// Else a bolt rifle fires as fast as he can raise and lower its scope.
TEST_F(WeaponStates, MovingSightsCutShortNeitherTheRecoilNorABurst) {
    for (int tick = 0; tick < 13; ++tick) {
        SCOPED_TRACE(tick);
        const auto after_a_pull = [&](const char* lines) -> InvSlot& {
            InvSlot& slot = Gun(lines);
            wpn_RequestFireSimple(&slot);
            Tick(tick);
            return slot;
        };
        wpn_RequestScopeUp(&after_a_pull(""));
        HoldTrigger(13 - tick);
        EXPECT_EQ(soldier.cur_slot->clip_rounds, 2);

        InvSlot& slot = after_a_pull("flags Burst\nclipsize 7");
        wpn_RequestScopeDown(&slot);
        Tick(60);
        EXPECT_EQ(slot.clip_rounds, 4);
    }
}

TEST_F(WeaponStates, APullAfterTheLastRoundOnlyDelaysTheReload) {
    InvSlot& slot = Gun("flags Auto");
    HoldTrigger(30);
    ASSERT_EQ(slot.request, kReload);
    wpn_RequestFireSimple(&slot);
    EXPECT_EQ(TickUntil(kReload), 39);
    EXPECT_EQ(std::pair(int{slot.clip_rounds}, Loose()), std::pair(3, 1));
}

TEST_F(WeaponStates, AShotHeatsOnceAndTheHeatFadesTickByTick) {
    InvSlot& slot = Gun("heat_values 10 2");
    wpn_RequestFireSimple(&slot);
    EXPECT_EQ(TickUntil(kRecoil), 6);
    EXPECT_EQ(slot.heat_time, 6 + 313);
    EXPECT_EQ(wpn_HeatLevel(slot), 6573 - 21);

    Tick(311);
    EXPECT_EQ(std::pair(slot.heat_time, wpn_HeatLevel(slot)), std::pair(319, 21));
    Tick(2);
    EXPECT_EQ(slot.heat_time, 0);
}

TEST_F(WeaponStates, AnOverheatedGunClicksUntilItHasCooled) {
    InvSlot& slot = Gun("heat_values 10 2");
    for (int shot = 0; shot < 10; ++shot) wpn_AddHeat(slot);
    EXPECT_EQ(wpn_HeatLevel(slot), 65730);
    wpn_RequestFireSimple(&slot);
    Tick();
    EXPECT_EQ(slot.state, kEmpty);

    // 65,730 - 10 x 21 is the first heat that allows a shot.
    Tick(8);
    EXPECT_EQ(slot.state, kIdle);
    Tick();
    EXPECT_THAT(HoldTrigger(3), ElementsAre(12));

    for (int shot = 0; shot < 3; ++shot) wpn_AddHeat(slot);
    EXPECT_EQ(slot.heat_time, 13 + 3511);
    EnvDef.water_level = kFixOne;
    soldier.loc.pos.z = 0;  // into the water
    Tick();
    EXPECT_EQ(slot.heat_time, 0);
}

// The network runs the two actions of another player's shot, and nothing else.
TEST_F(WeaponStates, AReplayedShotSoundsAndHeatsButCostsNoRound) {
    InvSlot& slot = Gun("heat_values 10 2");
    slot.status = SlotStatus::kReplayed;
    for (const WeaponState state : {kFire, kRecoil}) {
        slot.state = state;
        action_Run(slot.weapon->Action(state), {.slot = &slot}, &soldier);
    }
    EXPECT_EQ(std::tuple(slot.fire_loop_ticks, slot.heat_time, slot.clip_rounds), std::tuple(4 + 4 + 62, 313, 3));

    slot.state = kIdle;
    slot.status = {};
    Tick(49);
    EXPECT_GT(slot.fire_loop_ticks, 0) << "it trails off between two shots";
    Tick();
    EXPECT_EQ(slot.fire_loop_ticks, 0);
}

// A gun that was left has this status too, and keeps it through the states that it enters.
TEST_F(WeaponStates, AShotThatKeepsTheReplayedStatusIsMadeOnceAndHeatsOnce) {
    for (const WeaponState state : {kFire, kRecoil}) {
        InvSlot& slot = Gun("heat_values 10 2\naction fire\ndelay 3\nend");
        slot.status = SlotStatus::kReplayed;
        slot.request = state;
        Tick(20);
        EXPECT_EQ(std::pair(slot.state, int{slot.clip_rounds}), std::pair(kIdle, state == kFire ? 2 : 3));
        EXPECT_EQ(slot.heat_time, state == kFire ? 4 + 313 : 313);
    }
}

// The gun of a gunner who was killed stays as he left it.
TEST_F(WeaponStates, AWeaponThatWasLeftInAShotDoesNotFireWhenItIsRaisedAgain) {
    InvSlot& slot = Gun();
    EXPECT_THAT(HoldTrigger(3), ElementsAre(2));
    wpn_RequestSwitchTo(&slot);
    TickUntil(kSwitchTo);
    Tick(100);
    EXPECT_EQ(std::pair(slot.state, int{slot.clip_rounds}), std::pair(kIdle, 2));
}

TEST_F(WeaponStates, WaterStopsTheWeaponsThatAreNotMadeForIt) {
    struct {
        const char* flags;
        bool submerged;
        WeaponState after_two_ticks;
    } const cases[] = {
        {"", false, kIdle},
        {"flags WhileSwimming", false, kFire},
        {"flags WhileSwimming", true, kEmpty},
        {"flags WhileSwimming\nflags Underwater", true, kFire},
    };
    soldier.flags = DcbFlag::kInWater;
    soldier.view_offset.z = kFixOne;
    EnvDef.water_level = 1;  // 0 would be none
    for (const auto& c : cases) {
        soldier.loc.pos.z = c.submerged ? -2 * kFixOne : -kFixOne / 2;
        InvSlot& slot = Gun(c.flags);
        wpn_RequestFireSimple(&slot);
        Tick(2);
        EXPECT_EQ(slot.state, c.after_two_ticks) << c.flags;
    }

    EnvDef.water_level = 0;
    soldier.flags = {};
    wpn_RequestFireSimple(&Gun());
    Tick(2);
    EXPECT_EQ(soldier.cur_slot->state, kFire) << "in a deep cellar, on a map without water";
}

TEST_F(WeaponStates, AWeaponWithoutClipsNeedsItsUnitOfAmmunition) {
    InvSlot& slot = Gun("clipsize -1\nammoclass Bullets 5");
    soldier.parent = &soldier;  // a ring of parents must not hang the test for a service point
    for (const auto& [count, can] : {std::pair(5, true), {4, false}, {-1, true}, {0, false}}) {
        inv_SetAmmoCount(soldier, slot.weapon->ammo_class, count);
        EXPECT_EQ(wpn_CanFire(slot, soldier), can) << count;
    }
    EXPECT_EQ(slot.request, kEmptyIdle);
    game_Flags.Set(GameFlag::kUnlimitedAmmo);
    EXPECT_TRUE(wpn_CanFire(slot, soldier));
}

TEST_F(WeaponStates, AReloadIsRefusedInAShotAndCannotBeMadeToStick) {
    InvSlot& slot = Gun();
    wpn_RequestFireSimple(&slot);
    Tick();
    wpn_RequestReload(&slot);
    EXPECT_EQ(slot.request, kIdle);

    TickUntil(kIdle);
    for (int tick = 0; tick < 26; ++tick) {
        wpn_RequestReload(&slot);
        Tick();
        EXPECT_EQ(slot.state, kReload);
    }
    Tick();
    EXPECT_EQ(std::tuple(slot.state, slot.clip_rounds, Loose()), std::tuple(kIdle, 3, 3));
}

TEST_F(WeaponStates, AReloadTakesTheWeaponFromTheEyeAndBringsItBack) {
    InvSlot& slot = Gun("flags Sighted");
    LocalPlayer.aimed = true;
    wpn_RequestReload(&slot);
    Tick(20);
    EXPECT_FALSE(LocalPlayer.aimed);
    TickUntil(kIdle);
    Tick(20);
    EXPECT_TRUE(LocalPlayer.aimed);
    EXPECT_FALSE(LocalPlayer.aimed_saved);
}

TEST_F(WeaponStates, WhoFellInAReloadComesBackWithHisWeaponAtTheHip) {
    InvSlot& slot = Gun("flags Sighted");
    for (const int ticks : {5, 60}) {
        LocalPlayer.aimed = true;
        wpn_RequestReload(&slot);
        Tick(ticks);
        client_BeginNewLife();
        Tick(60);
        EXPECT_FALSE(LocalPlayer.aimed) << ticks;
    }
}

TEST_F(WeaponStates, WithoutAutomaticReloadAnEmptyLauncherComesDownFromTheEye) {
    game_AutoReload = false;
    InvSlot& slot = Gun("clipsize 1");
    LocalPlayer.aimed = true;
    wpn_RequestFireSimple(&slot);
    TickUntil(kRecoil);
    EXPECT_EQ(slot.request, kEmptyIdle);
    EXPECT_FALSE(LocalPlayer.aimed);
}

TEST_F(WeaponStates, WithoutAutomaticReloadAnEmptyClipWaitsForHisHand) {
    game_AutoReload = false;
    InvSlot& slot = Gun();
    EXPECT_EQ(HoldTrigger(200).size(), 3u);
    Tick(100);
    EXPECT_EQ(std::pair(slot.state, int{slot.clip_rounds}), std::pair(kEmptyIdle, 0));
    wpn_RequestReload(&slot);
    TickUntil(kIdle);
    EXPECT_EQ(slot.clip_rounds, 3);

    Gun("clipsize 1");
    EXPECT_GT(HoldTrigger(200).size(), 1u) << "a thrower takes the next grenade";
}

TEST_F(WeaponStates, ASwitchLowersForThirtyTicksAndRaisesForThirty) {
    for (const auto& [spare_lines, ticks] : {std::pair("", 30), {"flags Emplaced", 0}}) {
        SCOPED_TRACE(spare_lines);
        InvSlot& gun = Gun("", spare_lines);
        InvSlot& spare = *(LocalPlayer.chosen_slot = &Give("Spare"));
        EXPECT_TRUE(wpn_RequestSwitchFrom(&gun));
        EXPECT_FALSE(wpn_RequestFireSimple(&gun)) << "a held trigger does not keep it in his hand";
        Tick(ticks);
        EXPECT_EQ(soldier.cur_slot, &gun);
        Tick();
        EXPECT_FALSE(wpn_RequestSwitchFrom(&gun));
        EXPECT_EQ(soldier.cur_slot, &spare);
        EXPECT_EQ(soldier.weapon_index, 2);
        EXPECT_EQ(TickUntil(kSwitchTo), ticks + 1);
        EXPECT_FALSE(wpn_RequestFireSimple(&spare));
        EXPECT_EQ(TickUntil(kIdle), 2 * ticks + 2);

        LocalPlayer.chosen_slot = &gun;
        wpn_RequestSwitchFrom(&spare);
        Tick(64);
        EXPECT_EQ(HoldTrigger(3).size(), 1u);
    }
}

TEST_F(WeaponStates, AnotherRankIsInHandAtOnceAndTheMapFollowsItsScope) {
    InvSlot& gun =
        Gun("action scopeup\nfunction wpn_std_scopeup_map\nend\naction scopedown\nfunction wpn_std_scopedown_map\nend");
    wpn_RequestScopeUp(&gun);
    Tick(2);
    EXPECT_NE(HudMapMode, MapMode::kClosed);
    wpn_RequestScopeDown(&gun);
    Tick(2);
    EXPECT_EQ(HudMapMode, MapMode::kClosed);

    LocalPlayer.chosen_slot = &Give("Spare");
    LocalPlayer.aimed = true;
    wpn_RequestSwitchRank(&gun);
    Tick();
    EXPECT_EQ(soldier.cur_slot, LocalPlayer.chosen_slot);
    EXPECT_FALSE(LocalPlayer.aimed);
}

TEST_F(WeaponStates, AWeaponPutAwayByARankSwitchIsDrawnLikeAnyOther) {
    InvSlot& gun = Gun("action switchrank\ndelay 25\nend");
    InvSlot& spare = *(LocalPlayer.chosen_slot = &Give("Spare"));
    wpn_RequestSwitchRank(&gun);
    Tick(2);
    ASSERT_EQ(soldier.cur_slot, &spare);

    gameTick = 0;
    LocalPlayer.chosen_slot = &gun;
    wpn_RequestSwitchFrom(&spare);
    TickUntil(kSwitchTo);
    EXPECT_EQ(TickUntil(kIdle), 62);
}

TEST_F(WeaponStates, ANoSelectWeaponIsNeverUpdated) {
    Gun("flags NoSelect");
    EXPECT_THAT(HoldTrigger(20), IsEmpty());
}

TEST_F(WeaponStates, AMountedGunKeepsItsPaceWhenHotAndCoolsWhenLeft) {
    ItemDefS item = {.attrib = ItemAttrib::kEWeap};
    VehicleDcb& gun = *AsVehicle(&pools.Add(PoolId::kVehicles, &item));
    inv_InitSlot(gun.gun_slot, &gun, Gun("flags Auto\nheat_values 10 2").weapon);
    gun.loc = soldier.loc;
    gun.gun_slot.clip_rounds = 3;
    gun.gun_reserve = 5;
    gun.holder = &soldier;
    gun.cur_slot = soldier.cur_slot = &gun.gun_slot;
    soldier.controlled = &gun;
    soldier.ride_state = SeatKind::kGunner;
    EXPECT_THAT(HoldTrigger(40), ElementsAre(2, 13, 24));
    EXPECT_EQ(std::pair(int{gun.gun_slot.clip_rounds}, gun.gun_reserve), std::pair(3, 2));

    gun.holder = soldier.controlled = nullptr;
    soldier.cur_slot = nullptr;
    Tick(1000);
    EXPECT_EQ(std::pair(gun.gun_slot.state, gun.gun_slot.heat_time), std::pair(kIdle, 0));
}

}  // namespace
