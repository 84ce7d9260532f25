// tests/terrain/ground/definition_test.cpp
//
// When these fail, a map loads with the wrong ground, plants or light, or a broken map file ends the game.
#include <gmock/gmock.h>

#include "mission/mission_header.h"
#include "terrain/plants/foliage_defs.h"
#include "terrain/sky/env_def.h"
#include "terrain/sky/env_load.h"
#include "tests/support/damage.h"
#include "tests/support/scratch_folder.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

const std::string kRequiredKeys = "POLYTRN_ColorMap c.tga\npolytrn_detailmap d.tga\npolytrn_polydata p.lod\n";

struct MapDefinition : testing::Test {
    bool Load(const std::string& terrain, const char* environment = nullptr) {
        folder.PutText("map.trn", kRequiredKeys + terrain);
        if (environment) folder.PutText("map.env", environment);
        return polytrn_LoadDef({"map.any", environment ? "map" : ""});
    }

    ScratchFolder folder;
};

TEST_F(MapDefinition, SectorsRepeatOrRunOnFromTheEdge) {
    const std::string sectors = "polytrn_sectorcount 2\npolytrn_sectors 1 3\npolytrn_sectors 2 9\n";
    const auto corner = [] {
        const SectorTable& table = polytrn_Def().sectors;
        return std::vector<int>{table[0][14], table[0][15], table[14][0], table[15][0], table[15][15]};
    };
    ASSERT_TRUE(Load(sectors));
    EXPECT_THAT(corner(), ElementsAre(3, 3, 2, 2, 0));  // 9 is no image
    ASSERT_TRUE(Load(sectors + "polytrn_wrapx 1\npolytrn_wrapy 1\n"));
    EXPECT_THAT(corner(), ElementsAre(1, 3, 1, 2, 0));
}

TEST_F(MapDefinition, AnUnusableMapIsRefusedWithTheReason) {
    for (const char* keys :
         {"polytrn_sectorcount 3\n", "polytrn_sectorcount -2147483648\npolytrn_sectors 1\n",
          "polytrn_sectorcount 32\npolytrn_sectors 1\n", "polytrn_sectors\npolytrn_sectors\npolytrn_sectors\n"}) {
        EXPECT_THAT(ErrorsOf([&] { EXPECT_FALSE(Load(keys)); }), HasSubstr("columns and rows")) << keys;
    }
    EXPECT_TRUE(Load("polytrn_colormap\npolytrn_detaildensity 0\n"));
    EXPECT_EQ(polytrn_Def().color_map, "c.tga");
    EXPECT_EQ(polytrn_Def().detail_density, 128);
    EXPECT_THAT(ErrorsOf([] { EXPECT_FALSE(polytrn_LoadDef({"map", "absent"})); }), HasSubstr("absent"));
}

TEST_F(MapDefinition, AMisspeltWordIsNamed) {
    const std::string errors = ErrorsOf([&] { Load("polytrn_scael 2\n", "tod_begin 600\nsun_rbg 1 2 3\n"); });
    EXPECT_THAT(errors, HasSubstr("map.trn, line 4, \"polytrn_scael\""));
    EXPECT_THAT(errors, HasSubstr("map.env, line 2, \"sun_rbg\""));
}

TEST_F(MapDefinition, NamesFromAServerCannotLeaveTheGamesFolder) {
    folder.PutText("sub/map.trn", kRequiredKeys);
    for (const char* name : {"sub/map", "sub\\map"}) EXPECT_FALSE(polytrn_LoadDef({name}));
    for (const auto& [tile_set, strip] : {std::pair{"..\\snow", "own.tga"}, {"snow", "snow.TGA"}}) {
        BmsHeader.tile_set = tile_set;
        ASSERT_TRUE(Load("polytrn_tilestrip own.tga\n"));
        EXPECT_EQ(polytrn_Def().tile_strip, strip);
    }
    BmsHeader = {};
}

TEST_F(MapDefinition, FoliageBlocksKeepTheirKeysToThemselves) {
    ASSERT_TRUE(Load(
        "foliage\ngraphic fern\nmatch 7 0 3 4 5\npolytrn_scale 1\nattrib shadow FORCEON\nstampdown_radius 0.1\nend\n"
        "foliage\nmatch 7\nend\nfoliage\ngraphic reed\nmatch 7\nend\nfoliage\nend\n"
        "foliage\nend\npolytrn_scale 2\n"));
    const TerrainDef& def = polytrn_Def();
    EXPECT_EQ(def.scale, 128);
    EXPECT_TRUE(def.foliage[0].force_on);
    EXPECT_EQ(def.foliage[0].stampdown_radius, 6554);
    foliage_CopyDefs(def.foliage);
    for (const auto& [value, mask] : {std::pair{7, 5}, {4, 1}, {5, 0}, {0, 0}})
        EXPECT_EQ(foliage_MatchMask(value), mask) << value;
}

TEST_F(MapDefinition, EachFileFeedsItsOwnKeyframes) {
    folder.PutText("overcast.def", "tod_begin 0100\ntod_end\n");
    ASSERT_TRUE(Load("tod_begin 2130\nsun_rgb 255 128 0\ntod_end\nsun_rgb 1 2 3\ntod_begin 900\nmoon_rgb 9 9 9\n",
                     "envscale 0.5\nfog_rgb 255 600 -9\ntod_begin 1200\nskyfog_rgb 2 2 2\ntod_end\n"));
    const EnvKeyTable& overcast = EnvDef.overcast_keys;
    ASSERT_EQ(overcast.count, 3);
    EXPECT_EQ(overcast.keys[0].time, kFixOne);
    EXPECT_EQ(overcast.keys[1].sun, 0x010203u);  // not given: the base's
    EXPECT_EQ(overcast.keys[2].time, 0x158000);
    EXPECT_EQ(overcast.keys[2].sun, 0xFF8000u);

    ASSERT_EQ(EnvDef.clear_keys.count, 1);
    EXPECT_EQ(EnvDef.clear_keys.keys[0].sky_fog, 0x010101u);
    EXPECT_EQ(EnvDef.clear_keys.keys[0].moon, 0u);  // nothing stays of the slot's earlier use
    EXPECT_EQ(EnvDef.sky_fog.base, 0x7FFF00u);
    EXPECT_EQ(EnvDef.light.base, 0x010203u);
}

TEST_F(MapDefinition, EnvironmentKeysTakeTheirUnits) {
    std::string many_keyframes;
    for (int i = 0; i < 20; ++i) many_keyframes += "tod_begin 1200\n";
    ASSERT_TRUE(Load(many_keyframes,
                     "water_height 10\ntod_rate 30\ncurtime 745\ntimeofday Dusk\nterrain_rgb 255 100 0\nwater_murk 3\n"
                     "sky_map1 haze.tga\nsun_3di a_name_that_is_far_too_long.3di\nmoon_3di\n"));
    EXPECT_EQ(EnvDef.overcast_keys.count, 16);
    EXPECT_EQ(EnvDef.water_level, 0x50000);
    EXPECT_EQ(EnvDef.clock_step, 1804);
    EXPECT_EQ(EnvDef.clock, 0x7C00000);
    EXPECT_EQ(EnvTimeOfDayLabel, TimeOfDayLabel::kDusk);
    EXPECT_EQ(EnvDef.terrain_compensation, 0x80FF80u);
    EXPECT_EQ(EnvDef.water_murk, 0.99f);
    EXPECT_STREQ(EnvDef.sky_map1, "haze.pcx");
    EXPECT_STREQ(EnvDef.sun_model, "a_name_that_is_");
    EXPECT_STREQ(EnvDef.moon_model, "fmoon4.3di");
    EXPECT_EQ(env_ParseTime("2599"), env_ParseTime("2359"));
    EXPECT_EQ(env_ParseTime("59"), 0);
}

TEST_F(MapDefinition, ADamagedFileIsRefusedOrGivesSoundSectors) {
    folder.PutText(
        "map.trn",
        kRequiredKeys +
            "polytrn_sectorcount 2\npolytrn_sectors 1 4\nfoliage\nmatch 1\nend\ntod_begin 600\nsun_rgb 1 2 3\n");
    ErrorsOf([&] {
        ForEachDamage(ToBytes(folder.Read("map.trn")), [&](const Bytes& damaged) {
            folder.Put("map.trn", damaged);
            if (!polytrn_LoadDef({"map"})) return;
            for (const auto& row : polytrn_Def().sectors) EXPECT_LE(std::ranges::max(row), 4);
        });
    });
}

}  // namespace
