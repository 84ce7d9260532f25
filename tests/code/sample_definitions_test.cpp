// tests/code/sample_definitions_test.cpp
//
// The sample game's own definition files, as the builder packs them.
#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <set>

#include "code/ammo/ammodef.h"
#include "code/avatars/avatars.h"
#include "code/avatars/charattr.h"
#include "code/items/itemdef.h"
#include "core/files/seeds.h"
#include "effects/particle_system.h"
#include "render/models/model_cache.h"
#include "settings/profile.h"
#include "tests/support/armoury.h"

namespace {

class SampleDefinitions : public testing::Test {
protected:
    ~SampleDefinitions() override { ptl_DestroyManager(); }

    const SampleGame game_;
    const ArmouryScope tables_;
    const std::string errors_ = ErrorsOf([] {
        ptl_LoadAll();
        EXPECT_TRUE(item_LoadAll("items.def", kTextSeed));
        EXPECT_TRUE(combo_LoadDefs());
        charattr_Load();
        EXPECT_TRUE(LoadArmoury());
    });
};

TEST_F(SampleDefinitions, LoadWithoutAMessageAndGiveNoIdTwice) {
    EXPECT_EQ(errors_, "");
    std::set<int32_t> ids;
    for (const ItemDefS& item : ItemDef) EXPECT_TRUE(ids.insert(item.type_id).second) << item.name.c_str();
}

// A saved game names them by it: without, one rifle comes back as another.
TEST_F(SampleDefinitions, EveryWeaponHasAStatidOfItsOwn) {
    std::set<int32_t> ids;
    for (const WeaponDef& weapon : wpn_Records()) EXPECT_TRUE(ids.insert(weapon.stat_id).second) << weapon.name.c_str();
}

// Otherwise a player of that class or side joins without a body.
TEST_F(SampleDefinitions, EveryClassHasItsSoldierAndEverySideItsLooks) {
    for (int char_class = 1; char_class <= kClassEngineer; ++char_class) {
        for (const CharAttr camo : {CharAttr::kJungleItem, CharAttr::kDesertItem, CharAttr::kArcticItem}) {
            const ItemDefS& soldier = ItemDef[item_IndexById(charattr_GetItemType(char_class, camo))];
            EXPECT_EQ(soldier.type_id, 4999 + char_class);
            EXPECT_EQ(soldier.ai_function.view(), "plyr");
        }
    }
    for (const Alignment side : {Alignment::kGood, Alignment::kEvil}) {
        const ComboObj* first = combo_FirstForSide(side);
        ASSERT_NE(first, nullptr);
        const std::vector<ComboCode> codes = combo_ListCodes(first->nationality, first->division);
        EXPECT_GE(codes.size(), 2u);
        for (const ComboCode code : codes) EXPECT_TRUE(combo_CreateModel(code)) << code;
    }
}

// A name that finds nothing falls back on the first record, without a word.
TEST_F(SampleDefinitions, WhatItemsAndCodeNameIsThere) {
    for (const ItemDefS& item : ItemDef) {
        SCOPED_TRACE(item.name.c_str());
        for (const auto& model : {item.graphicName, item.huskName, item.enemyName}) {
            EXPECT_TRUE(model.empty() || modelgpm_LoadByName(model));
        }
        for (const auto& ammo :
             {item.ammo_closeattack, item.ammo_marker3, item.ammo_easyrocket, item.ammo_advancedrocket}) {
            EXPECT_TRUE(ammo.empty() || ammo_FindByName(ammo) != 0);
        }
        EXPECT_TRUE(item.primary_weapon.empty() || wpn_FindByName(item.primary_weapon));
    }
    for (const int index : std::bit_cast<std::array<int, 12>>(SpecialAmmo)) EXPECT_NE(index, 0);
}

// Otherwise a mission that hands out no weapons, and every network game, leaves him with a knife.
TEST_F(SampleDefinitions, EveryKitOfANewProfileHasItsWeaponsEachInASlotOfItsOwn) {
    profile_Reset(profile_Active(), profile_ActiveLoadouts());
    std::vector<LoadoutText> kits = {profile_ActiveLoadouts().start};
    for (SideLoadouts& side : profile_ActiveLoadouts().sides) {
        for (int of_class = kClassMedic; of_class <= kClassEngineer; ++of_class) kits.push_back(side.ListOf(of_class));
    }
    for (const LoadoutText& kit : kits) {
        std::set<int> slots;
        for (const LoadoutItem& item : loadout_Read(kit)) {
            const WeaponDef* weapon = wpn_FindByName(item.weapon);
            EXPECT_TRUE(weapon && slots.insert(weapon->SlotNumber()).second) << item.weapon;
        }
        EXPECT_GE(slots.size(), 7u);
    }
}

TEST_F(SampleDefinitions, EveryWeaponFiresAllThatItStartsWithAtThePaceItsCommentPromises) {
    struct {
        const char* name;
        int rounds, ticks_per_shot;  // 0 = every shot needs a reload
    } const cases[] = {{"WPN_CARBINE", 240, 5},  {"WPN_MARKSMAN", 40, 63},    {"WPN_MACHINE_GUN", 400, 6},
                       {"WPN_PISTOL", 60, 12},   {"WPN_LAUNCHER", 3, 0},      {"WPN_GRENADE", 3, 0},
                       {"WPN_AK47AUTO", 240, 6}, {"WPN_SR25", 60, 32},        {"WPN_PKM", 400, 5},
                       {"WPN_357", 36, 23},      {"WPN_RemmingtonSG", 28, 43}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        LocalSoldier player;
        InvSlot& slot = player.Take(c.name);
        EXPECT_EQ(slot.weapon->launch_point, 1);

        const std::vector<int> shots = player.HoldTrigger(20000);
        ASSERT_EQ(std::ssize(shots), c.rounds);
        EXPECT_TRUE(c.ticks_per_shot == 0 || shots[1] - shots[0] == c.ticks_per_shot) << shots[1] - shots[0];
    }
}

TEST_F(SampleDefinitions, TheMachineGunOverheatsAfterTwoThirdsOfABelt) {
    LocalSoldier player;
    player.Take("WPN_MACHINE_GUN");
    const std::vector<int> shots = player.HoldTrigger(600);
    const auto pause = std::ranges::adjacent_find(shots, [](int a, int b) { return b - a > 6; });
    EXPECT_NEAR(pause - shots.begin(), 67, 5);
}

TEST_F(SampleDefinitions, TheMedicsKitNeedsNoAmmunition) {
    LocalSoldier player;
    InvSlot& kit = player.Take("WPN_MEDIC_KIT");
    wpn_RequestFireSimple(&kit);
    player.Tick(64);
    EXPECT_EQ(kit.state, WeaponState::kRecoil);
}

}  // namespace
