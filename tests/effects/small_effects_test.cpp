// Weather, ripples, trails, scars, wash and debris. With GALESWORN_PICTURES=folder what they show is kept there.
#include <gtest/gtest.h>

#include "code/dcb.h"
#include "code/items/itemdef.h"
#include "core/math/geometry.h"
#include "effects/debris.h"
#include "effects/effect_draw.h"
#include "effects/ripples.h"
#include "effects/scars.h"
#include "effects/stock_effects.h"
#include "effects/trails.h"
#include "effects/wash.h"
#include "effects/weather.h"
#include "platform/time.h"
#include "render/view.h"
#include "session/session.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "tests/effects/particles/particle_stage.h"
#include "tests/support/island_view.h"
#include "tests/support/test_device.h"
#include "tests/support/test_terrain.h"
#include "weapons/round_query.h"

namespace {

void Repeat(int times, void (*step)()) {
    while (times-- > 0) step();
}

TEST(Weather, TheWindBlowsFromItsDirection) {
    weather_SetWind(45, 31);
    EXPECT_EQ(weather_Wind, (FixVec3{-6140, -6140, 0}));
    weather_SetWind(90, 10);
    EXPECT_EQ(weather_Wind, (FixVec3{-2800, 0, 0}));
    weather_SetWind(180, 100);
    EXPECT_NEAR(weather_Wind.y, 28006, 1);
    weather_Reset();
}

TEST(Trails, AFullPoolRecoversEvenFromRoundsThatNeverFlew) {
    trail_InitPool();
    std::vector<Trail*> trails;
    while (Trail* trail = trail_Alloc(trails.size() % 14)) trails.push_back(trail);
    ASSERT_EQ(trails.size(), 256u);
    for (size_t i = 0; i < trails.size(); ++i) {
        for (size_t point = 0; point < i; ++point) trail_AddPoint(trails[i], Metres(point, 0));
        if (i != 7) trail_End(trails[i]);
    }
    Repeat(2 * 112, trail_UpdateAll);
    int free = 0;
    while (trail_Alloc(1)) ++free;
    EXPECT_EQ(free, 255);
    trail_FreeAll();
}

TEST(Wash, BlowsOutwardsUnderARotorThatIsFastEnough) {
    wash_Reset();
    const WashHandle zone = wash_Alloc(12 * kFixOne, 5, 12 * kFixOne, 0);
    const auto blow = [&](int32_t strength) {
        wash_SetTransform(math_MatIdentityAt(Metres(0, 0, 20)), 30 * kFixOne, zone, 5, strength, kFixOne);
    };
    blow(8191);
    EXPECT_FALSE(wash_PointForce(Metres(0, 9, 1)) || wash_FindNearest(Metres(0, 0, 19), 15 * kFixOne));

    blow(kFixOne);
    wash_Free(zone, 6);
    EXPECT_EQ(wash_PointForce(Metres(0, 9, 1)).value().falloff, kFixOne * 3 / 4);
    EXPECT_FALSE(wash_PointForce(Metres(0, 37, 1)));
    EXPECT_TRUE(wash_FindNearest(Metres(0, 9, 1), 15 * kFixOne));
    EXPECT_FALSE(wash_FindNearest(Metres(0, 9, 21), 15 * kFixOne));
    const FixVec3 pushed = wash_ParticlePush(wash_FoliagePush(Metres(0, 9, 1)), Metres(0, 9, 1), {0, 0, -kFixOne});
    EXPECT_EQ(pushed, (FixVec3{0, kFixOne * 3 / 16, 0}));

    const WashHandle neighbour = wash_Alloc(12 * kFixOne, 6, 12 * kFixOne, kFixOne);
    wash_SetTransform(math_MatIdentityAt(Metres(0, 60, 20)), 30 * kFixOne, neighbour, 6, kFixOne, kFixOne);
    EXPECT_EQ(wash_PointForce(Metres(0, 51, 1)).value().falloff, kFixOne * 3 / 4);
    wash_Free(neighbour, 6);

    for (uint16_t id = 1; id < 127; ++id) ASSERT_NE(wash_Alloc(1, id, 1, 1), kNoWash);
    EXPECT_EQ(wash_Alloc(1, 200, 1, 1), kNoWash);
    wash_Free(zone, 5);
    EXPECT_EQ(wash_Alloc(1, 200, 1, 1), zone);
    wash_Reset();
}

// Or there is no room left for the fire and smoke of explosions.
TEST(Wash, OverABeachItTakesOneSprayForTheLandAndOneForTheSea) {
    math_InitSinTable();
    const TestTerrain terrain;
    terrain.Load(Grid<uint16_t>(kMapSize, kMapSize).Paint([](int column, int) {
        return static_cast<uint16_t>(256 * (column < 512 ? 4 : 8));
    }));
    EnvDef.water_level = 6 * kFixOne;
    ParticleStage stage(Emitter("water", "emit_maxoverride = 240;age = 1.4") +
                        Emitter("dust", "emit_maxoverride = 240;age = 1.4"));
    StockEffects[StockEffectName("Effect_RwWater").index] = ptl_FindEffect("water");
    StockEffects[StockEffectName("Effect_RwDust").index] = ptl_FindEffect("dust");
    const FixVec3 rotor = SceneCamera.position = Metres(512, -512, 16);
    const WashHandle zone = wash_Alloc(12 * kFixOne, 1, 12 * kFixOne, kFixOne);
    const auto tick = [&] {
        ++gameTick;
        wash_Update();
        stage.Run(1);
    };

    for (int i = 0; i < 5 * kTicksPerSecond; ++i) {
        wash_SetTransform(math_MatIdentityAt(rotor), 30 * kFixOne, zone, 1, kFixOne, 1);
        tick();
        ASSERT_LE(ptl_InstanceCount(), 2);
    }
    EXPECT_EQ(ptl_InstanceCount(), 2);

    // Hidden by the mission, it moves its zone no more.
    for (int i = 0; i < 10 * kTicksPerSecond; ++i) tick();
    EXPECT_EQ(ptl_InstanceCount(), 0);
    EXPECT_FALSE(wash_FindNearest(rotor, 15 * kFixOne));
    wash_Reset();
    EnvDef.water_level = 0;
}

// The grass sways by the clock.
constexpr PlClock kStoppedClock = {[] { return 1000u; }, [](uint32_t) {}};

class Shown : public testing::Test {
protected:
    Shown() {
        island_.SetHour(11);
        pl_SetClock(&kStoppedClock);
    }
    ~Shown() override {
        pl_SetClock(nullptr);
        scar_ClearAll();
        debris_Clear();
        trail_FreeAll();
    }

    // In the field above the south beach, looking north.
    void StandInTheField() {
        eye_ = EyeAt(262, -660, math_FixToFloat(polytrn_GetHeightInterp(262 << 16, -656 << 16)) + 1.5, 90);
        island_.Settle();
        before_ = island_.Look(eye_, 3);
    }

    FixVec3 Ahead(double right, double ahead, double up = 0) const { return eye_.pos + Metres(right, ahead, up); }

    int PixelsChanged(const std::string& name = "") const {
        const gfx::Picture now = island_.Look(eye_, 1);
        if (const char* folder = getenv("GALESWORN_PICTURES"); folder && !name.empty())
            test::SavePng(now, folder + ('/' + name) + ".png");
        return PixelsThatDiffer(before_, now);
    }

    void Shoot(DCB& object, FixVec3 beyond, int32_t scar_type = 1) const {
        RoundQuery query = *rounds_InitQuery(eye_.pos, beyond);
        ASSERT_TRUE(rounds_HitTestModel(object, query, FaceSides::kFrontOnly).hit);
        scar_OnHit(object, &query, query.HitPoint(), scar_type);
    }

    IslandView island_{test::Drawing::OpenGL};
    Placement eye_ = {};
    gfx::Picture before_;
};

TEST_F(Shown, ScarsLieOnWallsAndGlassCracksOnce) {
    DCB& wall = island_.Place("Glazed Wall", EyeAt(259, -656, 0, 90));
    DCB& shelter = island_.Place("Glass Shelter", EyeAt(264, -656, 0, 90));
    StandInTheField();
    const int unrest = PixelsChanged();
    Shoot(wall, Ahead(-2, 8), 2);
    EXPECT_LT(PixelsChanged(), unrest + 50);
    for (int shot = 0; shot < 12; ++shot) Shoot(wall, Ahead(-1 - shot * 0.45, 8, shot % 3 * 0.5 - 0.5));
    const int with_holes = PixelsChanged();
    EXPECT_GT(with_holes, unrest + 300);

    shelter.def->attrib.Set(ItemAttrib::kNoScar);
    Shoot(shelter, Ahead(4, 8));
    EXPECT_LT(PixelsChanged(), with_holes + 300);  // its panes don't crack
    shelter.def->attrib.Clear(ItemAttrib::kNoScar);

    Shoot(shelter, Ahead(4, 8));
    const int with_cracks = PixelsChanged("scars");
    EXPECT_GT(with_cracks, with_holes + 1000);
    Shoot(shelter, Ahead(4.5, 8));
    EXPECT_NEAR(PixelsChanged(), with_cracks, 100);

    for (int shot = 0; shot < 300; ++shot) Shoot(wall, Ahead(-2, 8));
    scar_RemoveObject(shelter);
    EXPECT_LT(PixelsChanged(), with_holes / 2);  // the first holes have given way
    scar_RemoveObject(wall);
    EXPECT_LT(PixelsChanged(), unrest + 50);
}

TEST_F(Shown, ATruckStillTakesScarsAfterAWholeTownHas) {
    DCB& truck = island_.Place("Gun Truck", EyeAt(262, -655, 0, 0));
    std::vector<DCB*> town;
    for (int house = 0; house < 130; ++house) town.push_back(&island_.Place("Glazed Wall", EyeAt(262, -664, 0, 90)));
    StandInTheField();
    for (DCB* wall : town) Shoot(*wall, Ahead(0.5, -8));
    const int unrest = PixelsChanged();
    for (int shot = 0; shot < 8; ++shot) Shoot(truck, Ahead(shot * 0.3 - 1, 8, -0.6));
    EXPECT_GT(PixelsChanged(), unrest + 200);
}

TEST_F(Shown, TrailsDropsAndDebrisComeAndGo) {
    DCB& crate = island_.Place("Crate", EyeAt(262, -700, 0, 0));
    StandInTheField();
    const int unrest = PixelsChanged() + 100;
    for (int type = 1; type <= 12; ++type) {
        Trail* trail = trail_Alloc(type);
        for (int point = 0; point < 40; ++point) trail_AddPoint(trail, Ahead(point * 0.5 - 10, 16, type * 0.6 - 1));
        trail_End(trail);
    }
    EXPECT_GT(PixelsChanged("trails"), unrest + 5000);
    Repeat(2 * 112, trail_UpdateAll);

    debris_Alloc() = {.model = crate.graphic, .loc = {Ahead(0, 6)}, .radius = kFixOne};
    EXPECT_GT(PixelsChanged(), unrest + 1000);
    Repeat(256, [] { debris_Alloc(); });
    EXPECT_LT(PixelsChanged(), unrest);

    weather_Reset();
    EnvDef.weather.current = 0xFFFF;
    weather_Step(eye_.pos);
    const int with_rain = PixelsChanged("rain");
    EXPECT_GT(with_rain, unrest + 1000);
    EXPECT_NEAR(PixelsChanged(), with_rain, 100);  // no tick has passed, so the streaks are as long
    weather_SetType(Precipitation::kSnow);
    EXPECT_GT(PixelsChanged("snow"), unrest + 150);
    EnvDef.weather.current = 48;
    EXPECT_LT(PixelsChanged(), unrest);
    weather_Reset();

    // Snow is white by day, and does not shine at night.
    const auto green = [] { return static_cast<int>(c4fx_Color() >> 8 & 255); };
    EXPECT_NEAR(green(), 0x7F, 16);
    island_.SetHour(23);
    EXPECT_LT(green(), 0x30);
}

TEST_F(Shown, ARotorOverTheSeaRaisesRipples) {
    eye_ = EyeAt(262, -940, 20, 90, -22);
    before_ = island_.Look(eye_, 3);
    const int unrest = PixelsChanged() + 100;
    const WashHandle zone = wash_Alloc(12 * kFixOne, 1, 12 * kFixOne, kFixOne);
    wash_SetTransform(math_MatIdentityAt(Metres(262, -910, 14)), 30 * kFixOne, zone, 1, kFixOne, 1);
    Repeat(32, [] { ++gameTick, ripple_Animate(), wash_Update(); });
    EXPECT_GT(PixelsChanged("ripples"), unrest + 5000);
    wash_Reset();
    Repeat(32, ripple_Animate);
    EXPECT_LT(PixelsChanged(), unrest);
}

}  // namespace
