// tests/code/weapons/weapondef_test.cpp
#include "code/weapons/weapondef.h"

#include <gmock/gmock.h>

#include <cmath>

#include "code/ammo/ammo_class.h"
#include "code/ammo/ammodef.h"
#include "code/items/itemdef.h"
#include "code/weapons/inventory.h"
#include "code/weapons/range_table.h"
#include "code/weapons/weapon_file.h"
#include "core/math/math.h"
#include "render/models/gpm_model.h"
#include "render/models/model_cache.h"
#include "tests/support/armoury.h"
#include "tests/support/damage.h"
#include "tests/support/glib_session.h"
#include "tools/game_files.h"
#include "tools/models/recipes.h"
#include "tools/picture.h"

namespace {

using enum WeaponState;
using testing::Each;
using testing::ElementsAre;

class Weapons : public testing::Test, public Armoury {
protected:
    // The weapon "Gun" with these lines, which must be right.
    WeaponDef& Gun(const std::string& lines, std::string_view ammo = "ammo default\nend") const {
        EXPECT_EQ(Load("weapon Gun\n" + lines + "\nend", ammo), "");
        return *wpn_FindByName("gun");
    }

    static std::string ManyWeapons(int count) {
        std::string text;
        for (int i = 1; i <= count; ++i) text += "weapon W" + std::to_string(i) + "\nloadout_subclasses 9\nend\n";
        return text;
    }

    void PutRifleModels() const {
        folder.Put("rifle.3di", models::WriteModel(models::HeldWeapon("rifle")));
        folder.Put("rifle1p.3di", models::WriteModel(models::FirstPersonWeapon("rifle")));
    }
};

TEST_F(Weapons, ValuesAreConverted) {
    const WeaponDef& gun =
        Gun("category 11\nrank 64\nflags auto\nflags NoAutoZero\nflags PowerThrow\nammobucket -3\n"
            "heat_values 10 2\nround_type Slug\nammoclass Belt -2\nammoclass_max_carry BELT -300\n"
            "pos 1 -2 0.5 90 0 0\ntargetpitchmin 10\nscope_paralax_distance 0.5\nerror 1 0.5\n"
            "designation_time 3\nstartrounds 30\nclassrounds rifleman 90\nswitchcategory 0",
            "ammo default\nend\nammo Slug\nend");
    EXPECT_EQ(gun.SlotNumber(), 779);
    EXPECT_EQ(std::pair(gun.flags.Bits(), gun.flags2.Bits()), std::pair(0x80000100u, 0x400u));
    EXPECT_EQ(std::pair(gun.heat_rate, gun.heat_decay), std::pair(6553, 21));
    EXPECT_EQ(std::tuple(gun.round_type, gun.ammo_class, gun.rounds_per_unit, gun.ammo_bucket),
              std::tuple(1, 11, 2, 3));
    EXPECT_EQ(ammo_CarryLimit(11), 300);
    EXPECT_EQ(gun.pos2.position, (Vec3{256, -512, 128}));
    EXPECT_EQ(gun.pos2.yaw, 90 * 11930464);
    EXPECT_EQ(std::tuple(gun.pitch_min, gun.parallax_distance, gun.designation_time),
              std::tuple(-119304640, 32767, 186));
    EXPECT_THAT(gun.error, ElementsAre(0x10000, 0x8000, 0, 0, 0, 0));
    EXPECT_TRUE(gun.has_switch_category);
    EXPECT_STREQ(gun.loadout_menu_text, "Gun");
    for (const int char_class : {-1, 0, 7, 8, 99})
        EXPECT_EQ(wpn_StartRounds(gun, char_class), char_class == 8 ? 90 : 30);

    // Both are divided by.
    EXPECT_EQ(Gun("heat_values 10 0.01").heat_decay, 1);
    EXPECT_EQ(Gun("ammoclass Belt 0").rounds_per_unit, 1);
}

TEST_F(Weapons, SearchesKnowNoWeaponNamedNullAndARedefinitionKeepsItsRecord) {
    EXPECT_EQ(Load("weapon A\nstatid 4\nsplash 1\nend\nweapon B\nstatid 5\nend\nweapon a\nstatid 6\nend"), "");
    EXPECT_EQ(wpn_Records().size(), 3u);
    EXPECT_EQ(wpn_GetRecord(0)->name.view(), "null");
    EXPECT_EQ(wpn_GetIndexByName("NULL"), kNoWeapon);
    EXPECT_EQ(wpn_GetIndexOfRecord(wpn_FindRecordByKey(6)), 1);
    EXPECT_EQ(wpn_FindByName("A")->splash, 0);
    for (const int index : {-1, 3, 255}) EXPECT_EQ(wpn_GetRecord(index), nullptr);
    const WeaponDef stranger;
    EXPECT_EQ(wpn_GetIndexOfRecord(&stranger), kNoWeapon);
}

TEST_F(Weapons, EveryStateGetsAnActionWithARoutineAndDelays) {
    // What is written anew in the same file keeps the action that the first text had declared.
    const WeaponDef& gun =
        Gun("action reload\ndelay 77\nend\nend\nweapon Gun\n"
            "action fire\ndelaystart 2\ndelay 3\nend\naction recoil\ndelaystart auto\ndelay 4\nend\n"
            "action scopeup\nfunction wpn_std_scopeup_map\nend");
    EXPECT_EQ(gun.Action(kFire).routine, wpn_std_fire);
    EXPECT_EQ(gun.Action(kScopeUp).routine, wpn_std_scopeup_map);
    EXPECT_EQ(gun.Action(kOverheated).routine, wpn_std_idle);
    EXPECT_EQ(gun.Action(kReload).delay, 77);
    EXPECT_EQ(&gun.Action(kEmpty), action_Find("Gun_empty"));
    EXPECT_EQ(gun.fire_cycle, 7);

    struct {
        int32_t start, delay, expected_start, expected_delay;
    } const cases[] = {
        {kAutoDelay, 3, 20, 3}, {5, kAutoDelay, 5, 15}, {kAutoDelay, kAutoDelay, 20, 20}, {30, kAutoDelay, 30, 20}};
    for (const auto& c : cases) {
        ItemAction action = {.start_delay = c.start, .delay = c.delay};
        action_ResolveDelays(action, 20);
        EXPECT_EQ(std::pair(action.start_delay, action.delay), std::pair(c.expected_start, c.expected_delay));
    }
}

// Actions are never freed, so this one runs in a process of its own.
TEST_F(Weapons, AFullTableOfActionsStillLeavesThemUsable) {
    folder.PutText("weapon.def", "weapon Late\naction fire\ndelay 3\nend\nend");
    const auto load_when_full = [] {
        for (int i = 0; action_Declare("filler" + std::to_string(i));) ++i;
        LoadArmoury();
        std::_Exit(wpn_FindByName("Late")->Action(kFire).routine == wpn_std_fire && action_Declare("FILLER7") ? 0 : 1);
    };
    EXPECT_EXIT(load_when_full(), testing::ExitedWithCode(0), "ran out of action table space");
}

TEST_F(Weapons, AWrongLineIsReportedWithItsPlaceAndTheRestIsKept) {
    // A name of its own, as actions outlive the weapon that declared them.
    const std::pair<std::string, std::string> cases[] = {
        {"rank 65", "rank with param 65: rank out of range, reset to zero"},
        {"category 12", "category with param 12: category out of range, reset to zero"},
        {"wieght 3", "wieght with param 3: unknown keyword"},
        {"flags Shiny", "flags with param Shiny: unrecognized flag"},
        {"round_type Pea", "round_type with param Pea: unknown round"},
        {"classrounds cook 3", "classrounds with param cook: unrecognized character type"},
        {"teamfilter green", "teamfilter with param green: unrecognized team"},
        {"error_hipTheta -5", "error_hipTheta with param -5: takes no sign"},
        {"pos 1 2 3", "pos with param 1: too few params"},
        {"scope_max_zero 40 100 0", "scope_max_zero with param 40: must be 0 to 39"},
        {"hudrndgfx 1 2 3 4 5 gone.tga", "hudrndgfx with param 1: could not find file"},
        {"gfx3 gone", "gfx3 with param gone: load failed"},
        {"action shoot\ndelay 3\nend", "action with param shoot: invalid action"},
        {"animadm gone", "animadm with param gone: failed to initialiaze anim object"},
        {"action fire\nanim bang\nend", "fire with param bang: Error, need to define a anim adm"},
    };
    for (const auto& [lines, report] : cases) {
        EXPECT_THAT(Load("weapon Odd\n" + lines + "\nclipsize 9\nend"),
                    testing::EndsWith("weapon.def: Odd in item " + report + "\n"));
        const WeaponDef& gun = *wpn_FindByName("Odd");
        EXPECT_EQ(std::tuple(gun.clip_size, gun.SlotNumber(), gun.error_hip_theta), std::tuple(9, 0, 0)) << lines;
    }
    EXPECT_EQ(Load("weapon A\nend\nend"), "weapon.def in item end: missing end with weapon \"A\"\n");
}

TEST_F(Weapons, AMissingEndOrAFullTableStopsTheReadingAndLeavesWholeRecords) {
    EXPECT_EQ(Load("weapon A\naction fire\nweapon B\nend"),
              "weapon.def: A in item weapon with param B: weapon didn't have an end\n");
    EXPECT_EQ(wpn_FindByName("B"), nullptr);
    EXPECT_THAT(wpn_FindByName("A")->actions, Each(testing::NotNull()));

    const std::string told = Load(ManyWeapons(256));
    EXPECT_THAT(told, testing::HasSubstr("weapon.def in item weapon with param W255: need more space in table\n"));
    EXPECT_THAT(told, testing::HasSubstr("exceeded allocated item.def range for weapons: W100\n"));
    EXPECT_THAT(told, testing::Not(testing::HasSubstr(": W99\n")));
    EXPECT_EQ(wpn_GetRecord(99)->pickup_type_id, 9999);
    EXPECT_EQ(wpn_GetRecord(100)->pickup_type_id, 0);
    EXPECT_EQ(wpn_Subclasses(*wpn_GetRecord(252)).size(), 2u);
    EXPECT_TRUE(wpn_Subclasses(*wpn_GetRecord(254)).empty());
}

TEST_F(Weapons, TheLastAmmunitionClassIs127) {
    std::string text;
    for (int number = 11; number <= 128; ++number) text += "ammoclass_max_carry C" + std::to_string(number) + " 5\n";
    EXPECT_EQ(Load(text), "weapon.def in item ammoclass_max_carry with param C128: unrecognized ammo class\n");
    EXPECT_EQ(ammo_ClassByName("c127"), 127);
    EXPECT_EQ(ammo_ClassByName("class_power8"), 10);

    Load("weapon Gun\nammoclass Other 1\nend");
    EXPECT_EQ(std::pair(ammo_ClassCount(), ammo_CarryLimit(11)), std::pair(11, 0));
}

// Otherwise a dropped weapon is invisible, or is another weapon, from the second mission on.
TEST_F(Weapons, PickUpItemsAreRightAfterEveryLoad) {
    PutRifleModels();
    ItemDef[item_AddRecord()].type_id = 9901;
    const std::string first = "weapon A\ngfx1 rifle1p\nend\n", second = "weapon B\ngfx1 rifle1p\ngfx3 rifle\nend\n";
    const auto expect_pickup = [](const char* name, int32_t id, const char* model) {
        const ItemDefS& item = ItemDef[item_IndexById(id)];
        EXPECT_EQ(wpn_FindByName(name)->pickup_type_id, id);
        EXPECT_EQ(item.name.view(), name + std::string("-pwrup"));
        EXPECT_EQ(item.graphic, modelgpm_LoadByName(model));
    };
    EXPECT_EQ(Load(first + second), "");
    expect_pickup("A", 9902, "rifle1p");
    expect_pickup("B", 9903, "rifle");

    const int items = ItemDef.Count();
    item_ClearLoadedModels();
    modelgpm_UnloadAll();
    Load(second + first);
    expect_pickup("B", 9902, "rifle");
    expect_pickup("A", 9903, "rifle1p");
    EXPECT_EQ(ItemDef.Count(), items);

    item_FreeAll();
    item_AddRecord();
    Load(first);
    expect_pickup("A", 9901, "rifle1p");
}

TEST_F(Weapons, ModelsGiveUserPointsAndPicturesGiveFourSightLayers) {
    const test::GLibSession glib;
    PutRifleModels();
    folder.Put("dot.tga", EncodeTga(Picture(4, 4)));
    std::string sights;
    for (const char* end : {"", " add scale", " blendat slide 7", " multiply", " add"}) {
        sights += std::string("sights dot.tga 1 2 3 4") + end + "\n";
    }
    EXPECT_EQ(Load("weapon Gun\n" + sights +
                   "gfx1 rifle1p nocheckdepth\ngfx3 rifle\nlaunchuserpoint MUZZLE\n"
                   "action recoil\nparticleuserpoint scope\nend\nend"),
              "weapon.def: Gun in item sights with param dot.tga: more than 4 layers\n");

    WeaponDef& gun = *wpn_FindByName("Gun");
    EXPECT_EQ(std::pair(gun.first_person_model->load_tag, gun.third_person_model->load_tag), std::pair(0x300000u, 0u));
    EXPECT_EQ(std::tuple(gun.launch_point, gun.scope_point, gun.Action(kRecoil).third_person_point),
              std::tuple(1, 2, 2));
    EXPECT_EQ(gun.sight_count, 4);
    EXPECT_NE(wpn_SightPicture(gun.sights[0]).material.Get(), nullptr);
    EXPECT_TRUE(gun.sights[1].scales);
    EXPECT_EQ(std::tuple(gun.sights[2].slides, gun.sights[2].slide_amount, gun.sights[2].height),
              std::tuple(true, 7, 4));
}

// Otherwise a dedicated server, which has no pictures and no optics, turns every player away.
TEST_F(Weapons, TheCheckValueSeesTheDataButNothingThatWasLoaded) {
    PutRifleModels();
    const std::string lines = "flags Scoped\nscope_max_zero 2 100 0\nlaunchuserpoint muzzle\n";
    const std::string_view ammo = "ammo default\nvelocity 100\nmax_age 1\nend";
    Gun(lines + "clipsize 30", ammo);
    const uint32_t crc = wpn_GetRecordCrc(1);

    Gun(lines + "clipsize 30\ngfx1 rifle1p", ammo);
    wpn_InitScopeViews();
    EXPECT_EQ(wpn_GetRecordCrc(1), crc);
    Gun(lines + "clipsize 31", ammo);
    EXPECT_NE(wpn_GetRecordCrc(1), crc);
    EXPECT_EQ(wpn_GetRecordCrc(2), 0u);
}

// Without air a round comes down at v^2 sin(2 a) / g.
TEST_F(Weapons, TheRangeTableHoldsTheElevationsThatReachEachDistance) {
    const std::string_view ammo = "ammo default\nvelocity 200\nmax_age 2\ndrag 0\nend\nammo Still\nvelocity 0\nend";
    const WeaponDef& gun = Gun("flags Sighted\nscope_max_zero 3 400 0", ammo);
    wpn_InitScopeViews();
    for (int i = 1; i <= 3; ++i) {
        const double reach = 200.0 * 200 * std::sin(2 * math_AngleToRadians(gun.range_table[i])) / 9.795;
        EXPECT_NEAR(reach, 400 * i, 8);
    }
    EXPECT_NEAR(math_AngleToRadians(gun.range_table[0]), 0, 0.001);
    EXPECT_EQ(gun.range_table[4], 0);
    EXPECT_NEAR(gun.max_range / 65536.0, 400, 3);

    for (const char* lines : {"scope_max_zero 3 400 0", "flags Scoped\nround_type Still\nscope_max_zero 3 400 0"}) {
        WeaponDef& other = Gun(lines, ammo);
        other.range_table[1] = 5;
        wpn_InitScopeViews();
        EXPECT_THAT(other.range_table, Each(0)) << lines;
    }
}

// What a damaged file leaves is then used, too.
TEST_F(Weapons, DamagedFilesDoNoHarm) {
    const Bytes file = WithCrLf(
        "ammoclass_max_carry B 90\nweapon a\nrank 9\nflags Scoped\nflags Auto\nammoclass B 1\n"
        "clipsize 1\nstartrounds 9\nammobucket 9\nheat_values 9 1\nscope_max_zero 1 1 9\n"
        "loadout_subclasses 1\naction fire\ndelay 1\nend\nend\nweapon b\nsameas a\nend\n");
    Load("", "ammo default\nvelocity 9\nend");
    LocalSoldier player;
    ErrorsOf([&] {
        ForEachDamage(file, [&](const Bytes& damaged) {
            folder.Put("weapon.def", damaged);
            LoadArmoury();
            wpn_InitScopeViews();
            wpn_GetRecordCrc(1);
            inv_Clear(*player.slots, player.soldier);
            player.soldier.cur_slot = inv_GiveWeapon({.weapon_index = 1}, *player.slots, player.soldier);
            if (player.soldier.cur_slot) player.HoldTrigger(12);
        });
    });
}

}  // namespace
