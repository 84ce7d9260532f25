// tests/code/ammo/ammodef_test.cpp
#include "code/ammo/ammodef.h"

#include <gmock/gmock.h>

#include "code/ammo/ammo_effects.h"
#include "code/items/itemdef.h"
#include "render/lights/lights.h"
#include "terrain/sky/env_def.h"
#include "tests/support/armoury.h"
#include "tests/support/damage.h"
#include "tests/support/glib_session.h"
#include "tools/game_files.h"

namespace {

using testing::ElementsAre;

class Ammo : public testing::Test, public Armoury {
protected:
    std::string Read(std::string_view text) const { return Load("", text); }

    static int AddItem(std::string_view name, int32_t type_id) {
        const int index = item_AddRecord();
        ItemDef[index].name = name;
        ItemDef[index].type_id = type_id;
        return index;
    }
};

TEST_F(Ammo, ValuesAreConvertedAndVelocityAndAgeInherited) {
    const int dart = AddItem("Dart", 3000), spark = AddItem("Spark", 3001);
    EXPECT_EQ(Read("ammo default\nvelocity 800\nmax_age 2.5\nend\n"
                   "AMMO Shell\nkz_pieslice 91\nkztype ROUNDS_KZ_C4\nlight_impact 1.5 1 2 3 0\ntracer_type stdgreen\n"
                   "turnrate_maxyaw 10\nheat_det_range 99.9\nrecoil 1 2 3\nflag internal\nflag nogravity\ndrag 0.25\n"
                   "frndlyTrcrID 3000\nfoeTrcrID spark\nend\n"
                   "ammo Mine\nvelocity 0\ntracer_type 8 at4\nlight_impact 1 0 0 0 0.5\nend"),
              "");
    const AMMODEF& shell = ammo_GetDef(ammo_FindByName("SHELL"));
    EXPECT_EQ(shell.velocity, 800);
    EXPECT_EQ(shell.max_age, 155);
    EXPECT_EQ(shell.kz_half_angle, 45 * 11930464);
    EXPECT_EQ(shell.kz_type, KillZone::kC4);
    EXPECT_EQ(std::tuple(shell.light_impact.radius, shell.light_impact.color, shell.light_impact.ticks),
              std::tuple(0x18000, 0x010203u, 10));
    EXPECT_EQ(std::pair(shell.friend_tracer_type, shell.foe_tracer_type), std::pair(2, 2));
    EXPECT_EQ(std::pair(shell.friend_tracer_item, shell.foe_tracer_item), std::pair(dart, spark));
    EXPECT_EQ(std::pair(shell.max_yaw_rate, shell.max_pitch_rate), std::pair(1924260, -1));
    EXPECT_EQ(shell.heat_det_range, 99);
    EXPECT_THAT(shell.recoil, ElementsAre(1, 2, 3));
    EXPECT_EQ(shell.flags.Bits(), 0x40100u);
    EXPECT_EQ(shell.drag, 0x4000);

    const AMMODEF& mine = ammo_GetDef(2);
    EXPECT_EQ(mine.velocity, 0);
    EXPECT_EQ(std::pair(mine.friend_tracer_type, mine.foe_tracer_type), std::pair(8, 4));
    EXPECT_EQ(mine.light_impact.ticks, 31);
}

TEST_F(Ammo, FailedSearchesGiveTheFirstRecordEvenWithoutAFile) {
    EXPECT_FALSE(ammo_LoadDefs("ammo.def"));
    EXPECT_EQ(ammo_GetDef(3).velocity, 0);
    EXPECT_FALSE(ammo_EffectOf(ammo_GetDef(0), ImpactTag::kDirt).given);

    Read("ammo default\nend\nammo AMMO_60MM_MORTAR\nend");
    EXPECT_EQ(ammo_FindByName("unknown"), 0);
    EXPECT_EQ(SpecialAmmo.mortar, 1);
    for (const int index : {-1, 2}) EXPECT_EQ(&ammo_GetDef(index), &ammo_GetDef(0));
}

// With rows stored one after the other, a splash would sound like snow.
TEST_F(Ammo, AnImpactTakesItsOwnRowOrElseTheFirstRecordsOfThatTag) {
    EXPECT_EQ(Read("ammo default\neffects_table\nwater none none 0\nobj none none 0\nend\nend\n"
                   "ammo Slug\neffects_table\nglass none none 0\nend\neffects_table\nwater none none 0\nend\nend"),
              "");
    const AMMODEF &first = ammo_GetDef(0), &slug = ammo_GetDef(1);
    EXPECT_EQ(&ammo_EffectOf(slug, ammo_TagOfSurface(15)), &slug.effects[19]);
    EXPECT_EQ(&ammo_EffectOf(slug, ammo_TagOfSurface(7)), &first.effects[11]);
    EXPECT_TRUE(first.effects[11].given);
    for (const int tag : {40, -3}) EXPECT_EQ(&ammo_EffectOf(slug, static_cast<ImpactTag>(tag)), &first.effects[4]);
}

TEST_F(Ammo, AnImpactLightsUpOnlyWithItsEffectAndNotUnderWater) {
    const test::GLibSession glib;
    const auto lights_after = [](const AMMODEF& ammo, const ImpactDesc& impact) {
        light_ClearAll();
        ammo_PlayImpact(ImpactTag::kDirt, ammo, impact);
        return std::ranges::count_if(light_Records(), &WorldLight::Shines);
    };
    AMMODEF ammo = {.light_impact = {.radius = 4 * kFixOne, .color = 0xFF8000, .ticks = 9}};
    EXPECT_EQ(lights_after(ammo, {.play = ImpactPlay::kEffect}), 0);
    ammo.effects[static_cast<size_t>(ImpactTag::kDirt)] = {.given = true, .particle = 1};
    EXPECT_EQ(lights_after(ammo, {.play = ImpactPlay::kSound}), 0);

    EnvDef.water_level = 1;
    DCB round = {.loc = {.pos = {0, 0, -5}}, .ammo_flags = AmmoFlag::kClipWaterFx};
    EXPECT_EQ(lights_after(ammo, {.play = ImpactPlay::kEffect, .source = &round}), 0);
    round.prev_loc.pos.z = 5;
    ASSERT_EQ(lights_after(ammo, {.pos = {1, 2, 3}, .play = ImpactPlay::kEffect, .source = &round}), 1);
    EXPECT_EQ(light_Records()[0].position, (FixVec3{1, 2, 3 + 2 * kFixOne}));
    EXPECT_EQ(light_Records()[0].mode, LightMode::kFading);
    light_ClearAll();
    EnvDef.water_level = 0;
}

TEST_F(Ammo, AWrongLineIsReportedWithItsPlaceAndTheRestIsKept) {
    const std::pair<std::string, std::string> cases[] = {
        {"speed 3", "(2): Slug at speed with param 3: unrecognized token"},
        {"flag heavy", "(2): Slug at flag with param heavy: unrecognized flag"},
        {"kztype rounds_kz_null", "(2): Slug at kztype with param rounds_kz_null: bad kill zone type"},
        {"drag thick", "(2): Slug at drag with param thick: not a number"},
        {"foeTrcrID 77", "(2): Slug at foeTrcrID with param 77: couldn't find ammodef type_id"},
        {"effects_table\ndirt none none\nend", "(3): effects_table at dirt with param none: wrong number of columns"},
        {"effects_table\nlava none none 0\nend", "(3): effects_table at lava with param none: unknown effect tag"},
        {"effects_table\nmud none none 0\nmud none none 0\nend",
         "(4): effects_table at mud with param none: redefining the effect"},
        {"effects_table\nmud Splat none 0\nend", "(3): effects_table at mud with param Splat: unknown particle id"},
    };
    for (const auto& [lines, report] : cases) {
        EXPECT_EQ(Read("ammo Slug\n" + lines + "\nvelocity 9\nend"), "ammo.def" + report + "\n");
        EXPECT_EQ(ammo_GetDef(0).velocity, 9) << lines;
    }
    EXPECT_EQ(Read("ammo A\nvelocity 5\nend\nammo B\nammo C\nend"),
              "ammo.def(5): B at ammo with param C: definition missing end\n");
    ASSERT_EQ(ammo_Defs().size(), 2u);
    EXPECT_EQ(ammo_GetDef(1).velocity, 5);
}

TEST_F(Ammo, DefinitionsBeyondTheTableAreRefusedAndNothingLeaks) {
    std::string text;
    for (int i = 0; i <= kMaxAmmoDefs; ++i)
        text += "ammo A" + std::to_string(i) + "\nvelocity " + std::to_string(i) + "\nend\n";
    const size_t before = HeapBytesInUse();
    EXPECT_EQ(Read(text), "ammo.def(769):  at ammo with param A256: no more space, increase alloc\n");
    EXPECT_EQ(ammo_Defs().back().velocity, 255);
    ammo_FreeAll();
    EXPECT_EQ(HeapBytesInUse(), before);
}

// Otherwise a dedicated server, which loads no particles, turns every player away.
TEST_F(Ammo, TheCheckValueSeesTheDataButNothingThatWasLoaded) {
    AddItem("Dart", 3000);
    Read("ammo Slug\nfrndlyTrcrID 3000\nmin_damage 4\nend");
    const uint32_t crc = ammo_GetRecordCrc(0);

    ItemDef[1].type_id = 1;
    AddItem("Dart", 3000);
    Read("ammo Slug\nfrndlyTrcrID 3000\nmin_damage 4\nend");
    ammo_GetDef(0).launch_effect = ammo_GetDef(0).flight_effect = ammo_GetDef(0).passing_range = 7;
    EXPECT_EQ(ammo_GetRecordCrc(0), crc);
    ++ammo_GetDef(0).min_damage;
    EXPECT_NE(ammo_GetRecordCrc(0), crc);
    EXPECT_EQ(ammo_GetRecordCrc(1), 0u);
}

TEST_F(Ammo, DamagedFilesDoNoHarm) {
    const Bytes file = WithCrLf(
        "debug\nammo a\nmax_age 9.5\neffects_table\nzip a b 0\nend\nend\nammo b\nflag noage\n"
        "light_impact 1 2 3 4 5\nrecoil 1 2 3\nfoeTrcrID 1\ntracer_type 1\nkz_pieslice 9\nend\n");
    const size_t before = HeapBytesInUse();
    ErrorsOf([&] {
        ForEachDamage(file, [&](const Bytes& damaged) {
            folder.Put("ammo.def", damaged);
            ammo_LoadDefs("ammo.def");
            ammo_GetRecordCrc(1);
            ammo_FreeAll();
        });
    });
    EXPECT_EQ(HeapBytesInUse(), before);
}

}  // namespace
