// tests/terrain/sky/sky_and_water_test.cpp
//
// When these fail, the sea has gaps or mirrors the wrong thing, or the sun shines through hills.
#include <gmock/gmock.h>

#include "characters/world_update.h"
#include "core/math/math_float.h"
#include "core/random.h"
#include "core/text/strings.h"
#include "platform/gfx/device.h"
#include "render/context.h"
#include "render/models/control_drivers.h"
#include "render/view.h"
#include "settings/game_cfg.h"
#include "terrain/sky/env_color.h"
#include "terrain/sky/sky.h"
#include "terrain/sky/time_of_day.h"
#include "terrain/water/water.h"
#include "terrain/water/water_rows.h"
#include "terrain/water/water_waves.h"
#include "tests/support/island_view.h"
#include "tests/support/test_device.h"

namespace {

constexpr float kSea = 8;

void LookFrom(const Placement& eye) {
    view_SetupFrustum(view_WholeScreen(eye, 640, 480, 80 * kFixOne), SceneCamera);
    view_Apply(SceneCamera);
}

int Brightness(Argb color) { return (color >> 16 & 255) + (color >> 8 & 255) + (color & 255); }

TEST(Waves, TakeTheirShareOfTheRandomStreamAndMoveWithTheTicks) {
    uint32_t expected = math_RandState = 0x1A10101A;
    for (int i = 0; i < 16384; ++i) math_RandStep(expected);
    const WaveField<uint8_t> phases = water_InitWaves();
    EXPECT_EQ(math_RandState, expected);
    EXPECT_THAT(std::ranges::minmax(phases), testing::FieldsAre(0, 255));

    static WavePictures now, later;
    water_Animate({}, 0, now);
    EXPECT_THAT(now.waves, testing::Each(0xDF808080));
    EXPECT_THAT(now.bumps, testing::Each(0x008080FF));

    WaveField<uint8_t> one_crest{};
    one_crest[127] = 64;  // at the right edge: it darkens the first column too
    water_Animate(one_crest, 0, now);
    EXPECT_EQ(now.waves[0], 0xE3787878);
    EXPECT_EQ(now.bumps[1] >> 16, 128u + 2 * 8);
    water_Animate(one_crest, 64, later);
    EXPECT_NE(later.waves, now.waves);
}

TEST(WaterRows, CoverTheWaterInViewAndLieOnIt) {
    const test::GLibSession glib;
    struct {
        Placement eye;
        bool visible, fills_the_top;
    } cases[] = {
        {EyeAt(0, 0, 10, 30), true, false},       {EyeAt(0, 0, 300, 200, -20, 25), true, false},
        {EyeAt(0, 0, 50, 0, -90), true, true},    {EyeAt(0, 0, 50, 0, -60), true, true},
        {EyeAt(0, 0, 10, 0, 0, 90), true, false}, {EyeAt(0, 0, 5, 0, 70), true, true},
        {EyeAt(0, 0, 10, 0, 45), false, false},   {EyeAt(0, 0, 500, 0, 89), false, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        LookFrom(c.eye);
        const std::span<const WaterRow> rows = water_LayRows(kSea, c.eye.pos.z < kSea * kFixOne);
        ASSERT_EQ(!rows.empty(), c.visible);
        if (!c.visible) continue;

        for (const WaterRow& row : rows) {
            const Vec4 seen =
                math_TransformPoint4F(RenderContext.view_projection, {row.left.world_x, kSea, row.left.world_z});
            ASSERT_NEAR(320 + 320 * seen.x / seen.w, row.left.screen.x, 0.1);
            ASSERT_NEAR(240 - 240 * seen.y / seen.w, row.left.screen.y, 0.1);
        }
        if (c.eye.roll != 0) continue;
        const auto [top, bottom] = std::minmax(rows.front().middle.screen.y, rows.back().middle.screen.y);
        EXPECT_GE(bottom, 479);
        EXPECT_NEAR(top, c.fills_the_top ? 0 : 240, 1);
    }
}

// Whether the pixel lies in the strip between two rows that follow each other.
bool IsCovered(std::span<const WaterRow> rows, ScreenPoint pixel) {
    for (size_t row = 0; row + 1 < rows.size(); ++row) {
        const ScreenPoint outline[] = {rows[row].left.screen, rows[row].right.screen, rows[row + 1].right.screen,
                                       rows[row + 1].left.screen};
        bool inside = false;
        for (int corner = 0; corner < 4; ++corner) {
            const ScreenPoint a = outline[corner], b = outline[(corner + 1) % 4];
            inside ^= (a.y > pixel.y) != (b.y > pixel.y) && pixel.x < a.x + (b.x - a.x) * (pixel.y - a.y) / (b.y - a.y);
        }
        if (inside) return true;
    }
    return false;
}

// A boat rolls a little, a helicopter a lot.
TEST(WaterRows, ReachIntoEveryCornerOfATiltedView) {
    constexpr int kWidth = 2048, kHeight = 1536;
    const test::GLibSession glib(test::Drawing::Recorded, {kWidth, kHeight});
    for (const auto& [height, pitch] : {std::pair{8.5, -90.0}, {40.0, -60.0}, {600.0, -80.0}, {2.0, 60.0}}) {
        for (const double roll : {0.0, 0.001, 1.0, -3.0, 50.0, 90.0, 179.0, -115.0}) {
            view_SetupFrustum(view_WholeScreen(EyeAt(0, 0, height, 30, pitch, roll), kWidth, kHeight, 80 * kFixOne),
                              SceneCamera);
            view_Apply(SceneCamera);
            const std::span<const WaterRow> rows = water_LayRows(kSea, height < kSea);
            for (const float x : {0.25f, kWidth - 0.25f}) {
                for (const float y : {0.25f, kHeight - 0.25f})
                    EXPECT_TRUE(IsCovered(rows, {x, y})) << height << " m, roll " << roll << ": " << x << ", " << y;
            }
        }
    }
}

TEST(Sky, TheSunDazzlesOnlyWhoCanSeeIt) {
    const IslandView island(test::Drawing::Recorded);
    island.SetHour(7);
    const auto stare = [&](const Placement& eye) {
        island.Look(eye, 20);
        return sky_GlareAmount(false);
    };
    const Placement at_sea = EyeAt(1100, -500, 12, 20.6, 14.1), behind_the_hill = EyeAt(400, -450, 14, 20.6, 14.1);
    EXPECT_THAT(stare(at_sea), testing::FieldsAre(testing::Ge(190), testing::Ge(39)));
    EXPECT_LT(EnvDef.glare.target, 0x080808u);
    EXPECT_GT(sky_SunReflectionPoint(0)->x, at_sea.pos.x + 14 * kFixOne);

    EnvDef.sun_fade.current = 100 * kFixOne;
    EXPECT_EQ(sky_GlareAmount(false).flash, 0);
    EnvDef.sun_fade.current = 0;
    EXPECT_THAT(stare(behind_the_hill), testing::FieldsAre(0, 0));
    EXPECT_EQ(EnvDef.glare.target, kGainOfOne);

    island.Look(EyeAt(1100, -500, 5, 0), 1);
    EXPECT_EQ(sky_SunReflectionPoint(0), std::nullopt);
}

TEST(Sky, TheMoonFadesInTheHazeAndBehindClouds) {
    const IslandView island(test::Drawing::Recorded);
    island.Look(EyeAt(0, 0, 20, 0), 1);
    const struct {
        float fog_distance;
        int overcast;
        bool for_bloom;
        double intensity;
    } cases[] = {
        {400, 0, false, 0}, {700, 0, false, 0.5}, {1000, 0, false, 1}, {1000, 1, false, 0}, {1000, 0, true, 0.2}};
    for (const auto& c : cases) {
        env_SetFogDistance(c.fog_distance);
        env_SetRamp(EnvDef.overcast, c.overcast * kFixOne);
        sky_DrawSunMoon(c.for_bloom);  // the moon comes last
        EXPECT_NEAR(ControlRegisters[ControlDriver("UPL_INTENSITY")].value, c.intensity * kFixOne, 2) << &c - cases;
    }
}

// A map's files, a script or a saved game can put any number there.
TEST(Sky, AndSeaAreDrawnWhateverTheirNumbers) {
    const IslandView island(test::Drawing::Recorded);
    GLib::GetDevice()->Record(nullptr);
    const Environment sound = EnvDef;
    const auto draw = [&] {
        for (const double height : {5, 12}) island.DrawFrame(EyeAt(1100, -500, height, 0, -5));
        env_Tick();
        EnvDef = sound;
    };
    for (int32_t* number : {&EnvDef.fog_distance.current, &EnvDef.sky_height.current, &EnvDef.overcast.current,
                            &EnvDef.sun_fade.current, &EnvDef.water_level, &EnvDef.fog_type}) {
        for (const int32_t value : {0, -kFixOne, INT32_MIN, INT32_MAX}) {
            *number = value;
            draw();
        }
    }
    for (const float murk : {-1e30f, NAN}) {
        EnvDef.water_murk = murk;
        draw();
    }

    env_SetRamp(EnvDef.fog_distance, 0);
    gfx::CallLog calls;
    LookFrom(EyeAt(1100, -500, 12, 0));
    GLib::GetDevice()->Record(&calls);
    water_Draw({});
    GLib::GetDevice()->Record(nullptr);
    struct Vertex {
        Vec4 position;
        uint8_t rest[48];
    };
    EXPECT_GT(calls.draws.at(0).Vertices<Vertex>().at(0).position.z, 0.9f) << "no view at all counts as one metre";
}

TEST(Sky, BothDomesAreDrawnAndGlowTowardsTheSunOnly) {
    const IslandView island(test::Drawing::OpenGL);
    island.SetHour(17.5);
    const auto sky_at = [&](double heading) {
        LookFrom(EyeAt(0, 0, 20, heading, 25));
        GLib::SetClearColor(0xFF00FF);
        GLib::ClearRect(nullptr, GClear::ColorAndDepth);
        env_ApplyLighting(false, false);
        sky_DrawFromFrame({});
        return test::Screenshot(*GLib::GetDevice()).At(320, 240);
    };
    str_CopyN(EnvDef.sky_map1, "none.pcx");  // no clouds in the way
    sky_CreateShaders();
    const auto red = [&](double heading) { return static_cast<int>(sky_at(heading) >> 16 & 255); };
    EXPECT_GT(red(160), red(70) + 30);
    EXPECT_LE(red(340), red(70));

    EnvDef.advanced_clouds = 0;
    sky_CreateShaders();
    EXPECT_EQ(sky_at(0) & 0xFFFFFF, 0xFF00FFu);
    str_CopyN(EnvDef.sky_map1, "cld_day1.pcx");
    str_CopyN(EnvDef.sky_map2, "cld_day1b.pcx");
    sky_CreateShaders();
    EXPECT_GT(sky_at(0) >> 8 & 255, 100u);

    env_SetRamp(EnvDef.sky_height, 0);
    EXPECT_EQ(sky_at(0) & 0xFFFFFF, 0xFF00FFu);  // a flat dome lies below the eye
}

TEST(Sky, StarsShineOnlyInAClearNight) {
    const IslandView island(test::Drawing::OpenGL);
    const auto starlight = [&](double hour, int32_t overcast) {
        island.SetHour(hour);
        EnvDef.overcast.current = overcast;
        LookFrom(EyeAt(0, 0, 20, 0, 40));
        env_ApplyLighting(false, false);
        GLib::SetClearColor(0);
        GLib::ClearRect(nullptr, GClear::ColorAndDepth);
        sky_DrawStars();
        return std::ranges::count_if(test::Screenshot(*GLib::GetDevice()).pixels,
                                     [](Argb p) { return Brightness(p) > 60; });
    };
    EXPECT_GT(starlight(23, 0), 15);
    EXPECT_EQ(starlight(23, kFixOne), 0);
    EXPECT_EQ(starlight(12, 0), 0);
}

TEST(Sky, TheLightSphereShinesWhereTheSunStands) {
    const IslandView island(test::Drawing::OpenGL);
    island.SetHour(6.1);
    const auto shine = [](double heading) {
        LookFrom(EyeAt(0, 0, 20, heading));
        GLib::SetClearColor(0);
        GLib::ClearRect(nullptr, GClear::ColorAndDepth);
        render_DefaultStates();
        sky_DrawIntoCubeFace(0x808080);
        return Brightness(test::Screenshot(*GLib::GetDevice()).At(320, 230));
    };
    EXPECT_GT(shine(20), 500);
    EXPECT_LT(shine(200), 30);
}

TEST(SeaBed, ItsLightPlaysOnWhileADiverLooksDown) {
    const IslandView island(test::Drawing::OpenGL);
    island.SetHour(12);
    const auto look_down = [&](int frames) {
        WorldTicks += 40;
        return island.Look(EyeAt(-300, -500, 5, 180, -60), frames).pixels;
    };
    look_down(4);  // by then the card has told that no surface is in view
    EXPECT_NE(look_down(1), look_down(1));
}

class Water : public testing::TestWithParam<void (*)()> {};

TEST_P(Water, MirrorsTheIslandFromAboveAndShowsTheSkyFromBelow) {
    const IslandView island(test::Drawing::OpenGL, GetParam());
    island.SetHour(12);

    // The hill on the islet in the north-west is less blue than the sky, and so is the water below it.
    const gfx::Picture coast = island.Look(EyeAt(150, -95, 8.6, 270));
    const auto mean = [&](int x) {
        int sum = 0;
        for (int i = 0; i < 400; ++i) sum += coast.At(x + i % 20, 260 + i / 20) & 255;
        return sum / 400;
    };
    EXPECT_LT(mean(320), mean(5) - 20);

    const gfx::Picture open_sea = island.Look(EyeAt(-300, -500, 30, 180, -50));
    EXPECT_GT(water_TakeStats().triangles, 0);
    for (int y = 1; y < open_sea.height - 1; ++y) {  // within the frame's black border
        for (int x = 1; x < open_sea.width - 1; ++x) ASSERT_GT(open_sea.At(x, y) & 255, open_sea.At(x, y) >> 16 & 255);
    }

    const gfx::Picture diving = island.Look(EyeAt(-300, -500, 5, 180, 20));
    const auto red = [&](int y) { return diving.At(320, y) >> 16 & 255; };  // the water has little, the sky more
    EXPECT_GT(red(20), red(460) + 4);

    EnvDef.water_level = 0;
    water_TakeStats();
    island.DrawFrame(EyeAt(-300, -500, 30, 180, -50));
    EXPECT_EQ(water_TakeStats().triangles, 0);
}

INSTANTIATE_TEST_SUITE_P(Quality, Water, testing::Values([] {}, [] { GameCfg.quality.shader_usage_level = 0; }),
                         [](const auto& info) { return info.index == 0 ? "WithShaders" : "Without"; });

}  // namespace
