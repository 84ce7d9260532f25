#include "browser/caches.h"

#include <gmock/gmock.h>

#include "browser/http/cache.h"
#include "platform/gfx/pictures/picture_codec.h"
#include "tests/support/damage.h"
#include "tests/support/scratch_folder.h"
#include "tests/support/test_font.h"
#include "tests/support/web_server.h"
#include "tools/screens/font_writer.h"

namespace {

using test::DrawnLines;

constexpr Argb kWhite = 0xFFFFFFFF;

// Characters of the test font are 10 units apart.
class FontCache : public testing::Test {
protected:
    FontCache() {
        folder.Put("Test.fnt", EncodeFont(test::TestFontData()));
        font = fontc_Find("Test.ttf");
    }
    ~FontCache() override { fontc_Clear(); }

    std::string Wrapped(std::string_view text, const FontBox& box, PageScale scale = {}) {
        glib.calls = {};
        glib.BeginFrame();
        fontc_DrawWrapped(font, text, kWhite, scale, box);
        return DrawnLines(glib.calls);
    }

    const ScratchFolder folder;
    test::GLibSession glib;
    int font = 0;
};

TEST_F(FontCache, KnowsEachFontOnceAndMakesItAnewAfterARelease) {
    EXPECT_EQ(font, 1);
    EXPECT_EQ(fontc_Find("test.TTF"), 1);
    EXPECT_EQ(fontc_Find("Missing"), 0);
    EXPECT_EQ(fontc_Measure(0, "abc"), GSize());

    fontc_Release();
    EXPECT_EQ(fontc_Measure(font, "abc"), (GSize{28, 12}));
    Ghw::DestroyAllObjects();  // as between two missions
    glib.BeginFrame();
    fontc_Draw(font, "ab", {4, 8}, kWhite, {2, 2});
    EXPECT_EQ(DrawnLines(glib.calls), "8,16:ab");
    EXPECT_EQ(test::DrawnGlyphs(glib.calls)[0].color, 0xFF7F7F7F);
}

TEST_F(FontCache, AlignsALineAndMarksACharacterOfIt) {
    glib.BeginFrame();
    EXPECT_EQ(fontc_DrawLine(font, "abc", kWhite, {}, {.at = {100, 8}, .align = FontAlign::kRight, .mark = 1}).x, 72);
    fontc_DrawLine(font, "abc", kWhite, {}, {.at = {100, 40}, .align = FontAlign::kCentre, .mark = 3});
    EXPECT_EQ(DrawnLines(glib.calls), "72,8:abc_|86,40:abc_");
    std::vector<float> marks;
    for (const test::DrawnGlyph& glyph : test::DrawnGlyphs(glib.calls)) {
        if (glyph.character == '_') marks.push_back(glyph.at.x);
    }
    EXPECT_THAT(marks, testing::ElementsAre(82, 116)) << "where the letter stands, and where the next one will";

    const FontCut cut = fontc_Cut(font, "abcdef", 30);
    EXPECT_EQ(cut.text, "abc");
    EXPECT_EQ(cut.size.width, 28);
    EXPECT_EQ(fontc_Cut(font, "abc", 0).text, "");
    EXPECT_EQ(fontc_Cut(font, "abc", 900).text, "abc");
}

// A character takes 11 units of a line here: its advance and one more.
TEST_F(FontCache, WrapsTextIntoABox) {
    EXPECT_EQ(Wrapped("ab cd efghijkl\nm", {.size = {60, 0}}), "0,0:ab cd|0,12:efghi|0,24:jkl|0,36:m");
    EXPECT_EQ(Wrapped("ab cd efghijkl\nm", {.size = {60, 0}, .flags = kFontcLinePerParagraph}), "0,0:ab cd|0,12:m");
    EXPECT_EQ(Wrapped("ab cd ef", {.at = {50, 4},
                                   .size = {30, 25},
                                   .align = FontAlign::kRight,
                                   .first_line = 1,
                                   .flags = kFontcStopAtBottom}),
              "32,4:cd|32,16:ef");
    EXPECT_EQ(Wrapped("abc", {.size = {1, 0}}), "0,0:a|0,12:b|0,24:c");  // narrower than any character
    EXPECT_EQ(Wrapped("<3 ab>", {.size = {66, 0}, .flags = kFontcRaw}), "0,0:<3 ab>");

    EXPECT_EQ(Wrapped("ab <c102030>cd ef", {.size = {55, 0}}), "0,0:ab cd|0,12:ef") << "a tag takes no room";
    EXPECT_EQ(test::DrawnGlyphs(glib.calls).back().color, 0xFF102030) << "and holds on the next line";
    Wrapped("ab <c102030>cd ef", {.size = {55, 0}, .first_line = 1});
    EXPECT_EQ(test::DrawnGlyphs(glib.calls).back().color, 0xFF102030) << "also when its own is scrolled away";
    EXPECT_EQ(Wrapped("ab cd", {.size = {30, 12}, .flags = kFontcStopAtBottom}), "0,0:ab");

    const FontLineCount count = fontc_CountLines(font, "ab cd ef\n\ngh", {30, 40});
    EXPECT_EQ(count.total, 5);
    EXPECT_EQ(count.visible, 3);
}

TEST_F(FontCache, CaretStandsWhereTheNextCharacterWillBe) {
    const struct {
        const char* text;
        int caret;
        GPointF middle;
    } cases[] = {
        {"", 0, {0, 0}},      {"ab cd", 0, {0, 0}}, {"ab cd", 2, {20, 0}},  {"ab cd", 3, {0, 12}},
        {"abcd", 2, {0, 12}}, {"ab\n", 3, {0, 12}}, {"ab cd", 5, {20, 12}},
    };
    for (const auto& c : cases) {
        Wrapped(c.text, {.size = {30, 0}, .caret = c.caret});
        const std::vector<test::DrawnGlyph> glyphs = test::DrawnGlyphs(glib.calls);
        const auto caret = std::ranges::find(glyphs, '|', &test::DrawnGlyph::character);
        ASSERT_NE(caret, glyphs.end()) << c.text << c.caret;
        EXPECT_EQ(caret->at, (GPointF{c.middle.x - test::kGlyphWidth / 2, c.middle.y})) << c.text << c.caret;
    }
}

// Pictures

gfx::Picture Checkers(int width, int height, Argb color) {
    gfx::Picture picture(width, height, color);
    picture.At(0, 0) = 0xFF102030;
    return picture;
}

class PictureCache : public testing::Test {
protected:
    PictureCache() {
        cache_Open();
        folder.Put("temp_art.png", gfx::EncodePng(Checkers(4, 4, 0xFF00FF00)));
        folder.Put("red.png", gfx::EncodePng(Checkers(8, 4, 0xFFFF0000)));
        imgc_Init();
    }
    ~PictureCache() override {
        imgc_Clear();
        cache_Close();
    }

    uint32_t Drawn(int image, int frame = 0) {
        glib.BeginFrame();
        imgc_Draw(image, {1, 1, 5, 5}, {4, 4}, frame);
        const uint32_t pixel = glib.Pixel(18, 18);
        GLib::EndScene();
        return pixel & 0xF0F0F0;  // the tint is not quite neutral
    }

    const ScratchFolder folder;
    test::GLibSession glib{test::Drawing::OpenGL, {64, 48}};
};

TEST_F(PictureCache, ShowsAPictureAsItIsAndAnewAfterARelease) {
    const int red = imgc_Load("red.png");
    EXPECT_EQ(imgc_Load("RED.png"), red);
    EXPECT_NE(imgc_Load("red.png", {.format = kImageStandard}), red);
    EXPECT_THAT(ErrorsOf([] { EXPECT_EQ(imgc_Load("missing.png"), 0); }), testing::HasSubstr("missing.png"));
    EXPECT_EQ(imgc_Load("red.bmp"), 0);
    EXPECT_EQ(imgc_Size(red), (GSize{8, 4}));
    EXPECT_EQ(Drawn(red), 0xF00000u);
    imgc_Release();
    EXPECT_EQ(Drawn(red), 0xF00000u);
    Ghw::DestroyAllObjects();
    EXPECT_EQ(Drawn(red), 0xF00000u);

    const int frames = imgc_Load("red.png", {.format = kImageTransparent | kMatNoCull, .frame_height = 2});
    EXPECT_EQ(Drawn(frames, 1), 0xF00000u);
    EXPECT_EQ(Drawn(frames, 2), 0u);
    EXPECT_NE(imgc_Load("red.png", {.format = kImageTransparent | kMatNoCull}), frames) << "a window without frames";
}

TEST_F(PictureCache, WebPictureIsThePlaceholderUntilItHasArrived) {
    const std::vector<uint8_t> file = gfx::EncodePng(Checkers(16, 8, 0xFF0000FF));
    WebServer server([&](const std::string&) { return "HTTP/1.0 200 OK\r\n\r\n" + std::string(AsText(file)); });
    const int picture = imgc_Load(server.Url("/blue.png?v=1"), {.from_web = true});
    EXPECT_EQ(imgc_Load(server.Url("/blue.png?v=1"), {.from_web = true}), picture);
    EXPECT_EQ(imgc_Size(picture), (GSize{4, 4}));
    EXPECT_EQ(Drawn(picture), 0x00F000u);
    EXPECT_TRUE(server.ServeUntil([&] { return imgc_Size(picture).width == 16; }));
    EXPECT_EQ(Drawn(picture), 0x0000F0u);
    imgc_Release();
    EXPECT_EQ(Drawn(picture), 0x0000F0u);

    imgc_Clear();  // the next page asks anew, and nothing is fetched
    EXPECT_EQ(imgc_Size(imgc_Load(server.Url("/blue.png"), {.from_web = true})).width, 16);
    EXPECT_EQ(server.requests.size(), 1u);
    EXPECT_EQ(imgc_Load("nowhere.png", {.from_web = true}), 0);
}

// What breaks without it: a few kilobytes from anywhere take all of the player's memory.
TEST_F(PictureCache, PicturesFromTheWebStaySmall) {
    folder.Mount({{"art.txt", {}}});  // in the game, too, an archive hides the files that were fetched
    const auto encode = [](int side) { return gfx::EncodePng(gfx::Picture(side, side, 0xFF0000FF)); };
    const std::vector<uint8_t> large = encode(2100), fitting = encode(2000);
    WebServer server([&](const std::string& request) {
        const bool is_large = request.find("large") != std::string::npos;
        return "HTTP/1.0 200 OK\r\n\r\n" + std::string(AsText(is_large ? large : fitting));
    });
    std::vector<int> pictures = {imgc_Load(server.Url("/large.png"), {.from_web = true})};
    for (int i = 0; i < 12; ++i)
        pictures.push_back(imgc_Load(server.Url("/" + std::to_string(i) + ".png"), {.from_web = true}));
    ASSERT_TRUE(server.ServeUntil([&] { return server.requests.size() == 13; }));
    for (int i = 0; i < 50; ++i) server.Serve(), cache_Poll();
    EXPECT_EQ(std::ranges::count(pictures, 2000, [](int picture) { return imgc_Size(picture).width; }), 9);
    EXPECT_EQ(imgc_Size(pictures[0]).width, 4) << "the placeholder";
}

TEST_F(PictureCache, TexturesAreCutAndJoined) {
    const ImageOptions texture = {.format = kImageStandard, .as_texture = true};
    const int red = imgc_Load("red.png", texture);
    const int corner = imgc_CopyRegion("corner", red, {0, 0, 1, 1}, texture);
    ASSERT_NE(corner, 0);
    EXPECT_EQ(imgc_CopyRegion("outside", red, {0, 0, 9, 1}, texture), 0);
    const int pair = imgc_Compose("pair", red, corner, kImageTransparent, 2);
    EXPECT_EQ(imgc_Compose("pair", red, corner, kImageTransparent, 2), pair);
    EXPECT_NE(imgc_Compose("pair", corner, red, kImageTransparent, 2), pair);
    imgc_Release();

    glib.BeginFrame();
    GLib::SetDrawColor(0xFF7F7F7F);
    EXPECT_TRUE(imgc_Select(pair));
    EXPECT_TRUE(imgc_Select(corner));
    GLib::DrawRect(kWholeTexture, {0, 0, 8, 8});
    EXPECT_EQ(glib.Pixel(3, 3), 0x102030u);
    EXPECT_FALSE(imgc_Select(imgc_Load("red.png")));
}

// What breaks without it: a picture from the network ends the game.
TEST_F(PictureCache, DamagedPicturesAreRefusedOrPartlyThere) {
    const std::vector<uint8_t> png = gfx::EncodePng(Checkers(3, 3, 0xFFFF0000));
    ForEachDamage(png, [&](const Bytes& damaged) {
        folder.Put("damaged.png", damaged);
        imgc_Load("damaged.png");
        imgc_Clear();
    });
}

TEST(StringCache, AnswersFromTheGroupOfMenus) {
    const SampleGame game;
    EXPECT_EQ(strc_Get("missing.bin", "X"), nullptr);
    EXPECT_EQ(strc_Get("game.bin", "NO SUCH TEXT"), nullptr);
    strc_Clear();
}

}  // namespace
