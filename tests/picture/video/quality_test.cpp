// tests/picture/video/quality_test.cpp
#include "picture/video/quality.h"

#include <gtest/gtest.h>

#include "picture/video/video.h"
#include "settings/game_cfg.h"

namespace {

using enum QualityBias;

// MHz, video memory, system memory, anti-aliasing modes, transform and lighting, shaders, 1.1, 1.4, 2.0.
constexpr VidHardware kFixedOnly = {3200, 128 << 20, 1024, 2};
// Members left out of the braces take the defaults of VidHardware. The values are positional, so a
// member put in the middle of the struct shifts these rows.
constexpr VidHardware kSlowTnl = {1500, 32 << 20, 128, 0, true};
constexpr VidHardware kFastTnl = {3000, 128 << 20, 384, 2, true};
constexpr VidHardware kMiddling = {2000, 64 << 20, 512, 2, true, true, true, true};
constexpr VidHardware kStarved = {1900, 32 << 20, 512, 2, true, true, true, true, true};
// 1024 << 20 is 2^30 and still fits a signed int. 2048 << 20 would not.
constexpr VidHardware kStrong = {3600, 1024 << 20, 2048, 4, true, true, true, true, true};

// Each row compares the whole settings struct, so one changed preset fails it. The bias moves the
// same machine: for kSlowTnl, kPerformance takes three values that are 1 under kDefault down to 0.
TEST(Quality, PresetsSuitTheMachineAndLeanWithTheBias) {
    const struct {
        VidHardware hardware;
        QualityBias bias;
        QualitySettings expected;
    } cases[] = {
        {kFixedOnly, kQuality, {0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0}},
        {kSlowTnl, kDefault, {0, 1, 0, 0, 1, 0, 0, 0, 0, 1, 1, 0, 0}},
        {kSlowTnl, kPerformance, {0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0}},
        {kFastTnl, kQuality, {2, 3, 3, 2, 2, 3, 2, 0, 0, 2, 2, 0, 1}},
        {kMiddling, kDefault, {1, 1, 1, 1, 2, 2, 1, 0, 0, 1, 1, 1, 0}},
        {kMiddling, kQuality, {2, 2, 2, 2, 3, 3, 2, 2, 0, 3, 2, 1, 1}},
        {kStarved, kDefault, {1, 1, 0, 0, 2, 1, 1, 0, 0, 1, 0, 2, 1}},
        {kStrong, kDefault, {2, 3, 2, 2, 2, 3, 2, 0, 0, 1, 2, 2, 1}},
        {kStrong, kQuality, {3, 3, 3, 3, 3, 3, 2, 3, 0, 3, 3, 2, 2}},
    };
    // c is a reference, so &c - cases is the row's index. A copy would make that subtraction
    // meaningless.
    for (const auto& c : cases) EXPECT_EQ(vid_DetectPresets(c.bias, c.hardware), c.expected) << &c - cases;
}

// The last row is kStrong with 510 instead of 2048 of system memory, and just its fourth limit
// drops, from 3 to 2.
TEST(Quality, LimitsFollowTheStrongestAbilityAndTheMemory) {
    const std::pair<VidHardware, QualitySettings> cases[] = {
        {kFixedOnly, {1, 1, 1, 1, 1, 1, 1, 3, 0, 1, 0, 0, 2}},
        {kSlowTnl, {1, 2, 1, 0, 1, 3, 2, 3, 0, 2, 2, 0, 2}},
        {kMiddling, {2, 2, 2, 2, 3, 3, 2, 3, 0, 2, 3, 2, 2}},
        {kStrong, {3, 3, 3, 3, 3, 3, 2, 3, 0, 3, 3, 2, 2}},
        {{3600, 1024 << 20, 510, 4, true, true, true, true, true}, {3, 3, 3, 2, 3, 3, 2, 3, 0, 3, 3, 2, 2}},
    };
    for (const auto& c : cases) EXPECT_EQ(vid_SettingLimits(c.first), c.second) << &c - cases;
}

TEST(Quality, AFinerModeIsRecommendedOnlyWhenItWasTested) {
    // tested is a mask of modes. For kStrong with kQuality, 0x7FF gives 1280x1024, 0x03F gives
    // 1280x960, and without bit 5 as well 1024x768 is left. The two rows with 0 show that the
    // small modes need no test.
    const struct {
        VidHardware hardware;
        QualityBias bias;
        uint32_t tested;
        int expected;
    } cases[] = {
        {kSlowTnl, kPerformance, 0, kMode640x480}, {kFastTnl, kDefault, 0, kMode800x600},
        {kStrong, kDefault, 0x7FF, kMode1024x768}, {kStrong, kQuality, 0x7FF, kMode1280x1024},
        {kStrong, kQuality, 0x03F, kMode1280x960}, {kStrong, kQuality, 0x01F, kMode1024x768},
    };
    for (const auto& c : cases) {
        // The mask is no argument of vid_RecommendedMode, so it has to be in GameCfg before the
        // call.
        GameCfg.tested_modes = c.tested;
        EXPECT_EQ(vid_RecommendedMode(c.bias, c.hardware), c.expected) << &c - cases;
    }
    // GameCfg is global, and a mask left here would reach the tests that run later.
    GameCfg = {};
}

}  // namespace
