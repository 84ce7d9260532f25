// tests/glib/text/text_layout_test.cpp
#include <gtest/gtest.h>

#include <algorithm>

#include "glib/text/text_wrap.h"
#include "hud/hud_font.h"
#include "hud/message_list.h"
#include "tests/support/scratch_folder.h"
#include "tests/support/test_font.h"
#include "tools/screens/font_writer.h"

namespace {

using namespace test;

class TextLayout : public testing::Test {
protected:
    TextLayout() { HudScreen = ScreenRecord::OfSize(800, 600); }

    std::string TakeLines() { return DrawnLines(std::exchange(glib.calls, {})); }

    GLibSession glib;
    TestFont font;
};

TEST_F(TextLayout, EachDrawHasItsAlignmentPlaceAndAlpha) {
    using Draw = void (*)(const FontRef&, GPoint, Argb, std::string_view, uint32_t);
    const struct {
        Draw draw;
        const char* lines;
        Argb color;
    } cases[] = {
        {font_DrawLeft, "512,384:ab", 0x407F4008},         {font_DrawCentre, "503,384:ab", 0x407F4008},
        {font_DrawRight, "494,384:ab", 0x407F4008},        {font_DrawLeftOpaque, "512,384:ab", 0xFF7F4008},
        {font_DrawCentreOpaque, "503,384:ab", 0xFF7F4008}, {font_DrawRightOpaque, "494,384:ab", 0xFF7F4008},
        {font_DrawLeftScaled, "400,300:ab", 0xFF7F4008},   {font_DrawCentreScaled, "391,300:ab", 0xFF7F4008},
        {font_DrawRightScaled, "382,300:ab", 0xFF7F4008},
    };
    for (const auto& c : cases) {
        c.draw(font.ref, {512, 384}, 0x40FF8111, "ab", 0);
        EXPECT_EQ(DrawnGlyphs(glib.calls).at(0).color, c.color) << c.lines;
        EXPECT_EQ(TakeLines(), c.lines);
        c.draw({}, {0, 0}, 0, "a font that is missing draws nothing", 0);
        EXPECT_EQ(TakeLines(), "");
    }

    // The HUD numbers right and centre the other way round than the font.
    for (const auto& [type, lines] : {std::pair{1, "382,300:ab"}, {2, "391,300:ab"}, {3, ""}}) {
        hud_DrawTextScaled(font.ref, {512, 384}, 0, "ab", static_cast<HudAlign>(type));
        EXPECT_EQ(TakeLines(), lines);
    }
}

TEST_F(TextLayout, FlagsTurnTagsOffAndPutTextInDepth) {
    font_SetTextDepth(0.75f);
    font_DrawLeft(font.ref, {0, 0}, 0, "<b>", kFontNoTags | kFontInDepth);
    font_DrawLeft(font.ref, {0, 20}, 0, "<i>a");
    EXPECT_EQ(glib.calls.draws.at(0).Vertices<GVertex2D>()[0].z, 0.75f);
    EXPECT_EQ(glib.calls.draws.at(1).Vertices<GVertex2D>()[0].z, 0.5f);
    EXPECT_EQ(glib.calls.Sent(gfx::RS::ZFunc).back(), static_cast<uint32_t>(gfx::Compare::Always));
    EXPECT_EQ(TakeLines(), "0,0:<b>|1,20:a");
}

TEST_F(TextLayout, AFontLoadsAtItsScaleOrLeavesNone) {
    const ScratchFolder folder;
    folder.Put("good.fnt", EncodeFont(TestFontData()));
    folder.PutText("bad.fnt", "FNT0");
    const int objects = GObject::LiveCount();

    FontRef good = font_Create("good.fnt", 0x18000);
    EXPECT_EQ(font_Measure(good, "abc"), (GSize{42, 18}));
    EXPECT_EQ(font_MeasureScaled(good, "abc"), 42);
    EXPECT_EQ(font_CharHeight(good, 'I'), 18);
    font_Release(good);

    EXPECT_NE(ErrorsOf([] { EXPECT_EQ(font_Create("bad.fnt").font, nullptr); }).find("bad.fnt"), std::string::npos);
    const FontRef missing = font_Create("missing.fnt", 0x18000);
    EXPECT_EQ(missing.scale_x, 1);
    EXPECT_EQ(font_Measure(missing, "abc"), GSize{});
    EXPECT_EQ(GObject::LiveCount(), objects);
}

TEST_F(TextLayout, FitBreaksAtSpacesInPlace) {
    const struct {
        std::string text;
        int width;
        const char* expected;
    } cases[] = {
        {"ab cd", 49, "ab cd"},
        {"ab cd", 48, "ab|cd"},
        {"abcdefghij kl", 50, "abcdefghij kl"},  // a long word stays whole
        {"abcd efghi k", 99, "abcd|efghi k"},    // a character takes a pixel more than it is wide
        {"ab <b>cd", 49, "ab|<b>cd"},            // what players type is drawn as it is
        {"aa bb cc dd ee ff gg hh", 66, "aa bb|cc|dd|ee|ff|gg|hh"},
    };
    for (const auto& c : cases) {
        std::string text = c.text;
        const int lines = font_Fit(font.ref, text.data(), c.width, 0);
        std::ranges::replace(text, '\0', '|');
        EXPECT_EQ(text, c.expected);
        EXPECT_EQ(lines, std::ranges::count(text, '|') + 1);
    }
}

TEST_F(TextLayout, WrapsInABox) {
    const struct {
        const char* text;
        int width;
        WrapAlign align;
        const char* expected;
    } cases[] = {
        {"ab cd ef", 50, WrapAlign::kLeft, "10,0:ab cd|10,12:ef"},
        {"ab cd ef", 50, WrapAlign::kCentre, "11,0:ab cd|26,12:ef"},
        {"ab cd ef", 50, WrapAlign::kRight, "12,0:ab cd|42,12:ef"},
        {"a\r\nb\r\n\r\nc\rd", 50, WrapAlign::kLeft, "10,0:a|10,12:b|10,30:c|10,42:d"},
        {"a\nbb cc\n\nd", 30, WrapAlign::kLeft, "10,0:a|10,12:bb|10,24:cc|10,42:d"},  // as missions have them
        {"abcdefghijkl", 50, WrapAlign::kLeft, "10,0:abcde|10,12:fghij|10,24:kl"},    // no letter is lost at a cut
        {"abc", 3, WrapAlign::kLeft, "10,0:a|10,12:b|10,24:c"},
        {"abcd<cFF0000>e", 50, WrapAlign::kLeft, "10,0:abcde"},               // a tag takes no room
        {"ab <t8 cFF0000>cdef", 50, WrapAlign::kLeft, "10,0:ab|10,12:cdef"},  // and is not cut at its blank
    };
    for (const auto& c : cases) {
        EXPECT_EQ(font_DrawWrappedScaled(font.ref, {{10, 0, 10 + c.width, 0}, c.align}, c.text), 0);
        EXPECT_EQ(TakeLines(), c.expected) << c.text;
    }
}

TEST_F(TextLayout, AFullBoxStopsAndTheNextDrawGoesOn) {
    font.ref.scale_x = font.ref.scale_y = 2;
    constexpr char kText[] = "<c102030>aa bb cc dd ee\r\n";
    TextBox box = {{0, 0, 60, 50}};
    for (const auto& [lines, result] : {std::pair{"0,0:aa|0,24:bb", 2}, {"0,0:cc|0,24:dd", 4}, {"0,0:ee", 0}}) {
        box.skip_lines = font_DrawWrappedScaled(font.ref, box, kText);
        EXPECT_EQ(DrawnGlyphs(glib.calls).back().color, 0xFF102030) << "a tag holds across lines and pages";
        EXPECT_EQ(TakeLines(), lines);
        EXPECT_EQ(box.skip_lines, result);
    }
}

TEST_F(TextLayout, ATabTakesAsMuchOfALargeScreensLineAsItIsDrawnWide) {
    font.ref.scale_x = font.ref.scale_y = 2;
    font_SetTabWidth(font.ref, 40);
    font_DrawWrappedScaled(font.ref, {{0, 0, 70, 0}}, "a\tb");
    const auto glyphs = DrawnGlyphs(glib.calls);
    ASSERT_EQ(glyphs.size(), 2u);
    EXPECT_EQ(glyphs[0].at.y, glyphs[1].at.y);
}

TEST_F(TextLayout, WrapsIntoAPictureWithIndents) {
    constexpr int kSide = 64;
    std::vector<Argb> wrapped(kSide * kSide), by_hand(kSide * kSide);
    font->SetTabWidth(20);
    font->target = {wrapped, kSide};
    EXPECT_EQ(font_DrawWrapped(font.ref.font, {{2, 1, 62, 1}}, "ab cd ef\r\n\r\ng", {.paragraphs = true}), 0);

    font->target = {by_hand, kSide};
    font->DrawTextToImage({22, 1}, 0xFFFFFFFF, "ab");
    font->DrawTextToImage({2, 13}, 0xFFFFFFFF, "cd ef");
    font->DrawTextToImage({22, 31}, 0xFFFFFFFF, "g");
    EXPECT_NE(by_hand, std::vector<Argb>(kSide * kSide));
    EXPECT_EQ(wrapped, by_hand);
}

TEST_F(TextLayout, TheMessageListKeepsTheNewestLinesAndLetsOneExpireAFrame) {
    HudScreen = ScreenRecord::OfSize(1024, 768);
    HudFont = font.ref;
    constexpr uint32_t kStart = 0xFFFFF000;  // the clock wraps meanwhile
    MessageList list;
    EXPECT_EQ(std::string(msglist_Add(list, std::string(200, 'x'), kStart).text), std::string(127, 'x'));
    for (int i = 0; i < 16; ++i) msglist_Add(list, "m", kStart);
    EXPECT_EQ(list.lines[0].number, 2);

    msglist_Draw(list, kStart + 8000);
    EXPECT_EQ(list.count, 16);
    for (int i = 0; i < 13; ++i) msglist_Draw(list, kStart + 8001);
    TakeLines();
    msglist_Draw(list, kStart + 8001);
    EXPECT_EQ(TakeLines(), "32,100:00016 : m|32,116:00017 : m");

    list.shown = false;
    msglist_Draw(list, kStart + 8001);
    EXPECT_EQ(list.count, 2);
    EXPECT_EQ(TakeLines(), "");
    HudFont = {};
}

}  // namespace
