// tests/stubs/flight_test.cpp
//
// The whole world at once. When these fail, a server's memory grows from map to map, or a player sees holes, hitches,
// or a black world after changing the resolution.
#include "stubs/flight.h"

#include <cmath>

#include "menus/game_cfg.h"
#include "platform/gfx/device.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "terrain/sky/sky.h"
#include "terrain/water/water.h"
#include "tests/support/island_flight.h"
#include "tests/support/test_device.h"

namespace {

constexpr int kTicksOfTheRoute = 290 * 62;
constexpr Placement kFarm = EyeAt(262, -503, 12, 70);

// A colour distance of up to 8 passes as the same. The second picture must have at least as many
// pixels as the first.
int PixelsThatDiffer(const gfx::Picture& a, const gfx::Picture& b) {
    int count = 0;
    for (size_t i = 0; i < a.pixels.size(); ++i) count += test::ColorDistance(a.pixels[i], b.pixels[i]) > 8;
    return count;
}

TEST(Flight, AHundredLoadsLeaveNoMemoryAndNoGraphicsObjectOver) {
    const IslandFlight flight(test::Drawing::Recorded, [] { GameCfg.quality.terrain_texdetail = 2; });
    const gfx::Device& device = *GLib::GetDevice();
    // Draws first, so that whatever is made at the first use is there to be released. It measures
    // while nothing is loaded and then loads again, so the next call, and the end of the test,
    // find a loaded world.
    const auto held_between_maps = [&] {
        flight.DrawFrame(kFarm);
        flight_Unload();
        const std::tuple held = {HeapBytesInUse(), device.LiveObjectCount(), device.LiveObjectBytes()};
        EXPECT_TRUE(flight_Load());
        return held;
    };
    // The baseline is itself taken after a load and an unload, so what the first load leaves for
    // good does not count as a leak. From then on one byte or object more fails.
    const auto first = held_between_maps();
    for (int load = 0; load < 100; ++load) ASSERT_EQ(held_between_maps(), first) << load;
}

TEST(Flight, GlidesRoundItsRouteClearOfGroundAndSea) {
    // Optional, so that the world can be made inside ErrorsOf, which gathers what loading reports,
    // and still outlive it.
    std::optional<IslandFlight> flight;
    EXPECT_EQ(ErrorsOf([&] { flight.emplace(test::Drawing::Recorded); }), "");
    FixVec3 last = flight_Eye().pos;
    for (int tick = 0; tick < kTicksOfTheRoute; ++tick) {
        flight_Tick();
        // The exchange hands back the previous eye and stores this one, so step is the movement of
        // a single tick.
        const FixVec3 eye = flight_Eye().pos, step = eye - std::exchange(last, eye);
        ASSERT_GT(eye.z, std::max(polytrn_GetHeightInterp(eye.x, eye.y), EnvDef.water_level) + kFixOne) << tick;
        ASSERT_LT(std::hypot(step.x, step.y, step.z), kFixOne / 2) << tick;
    }
}

TEST(Flight, TheGroundHasNoHolesOrCracks) {
    const IslandFlight flight(test::Drawing::OpenGL);
    // Sky and sea would cover the background behind a hole. Without them a gap in the ground shows
    // the fog's magenta.
    sky_Release();
    EnvDef.water_level = 0;
    EnvDef.fog.output = 0xFF00FF;  // the background; the haze tints the ground, but never that much
    // These eyes look down, so that the horizon, above which the background rightly shows, stays
    // out of the picture.
    for (const Placement& eye :
         {EyeAt(290, -540, 12, 10, -34), EyeAt(520, -420, 130, 200, -45), EyeAt(700, -700, 300, 130, -62)}) {
        const gfx::Picture picture = flight.Look(eye);
        EXPECT_EQ(std::ranges::count_if(picture.pixels, [](Argb pixel) { return (pixel & 0xFFFFFF) == 0xFF00FF; }), 0);
    }
}

TEST(Flight, ComesBackAfterALostDeviceAndAnotherResolution) {
    const IslandFlight flight(test::Drawing::OpenGL);
    flight.SetHour(12);
    const Placement harbour = EyeAt(850, -620, 14, 180, -5);
    const gfx::Picture before = flight.Look(harbour);

    for (const gfx::DeviceStatus status : {gfx::DeviceStatus::Lost, gfx::DeviceStatus::NotReset}) {
        GLib::GetDevice()->ProvokeStatus(status);
        flight.DrawFrame(harbour);
    }
    EXPECT_EQ(PixelsThatDiffer(flight.Look(harbour), before), 0);

    // The frame at the larger size makes the drawing adapt; going back to 640x480 then gives a
    // picture that can be compared with the first, pixel by pixel.
    ASSERT_TRUE(vid_ChangeDisplayMode({true, kMode1280x720}));
    flight.DrawFrame(harbour);
    ASSERT_TRUE(vid_ChangeDisplayMode({true, kMode640x480}));
    EXPECT_EQ(PixelsThatDiffer(flight.Look(harbour), before), 0);
}

class FlightAtQuality : public testing::TestWithParam<int> {};

// A failure here asks for new lines in data/packed/programs.txt; its top says how to get them.
TEST_P(FlightAtQuality, LinksNoProgramAndHasNoDrawRefusedWhileItPlays) {
    // Static, so that the lambda below can read it without a capture. It is assigned on a line of
    // its own because an initialiser would run once, for the first parameter, and the later levels
    // would repeat that one.
    static int level;
    level = GetParam();
    const IslandFlight flight(test::Drawing::OpenGL, [] {
        QualitySettings& quality = GameCfg.quality;
        quality.shader_usage_level = level;
        quality.terrain_texdetail = quality.water_quality = quality.fbeffects_level = level + 1;
    });
    // The reference follows the live counters while linked_late is a copy, so programs linked
    // during loading are not held against the frames below.
    const gfx::DeviceStats& stats = GLib::GetDevice()->Stats();
    const int linked_late = stats.programs_linked_late;
    for (const double hour : {7.0, 23.0}) {
        flight.SetHour(hour);
        for (const Placement& eye : {kFarm, EyeAt(790, -640, 13, 20, 8), EyeAt(830, -630, 6, 160, 10)})
            flight.DrawFrame(eye);
    }
    EXPECT_EQ(stats.programs_linked_late, linked_late);
    EXPECT_EQ(stats.refused_draws, 0u);
}

INSTANTIATE_TEST_SUITE_P(ShaderLevel, FlightAtQuality, testing::Values(0, 1, 2));

}  // namespace
