// What "hudpos.def" says is what the elements find, whatever stands in the file.
#include "hud/layout.h"

#include <gtest/gtest.h>

#include "code/items/itemdef.h"
#include "core/files/parse.h"
#include "core/files/seeds.h"
#include "hud/context.h"
#include "hud/hud.h"
#include "tests/support/scratch_folder.h"

namespace {

class HudLayoutFile : public testing::Test {
protected:
    HudLayoutFile() { HudPos = {}; }
    ~HudLayoutFile() override {
        HudPos = {};
        DeclutterFlags = {};
    }

    static void Read(std::initializer_list<const char*> lines) {
        for (const char* line : lines) hud_PosDefKeyword(sys_TokenizeLine(line));
    }
};

TEST_F(HudLayoutFile, GivesPlacesColoursAndFades) {
    Read({"HUDWEAPONNAME 10 700.9 1 Center", "hudwpdinfo 10 20", "ZONEINFO 1 2 right", "alphafade 40 100 2",
          "hud_textcolor 255 128 0", "AGLCOLOR 255 0 255 0", "HUDAGLYLEN 1e99 -1e99", "HUDLS_MOREAV more.tga 250 3"});
    EXPECT_EQ(HudPos.weapon_name.at, (GPoint{10, 700}));
    EXPECT_TRUE(HudPos.weapon_name.hidden);
    EXPECT_EQ(HudPos.weapon_name.align, HudAlign::kCentre);
    EXPECT_FALSE(HudPos.waypoint.hidden) << "not the words of the line before";
    EXPECT_EQ(HudPos.waypoint.align, HudAlign::kLeft);
    EXPECT_EQ(HudPos.zone_info.align, HudAlign::kRight);
    EXPECT_EQ(std::tuple(HudPos.fade.base, HudPos.fade.peak, HudPos.fade.ticks), std::tuple(102, 255, 124));
    EXPECT_EQ(HudPos.text_color, 0x00FF8000u);
    EXPECT_EQ(HudPos.height_color, 0xFF00FF00u);
    EXPECT_EQ(std::pair(HudPos.height_top, HudPos.height_length), std::pair(INT32_MAX, INT32_MIN));
    EXPECT_EQ(HudPos.slot_more.at, (GPoint{-6, 3}));
}

TEST_F(HudLayoutFile, PassesOverIconsAndSlotsThatDoNotExist) {
    Read({"HUDSTANCE 8 1 1 a.tga", "HUDSTANCE -1 1 1 a.tga", "HUDSTANCE 7 3 4 b.tga", "HUDLS_SLOT 0 1 1",
          "HUDLS_SLOT 11 1 1", "HUDLS_SLOT 10 5 6"});
    EXPECT_EQ(HudPos.stances[7].file, "b.tga");
    EXPECT_EQ(HudPos.slots[9], (GPoint{5, 6}));
    EXPECT_EQ(HudPos.slots[0], GPoint{});
    EXPECT_EQ(HudPos.stance_offset, GPoint{});
}

TEST_F(HudLayoutFile, ShowsAGroupAtTheLevelsThatItsLineNames) {
    Read({"HUDDECLUT_CHAT 1 1 0 0", "HUDDECLUT_SPINMAP 0 0 0 7"});
    for (const int level : {0, 1, 2, 3, 40}) {
        hud_SetDeclutter(level);
        EXPECT_EQ(hud_Shows(HudGroup::kChat), level < 2) << level;
        EXPECT_EQ(hud_Shows(HudGroup::kRadar), level == 3) << level;
        EXPECT_FALSE(hud_Shows(HudGroup::kHealth));
    }
}

// Cut off anywhere, or with any byte changed. What the next mission reads is right again.
TEST_F(HudLayoutFile, ForgetsTheDamageOfAnEarlierFile) {
    const SampleGame game;
    std::vector<std::string> lines;
    const auto collect = [&](const ParseTokens* line, int) {
        std::string text;
        for (int i = 0; line && i < line->count; ++i) text += line->Word(i) + std::string(" ");
        lines.push_back(text);
        return 0;
    };
    ParseASCIIFile("hudpos.def", collect, kTextSeed);
    ASSERT_GT(lines.size(), 100u);

    hud_ReadLayoutFiles();
    const auto read = [] { return std::tuple(HudPos.radar, HudPos.weapon_name.at, HudPos.health, HudPos.text_color); };
    const auto whole = read();
    for (const std::string& line : lines) {
        for (size_t at = 0; at < line.size(); ++at) {
            hud_PosDefKeyword(sys_TokenizeLine(line.substr(0, at)));
            for (const char wrong : {' ', '-', '9', '"', '\xFF'}) {
                std::string damaged = line;
                damaged[at] = wrong;
                hud_PosDefKeyword(sys_TokenizeLine(damaged));
                hud_FxDefKeyword(sys_TokenizeLine(damaged));
            }
        }
    }
    EXPECT_NE(read(), whole);
    hud_ReadLayoutFiles();
    EXPECT_EQ(read(), whole);
}

TEST(HudState, ASavedRecordOfAnotherSizeIsRefused) {
    hud_WaypointSwitch = 0;
    const HudSavedState saved = hud_SaveState();
    hud_WaypointSwitch = 1;
    EXPECT_FALSE(hud_LoadState(std::span(saved).first(15)));
    EXPECT_FALSE(hud_LoadState(std::array<uint8_t, 32>{}));
    EXPECT_EQ(hud_WaypointSwitch, 1);
    EXPECT_TRUE(hud_LoadState(saved));
    EXPECT_EQ(std::exchange(hud_WaypointSwitch, 1), 0);
}

// A new life must not use up a mission's countdowns.
TEST(HudState, ATimerBlinksUntilItHasRunOut) {
    const auto wait = [](int ticks) {
        for (int tick = 0; tick < ticks; ++tick) hud_TickTimers();
    };
    HudTimers[0] = 48;
    hud_Reset();
    EXPECT_FALSE(hud_TimerHides(HudTimer::kHeightGauge));
    wait(13);
    EXPECT_TRUE(hud_TimerHides(HudTimer::kHeightGauge));
    wait(87);
    EXPECT_EQ(HudTimers[0], 0);
}

}  // namespace
