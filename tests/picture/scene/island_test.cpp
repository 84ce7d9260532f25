// tests/picture/scene/island_test.cpp
//
// The whole world at once. When these fail, a server's memory grows from map to map, or a player sees holes, hitches,
// or a black world after changing the resolution.
#include "platform/gfx/device.h"
#include "settings/game_cfg.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "terrain/sky/sky.h"
#include "terrain/water/water.h"
#include "tests/support/island_view.h"
#include "tests/support/play.h"
#include "tests/support/test_device.h"

namespace {

constexpr Placement kFarm = EyeAt(262, -503, 12, 70);

PLAY(Island, AHundredLoadsLeaveNoMemoryAndNoGraphicsObjectOver) {
    const IslandView island(test::Drawing::Recorded, [] { GameCfg.quality.terrain_texdetail = 2; });
    const gfx::Device& device = *GLib::GetDevice();
    const auto held_between_maps = [&] {
        island.Place("House", EyeAt(270, -490, 0, 0));
        island.Settle();
        island.DrawFrame(kFarm);
        island.Unload();
        const std::tuple held = {HeapBytesInUse(), device.LiveObjectCount(), device.LiveObjectBytes()};
        EXPECT_TRUE(island.Load());
        return held;
    };
    const auto first = held_between_maps();
    for (int load = 0; load < 100; ++load) ASSERT_EQ(held_between_maps(), first) << load;
}

PLAY(Island, TheGroundHasNoHolesOrCracks) {
    const IslandView island(test::Drawing::OpenGL);
    sky_Release();
    EnvDef.water_level = 0;
    EnvDef.sky_fog.output = 0xFF00FF;  // the background
    for (const Placement& eye :
         {EyeAt(290, -540, 12, 10, -34), EyeAt(520, -420, 130, 200, -45), EyeAt(700, -700, 300, 130, -62)}) {
        const gfx::Picture picture = island.Look(eye);
        EXPECT_EQ(std::ranges::count_if(picture.pixels, [](Argb pixel) { return (pixel & 0xFFFFFF) == 0xFF00FF; }), 0);
    }
}

PLAY(Island, ComesBackAfterALostDeviceAndAnotherResolution) {
    const IslandView island(test::Drawing::OpenGL);
    island.SetHour(12);
    island.Place("House", EyeAt(790, -605, 0, 0));
    island.Place("Gun Truck", EyeAt(800, -620, 0, 80));
    island.Settle();
    const Placement harbour = EyeAt(850, -620, 14, 180, -5);
    const gfx::Picture before = island.Look(harbour);

    for (const gfx::DeviceStatus status : {gfx::DeviceStatus::Lost, gfx::DeviceStatus::NotReset}) {
        GLib::GetDevice()->ProvokeStatus(status);
        island.DrawFrame(harbour);
    }
    EXPECT_EQ(PixelsThatDiffer(island.Look(harbour), before), 0);

    ASSERT_TRUE(vid_ChangeDisplayMode({true, kMode1280x720}));
    island.DrawFrame(harbour);
    ASSERT_TRUE(vid_ChangeDisplayMode({true, kMode640x480}));
    EXPECT_EQ(PixelsThatDiffer(island.Look(harbour), before), 0);
}

class IslandAtQuality : public testing::TestWithParam<int> {};

// A failure here asks for new lines in data/packed/programs.txt; its top says how to get them.
TEST_P(IslandAtQuality, LinksNoProgramAndHasNoDrawRefusedWhileItPlays) {
    static int level;
    level = GetParam();
    const IslandView island(test::Drawing::OpenGL, [] {
        QualitySettings& quality = GameCfg.quality;
        quality.shader_usage_level = level;
        quality.terrain_texdetail = quality.water_quality = quality.fbeffects_level = level + 1;
    });
    const gfx::DeviceStats& stats = GLib::GetDevice()->Stats();
    const int linked_late = stats.programs_linked_late;
    for (const double hour : {7.0, 23.0}) {
        island.SetHour(hour);
        for (const Placement& eye : {kFarm, EyeAt(790, -640, 13, 20, 8), EyeAt(830, -630, 6, 160, 10)})
            island.DrawFrame(eye);
    }
    EXPECT_EQ(stats.programs_linked_late, linked_late);
    EXPECT_EQ(stats.refused_draws, 0u);
}

INSTANTIATE_TEST_SUITE_P(ShaderLevel, IslandAtQuality, testing::Values(0, 1, 2));

}  // namespace
