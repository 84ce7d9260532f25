// tests/code/weapons/inventory_test.cpp
#include "code/weapons/inventory.h"

#include "code/ammo/ammo_class.h"
#include "code/ammo/ammo_counts.h"
#include "code/items/itemdef.h"
#include "core/math/math.h"
#include "netgame/net_game.h"
#include "session/game_flags.h"
#include "settings/game_cfg.h"
#include "tests/support/armoury.h"
#include "weapons/local_player.h"

namespace {

constexpr int kBullets = 11, kShells = 12;

constexpr std::string_view kWeapons =
    "ammoclass_max_carry Bullets 3000\nammoclass_max_carry Shells 300\nammoclass_max_carry CLASS_MANA 300\n"
    "weapon Rifle\ncategory 3\nammoclass Bullets 1\nclipsize 30\nstartrounds 120\nclassrounds medic 60\n"
    "ammobucket 2\nloadout_subclasses 1\nend\n"
    "weapon Tube\ncategory 3\nrank 1\nammoclass Shells 2\nclipsize 3\nstartrounds 11\nflags QuickSwitch\nend\n"
    "weapon Copy\ncategory 3\nrank 2\nsameas Rifle\nammoclass Bullets 1\nclipsize 10\nstartrounds 50\nend\n"
    "weapon Torch\ncategory 4\nammoclass Shells 5\nclipsize -1\nend\n"
    "weapon Vest\ncategory 4\nflags Armor\nend\n"
    "weapon Nothing\nclipsize 0\nend\n"
    "weapon Scope\ncategory 3\nrank 9\nflags Scoped\nscope_max_mag 8 1\nscope_min_mag 3\nscope_max_zero 9 100 250\n"
    "scope_paralax_distance 2\nend\n";

class Inventories : public testing::Test, public Armoury, public LocalSoldier {
protected:
    Inventories() { EXPECT_EQ(Load(kWeapons), ""); }

    InvSlot* PickUp(std::string_view weapon) {
        return inv_GiveWeapon({.weapon_index = static_cast<uint8_t>(wpn_GetIndexByName(weapon))}, *slots, soldier);
    }

    std::pair<int, int> ClipAndLoose(const InvSlot& slot) {
        return {inv_LoadedRounds(slot, soldier), inv_GetAmmoCount(soldier, slot.weapon->ammo_class)};
    }

    VehicleDcb& AddGun(ItemDefS& item) { return *AsVehicle(&pools.Add(PoolId::kVehicles, &item)); }

    ItemDefS gun_item_ = {.attrib = ItemAttrib::kEWeap};
    ItemDefS tank_item_ = {.attrib = {ItemAttrib::kEWeap, ItemAttrib::kPlayerControl}};
};

TEST_F(Inventories, CountsStayBetweenZeroAndTheCarryLimit) {
    for (const int ammo_class : {kShells, kManaClass}) {
        EXPECT_EQ(inv_SetAmmoCount(soldier, ammo_class, 500), 300);
        EXPECT_EQ(inv_TakeAmmo(soldier, ammo_class, 296), 4);
        EXPECT_EQ(inv_TakeAmmo(soldier, ammo_class, 10), 0);
        EXPECT_EQ(inv_AddAmmo(7, soldier, ammo_class), 7);
        EXPECT_EQ(inv_AddAmmo(INT32_MAX, soldier, ammo_class), 300);
    }
    EXPECT_EQ(soldier.ammo_class1, 300);
    EXPECT_EQ(LocalPlayer.class_counts[kManaClass], 0);
    for (const int no_class : {-1, 128}) EXPECT_EQ(inv_AddAmmo(7, soldier, no_class), 0);

    inv_SetClipCount(soldier, 11, 5);
    inv_SetClipCount(soldier, 12, 5);
    EXPECT_EQ(std::pair(inv_GetClipCount(soldier, 11), LocalPlayer.bucket_counts[12]), std::pair(5, 0));

    game_Flags.Set(GameFlag::kUnlimitedAmmo);
    EXPECT_EQ(inv_GetAmmoCount(soldier, kBullets), 3000);
}

TEST_F(Inventories, TheSeatDecidesWhoseRoundsAreCounted) {
    VehicleDcb &gun = AddGun(gun_item_), &tank = AddGun(tank_item_);
    gun.gun_reserve = 20;
    tank.veh_reserve = kUnlimitedAmmo;
    inv_SetAmmoCount(soldier, kBullets, 10);
    soldier.controlled = &gun;

    const std::pair<SeatKind, int32_t> cases[] = {
        {SeatKind::kPassenger, 9}, {SeatKind::kController, 0}, {SeatKind::kGunner, 19}};
    for (const auto& [seat, left] : cases) {
        soldier.ride_state = seat;
        EXPECT_EQ(inv_TakeAmmo(soldier, kBullets, 1), left);
    }
    gun.parent = &tank;
    gun.gun_mode = GunMode::kUseParentWeapon;
    EXPECT_EQ(inv_TakeAmmo(soldier, kBullets, 1), kUnlimitedAmmo);
    EXPECT_EQ(std::pair(LocalPlayer.class_counts[kBullets], gun.gun_reserve), std::pair(9, 19));

    EXPECT_EQ(inv_SetAmmoCount(pools.Add(PoolId::kPeople), kBullets, 5), 0);
    soldier.ride_state = SeatKind::kOnFoot;
    NetGame.networked = true;  // and the host has no record of him
    EXPECT_EQ(inv_GetAmmoCount(soldier, kBullets), 0);
}

TEST_F(Inventories, AReloadPoursTheClipBackAndFillsItAgain) {
    struct {
        const char* weapon;
        std::pair<int, int> before, after;
        int clips;
    } const cases[] = {
        {"Rifle", {12, 100}, {30, 82}, 3},    {"Rifle", {12, 5}, {17, 0}, 0},   {"Tube", {1, 10}, {3, 6}, 3},
        {"Copy", {0, 2000}, {10, 1990}, 127}, {"Copy", {2, -1}, {10, -1}, 127}, {"Torch", {0, 50}, {0, 50}, -1},
        {"Nothing", {0, 0}, {0, 0}, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.weapon);
        InvSlot& slot = Give(c.weapon);
        inv_SetLoadedRounds(slot, soldier, c.before.first);
        inv_SetAmmoCount(soldier, slot.weapon->ammo_class, c.before.second);
        slot.status = {SlotStatus::kStarted, SlotStatus::kReloadAsked};
        inv_RepackClips(slot.weapon->SlotNumber(), soldier);
        EXPECT_EQ(ClipAndLoose(slot), c.after);
        EXPECT_EQ(inv_GetClipsAvailable(soldier, slot), c.clips);
        EXPECT_EQ(slot.status, SlotStatus::kStarted);
    }
    EXPECT_EQ(LocalPlayer.bucket_counts[2], 17);
    EXPECT_EQ(AsPerson(&soldier)->reload_ticks, 80);
    for (const int from_a_peer : {-1, 780, INT32_MAX}) inv_RepackClips(from_a_peer, soldier);
}

// Taking a shot from both the clip and the reserve would halve what the gun can fire.
TEST_F(Inventories, AMountedGunReloadsFromItsReserveAndAShotCostsOneRound) {
    VehicleDcb& gun = AddGun(gun_item_);
    inv_InitSlot(gun.gun_slot, &gun, wpn_FindByName("Rifle"));
    gun.gun_reserve = 100;
    inv_RepackClips(-1, gun);
    soldier.ride_state = SeatKind::kGunner;
    soldier.controlled = &gun;
    inv_UseRound(gun.gun_slot, soldier);
    EXPECT_EQ(std::tuple(gun.gun_slot.clip_rounds, gun.gun_reserve), std::tuple(29, 70));

    inv_InitSlot(gun.gun_slot, &gun, wpn_FindByName("Torch"));
    inv_UseRound(gun.gun_slot, soldier);
    EXPECT_EQ(gun.gun_reserve, 65);
}

TEST_F(Inventories, ANewLifeGetsItsLoadoutAndTheRoundsOfItsClass) {
    std::array<LoadoutEntry, 6> loadout = {};
    const char* names[] = {"rifle", "", "Unknown", "Tube", "Vest", "Torch"};
    for (size_t i = 0; i < loadout.size(); ++i) loadout[i].name = names[i];
    soldier.flags2 = DcbFlag2::kHasParachute;
    wpnslots_loadall(soldier, *slots, loadout);
    inv_StartRoundsByClass(*slots, 5, LocalPlayer.class_counts);
    inv_RefillAll(*slots, &soldier);

    InvSlot& rifle = (*slots)[195];
    EXPECT_EQ(ClipAndLoose(rifle), std::pair(30, 30));
    EXPECT_EQ(LocalPlayer.special_slot, &(*slots)[196]);
    EXPECT_EQ((*slots)[260].weapon, wpn_FindByName("Vest"));  // the first of two that want the slot
    EXPECT_EQ(loadout[2].weapon, nullptr);
    EXPECT_EQ(soldier.flags2, DcbFlag2::kBodyArmour);

    inv_ResetAmmo(*slots, soldier);
    EXPECT_EQ(ClipAndLoose(rifle), std::pair(0, 30));
    EXPECT_TRUE(inv_CanUse(rifle, soldier));
    inv_SetAmmoCount(soldier, kBullets, 0);
    EXPECT_FALSE(inv_CanUse(rifle, soldier));
}

TEST_F(Inventories, APickUpBringsItsSubclassesOrRefillsTheWeaponThatItIsTheSameAs) {
    EXPECT_EQ(PickUp("Nothing"), nullptr);
    EXPECT_EQ(PickUp("Unknown"), nullptr);
    EXPECT_EQ(inv_GiveWeapon({.flags = DcbFlag::kHidden, .weapon_index = 1}, *slots, soldier), nullptr);
    EXPECT_FALSE(inv_HasStartRounds(1, soldier));

    InvSlot* rifle = PickUp("Rifle");
    ASSERT_EQ(rifle, &(*slots)[195]);
    EXPECT_EQ(ClipAndLoose(*rifle), std::pair(30, 90));
    EXPECT_EQ(ClipAndLoose((*slots)[196]), std::pair(3, 5));

    const int copy = wpn_GetIndexByName("Copy");
    inv_UseRound(*rifle, soldier);
    EXPECT_FALSE(inv_HasStartRounds(copy, soldier));
    EXPECT_EQ(PickUp("Copy"), rifle);
    EXPECT_TRUE(inv_HasStartRounds(copy, soldier));

    EXPECT_TRUE(inv_HasStartRounds(kEveryWeapon, soldier));
    NetGame.is_host = false;
    EXPECT_FALSE(inv_HasStartRounds(kEveryWeapon, soldier));
}

// Otherwise picking up his own weapon costs him rounds, and he never counts as full.
TEST_F(Inventories, StartRoundsAreThoseOfTheHoldersClass) {
    wpn_FindByName("Rifle")->class_rounds.fill(150);
    soldier.char_class = 6;
    EXPECT_EQ(ClipAndLoose(*PickUp("Rifle")), std::pair(30, 120));
    EXPECT_TRUE(inv_HasStartRounds(kEveryWeapon, soldier));
}

// Otherwise he uses up every ammunition box that he touches, for nothing.
TEST_F(Inventories, AWeaponWithoutALimitAlwaysHasItsStartRounds) {
    wpn_FindByName("Copy")->start_rounds = kUnlimitedAmmo;
    EXPECT_EQ(ClipAndLoose(*PickUp("Copy")), std::pair(10, kUnlimitedAmmo));
    EXPECT_TRUE(inv_HasStartRounds(kEveryWeapon, soldier));
}

TEST_F(Inventories, SightsStartAtTheWeaponsZeroAndASniperMayBeDeniedHisZoom) {
    GameCfg.mp_allowsniperscopezoom = true;
    wpn_FindByName("Scope")->range_table[2] = 1234;
    soldier.char_class = 6;
    const InvSlot& slot = Give("Scope");
    EXPECT_EQ(std::tuple(slot.zero, slot.zero_range, slot.zoom), std::tuple(2, 1234, 3));
    EXPECT_NEAR(math_AngleToRadians(slot.zero_angle), 2.0 / 200, 1e-5);

    GameCfg.mp_allowsniperscopezoom = false;
    EXPECT_EQ(Give("Scope").zoom, 8);
    NetGame.networked = true;  // where the host's setting holds
    EXPECT_EQ(Give("Scope").zoom, 3);
    GameCfg.mp_allowsniperscopezoom = true;
}

TEST_F(Inventories, ItemCountsAreTheClassesThenTheBuckets) {
    LocalPlayer.class_counts[3] = 3;
    LocalPlayer.bucket_counts[127] = 9;
    player_TakeItemCount(soldier, 3, 5);
    player_TakeItemCount(soldier, 255, 5);
    EXPECT_EQ(std::pair(player_GetItemCount(soldier, 3), player_GetItemCount(soldier, 255)), std::pair(0, 4));
}

}  // namespace
