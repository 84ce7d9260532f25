// tests/terrain/sky/time_of_day_test.cpp
//
// When these fail, the light does not fit the hour, or differs between a server and its clients.
#include "terrain/sky/time_of_day.h"

#include <gmock/gmock.h>

#include <numeric>

#include "code/items/itemdef.h"
#include "terrain/sky/env_color.h"
#include "terrain/sky/env_load.h"
#include "tests/support/damage.h"
#include "tests/support/object_pools.h"
#include "tests/support/test_terrain.h"
#include "weapons/local_player.h"

namespace {

using testing::ElementsAre;

constexpr int32_t Clock(double hours) { return static_cast<int32_t>(hours * kClockHour); }

void Ticks(int count) {
    for (int tick = 0; tick < count; ++tick) env_Tick();
}

struct TimeOfDay : testing::Test {
    TimeOfDay() {
        env_SetDefaults();
        env_SetTodRate(0);
    }

    static void StartMission() {
        env_ResetTargets();
        env_SnapToTargets();
    }

    static void BlackAtSixWhiteAtEighteen() {
        EnvDef.clear_keys = {{{{.time = 6 * kFixOne, .moon = 0x000040},
                               {.time = 18 * kFixOne, .sun = 0xFFFFFF, .moon = 0x000040, .sky = 0xFFFFFF}}},
                             2};
    }
};

TEST_F(TimeOfDay, ColoursRunFromKeyframeToKeyframeAndTheMoonTakesTheNight) {
    BlackAtSixWhiteAtEighteen();
    struct {
        int32_t clock;
        Argb light, sky;
        int32_t weight;
    } cases[] = {
        {Clock(12), 0x808080, 0x808080, kFixOne},
        {Clock(3), 0x000040, 0x404040, kFixOne},  // across midnight
        {Clock(-21), 0x000040, 0x404040, kFixOne},
        {Clock(6), 0x000000, 0x000000, 0},
        {Clock(6) + (10920 << 8), 0x040404, 0x040404, kFixOne / 2},
        {Clock(18.75), 0x000040, 0xEFEFEF, 36},
    };
    for (const auto& c : cases) {
        env_SetTime(c.clock);
        EXPECT_EQ(EnvDef.light.output, c.light) << c.clock / double{kClockHour};
        EXPECT_EQ(EnvDef.sky.output, c.sky) << c.clock / double{kClockHour};
        EXPECT_EQ(EnvDef.sun_moon_weight, c.weight) << c.clock / double{kClockHour};
    }
}

TEST_F(TimeOfDay, OvercastBlendsTowardsItsOwnDayIfThereIsOne) {
    BlackAtSixWhiteAtEighteen();
    EnvDef.overcast.current = 0xFFFF;
    env_SetTime(Clock(12));
    EXPECT_EQ(EnvDef.light.output, 0x808080u);
    EnvDef.overcast_keys = {{{{.sun = 0x202020}}}, 1};
    env_SetTime(Clock(12));
    EXPECT_EQ(EnvDef.light.output, 0x202020u);
    EnvDef.fog_distance.current = 1000 * kFixOne;
    EXPECT_NEAR(env_FogDistance(false), 500 * kFixOne, kFixOne / 32);
}

TEST_F(TimeOfDay, TheSunRisesInTheEastAndTheGroundsLightFollowsIt) {
    env_SetTime(Clock(6));
    EXPECT_THAT(env_SunDirection(),
                testing::FieldsAre(testing::Gt(61580), 22414, testing::AllOf(testing::Gt(-8), testing::Lt(8))));
    EXPECT_LT(env_MoonDirection().x, -56750);
    env_SetTime(Clock(12));
    EXPECT_NEAR(env_LightDirection().y, 0.9397, 1e-4);

    StartMission();
    EXPECT_EQ(EnvDef.sun_moved, 0);
    env_SetTodRate(120);
    EXPECT_EQ(env_TodRate(), 120);
    Ticks(3 * 311);
    EXPECT_EQ(EnvDef.sun_moved, 3);
    EXPECT_EQ(EnvDef.clock, Clock(12) + 3 * 311 * 902);
}

TEST_F(TimeOfDay, RampsCloseInOnTheirTargets) {
    StartMission();
    EnvDef.fog_distance.target = 200 * kFixOne;
    EnvDef.field_of_view.target = 20 * kFixOne;
    Ticks(1);
    EXPECT_EQ(EnvDef.fog_distance.current, 975 * kFixOne);
    Ticks(1);
    EXPECT_NEAR(EnvDef.fog_distance.current, 950.78 * kFixOne, 0.01 * kFixOne);
    Ticks(200);
    EXPECT_NEAR(EnvDef.field_of_view.current, 20 * kFixOne, 7);
    EnvDef.field_of_view.target = 80 * kFixOne;
    Ticks(200);
    EXPECT_EQ(EnvDef.field_of_view.current, 80 * kFixOne);

    for (const auto& [murk, distance] : {std::pair{0.8f, 25.4}, {0.5f, 76.0}, {0.0f, 200.0}}) {
        EnvDef.water_murk = murk;
        EXPECT_NEAR(env_FogDistance(true), distance * kFixOne, 0.05 * kFixOne);
    }
}

TEST_F(TimeOfDay, TheGainChainScalesDimsAndDerivesColours) {
    EnvDef.light.base = 0x646440;
    EnvDef.sky.base = 0x404064;
    EnvDef.fog.base = 0x102090;
    EnvDef.sky_fog.base = 0x500000;
    StartMission();
    EXPECT_EQ(EnvDef.light.output, 0x646440u);
    EXPECT_EQ(EnvDef.lit_color, 0x868691u);
    EXPECT_EQ(EnvDef.underwater_fog_color, 0x6C5340u);
    EXPECT_EQ(EnvDef.fog.output, 0x2040FFu);
    EXPECT_EQ(EnvDef.sky_fog.output, 0xA00000u);

    EnvDef.glare.target = 0x202020;
    env_FadeStep(8, EnvDef.glare);
    Ticks(1);
    EXPECT_EQ(EnvDef.gain.output, 0x3C3C3Cu);
    Ticks(60);
    EXPECT_EQ(EnvDef.light.output, 0x323220u);

    StartMission();
    EnvDef.dim_level = 0x8400;
    EnvDef.dim_decay = 0x400;
    Ticks(1);
    EXPECT_EQ(EnvDef.light.output, 0u);
    Ticks(32);
    EXPECT_EQ(EnvDef.light.output, 0x646440u);

    env_SetFogDistance(100);
    Ticks(1);
    EXPECT_EQ(EnvDef.sky_fog.output, EnvDef.fog.output);
}

TEST_F(TimeOfDay, LightningFlashesInTheSkyAndIsOverWithTheThunder) {
    StartMission();
    EnvDef.flash_countdown = 16;
    std::vector<int> blue;
    for (int tick = 0; tick < 17; ++tick, blue.push_back(EnvDef.sky.output & 255)) env_Tick();
    EXPECT_THAT(blue, ElementsAre(0, 0, 0, 0, 0, 100, 100, 100, 100, 127, 127, 100, 100, 127, 127, 0, 0));

    EnvDef.far_flash_countdown = 32;
    blue.clear();
    for (int tick = 0; tick < 13; ++tick, blue.push_back(EnvDef.sky.output & 255)) env_Tick();
    EXPECT_THAT(blue, ElementsAre(100, 100, 100, 75, 75, 100, 100, 75, 50, 25, 25, 0, 0));
}

TEST_F(TimeOfDay, AQuakeShakesWhatStandsOnTheGround) {
    const ObjectPools pools;
    ItemDefS car{}, crate{};
    car.attrib.Set(ItemAttrib::kPlayerControl);
    DCB &walker = pools.Add(PoolId::kPeople), &rider = pools.Add(PoolId::kPeople);
    DCB &vehicle = pools.Add(PoolId::kVehicles, &car), &cargo = pools.Add(PoolId::kVehicles, &crate);
    rider.controlled = &vehicle;
    LocalPlayer.dcb = &rider;
    StartMission();
    EnvDef.quake_ticks = 6;
    Ticks(6);
    EXPECT_EQ(std::exchange(LocalPlayer, {}).hurt_level, 32);
    EXPECT_GT(walker.prev_loc.yaw, 0);
    EXPECT_GT(vehicle.loc.yaw, 0);
    EXPECT_EQ(rider.loc, Placement{});
    EXPECT_EQ(cargo.loc, Placement{});

    const Placement rested = walker.loc;
    Ticks(1);
    EXPECT_EQ(walker.loc, rested);
    EXPECT_LT(std::ranges::min(EnvDef.flicker_a), std::ranges::max(EnvDef.flicker_a));
}

TEST_F(TimeOfDay, AStrongWindLeavesTheLampsAlight) {
    StartMission();
    for (const int32_t wind : {256, 300, INT32_MAX}) {
        EnvDef.flicker_gain = wind;
        Ticks(2000);
        EXPECT_GT(std::accumulate(EnvDef.flicker_a.begin(), EnvDef.flicker_a.end(), 0) / 256, 0x4000) << wind;
        EXPECT_LE(std::ranges::max(EnvDef.flicker_a), 0xFFFF);
    }
}

TEST_F(TimeOfDay, ASegmentCrossesTheWaterFromEitherSide) {
    EnvDef.water_level = 8 * kFixOne;
    EXPECT_EQ(env_WaterIntersect(Metres(900, 0, 14), Metres(100, -40, 6)), Metres(300, -30, 8));
    EXPECT_EQ(env_WaterIntersect(Metres(0, 0, 9), Metres(1, 1, 20)), std::nullopt);
    EXPECT_EQ(env_WaterIntersect(Metres(0, 0, 8), Metres(1, 1, 8)), std::nullopt);
}

TEST_F(TimeOfDay, ADamagedSavedGameStillTicks) {
    BlackAtSixWhiteAtEighteen();
    StartMission();
    ByteWriter saved;
    saved.Write(EnvDef);
    std::ranges::fill_n(saved.bytes.begin(), 16, 'x');
    ForEachDamage(saved.bytes, [](const Bytes& damaged) {
        env_Restore(ByteReader(damaged).Read<Environment>());
        env_Tick();
        ASSERT_LT(std::strlen(EnvDef.sky_map1), 16u);
    });
}

}  // namespace
