// tests/glib/text/font_test.cpp
#include "glib/text/font.h"

#include <gmock/gmock.h>

#include <algorithm>

#include "tests/support/damage.h"
#include "tests/support/scratch_folder.h"
#include "tests/support/test_font.h"
#include "tools/screens/font_writer.h"

namespace {

using namespace test;
using testing::ElementsAre;

// Checks fonts from the tags in a text through measuring and drawing to loading a file and baking
// a typeface. Most tests open a GLibSession and then a TestFont, in this order, so that the font
// is destroyed while the device still exists. Results are read from the recorded draw calls,
// through DrawnLines and DrawnGlyphs, or from real pixels on the screen and in a picture in
// memory. Drawing on the screen doubles the colour channels, which is why this white stops at 7F.
constexpr Argb kWhite = 0xFF7F7F7F;

TEST(Font, TagsChangeTheStyle) {
    constexpr Argb kStart = 0x80112233, kNow = 0xFF445566;
    const struct {
        const char* tag;
        // The fields are the present colour, the one that "<co>" returns to, the tab width, then
        // bold, underline and italic.
        GTextStyle expected;
    } cases[] = {
        {"<c00FF00>", {0xFF00FF00, kStart, 20, true}},
        {"<co>", {kStart, kStart, 20, true}},
        {"<c000000>", {kNow, kStart, 20, true}},  // zero is no colour
        {"<-b>", {kNow, kStart, 20, false}},
        {"<-BUi>", {kNow, kStart, 20, false, true, true}},  // the minus holds for one letter
        {"<t40u>", {kNow, kStart, 40, true, true}},
        {"<t0>", {kNow, kStart, 20, true}},
        {"<x>", {kNow, kStart, 20, true}},
    };
    for (const auto& c : cases) {
        GTextStyle style = {kNow, kStart, 20, true};
        // Tags act on the style in place. The start colour comes back with its own alpha, 0x80,
        // while an unknown letter or a tab width of zero changes nothing.
        font_ApplyTag(c.tag, style);
        EXPECT_EQ(style, c.expected) << c.tag;
    }
}

TEST(Font, MeasuresWithoutTagsAndWithoutTheLastGap) {
    GLibSession glib;
    TestFont font;
    const struct {
        const char* text;
        int tab_width;
        GTextScale scale;
        GSize expected;
    } cases[] = {
        {"", 0, {}, {0, 12}},
        {"abc", 0, {}, {28, 12}},
        {"a\n", 0, {}, {8, 24}},
        {"a\r\nabc\nab", 0, {}, {28, 36}},
        {"<b>a<cFF0000>b", 0, {}, {18, 12}},
        {"a<b", 0, {}, {28, 12}},  // no tag without its end
        {"a\x01\x7F\x80\x81\xFF", 0, {}, {18, 12}},
        {"\ta", 0, {}, {18, 12}},
        {"\ta", 40, {}, {48, 12}},
        {"abcd\ta", 40, {}, {88, 12}},  // standing on a stop, a tab goes to the next
        {"<t25>\ta", 40, {}, {33, 12}},
        {"abc", 0, {1.25f, 2}, {36, 24}},  // each advance rounds: 13, 26, 39, less 2.5
    };
    for (const auto& c : cases) {
        font->SetTabWidth(c.tab_width);
        // A letter advances by 10, of which 2 are the gap that is dropped at the end: "abc" is 30
        // - 2. A line break adds a line even with nothing behind it. A tab without a width counts
        // as one letter; with 40, "abcd" ends exactly on a stop and the tab goes on to 80, so the
        // whole is 80 + 10 - 2. The tag "<t25>" overrides the font's own width.
        EXPECT_EQ(font->MeasureText(c.text, c.scale), c.expected) << c.text;
    }
}

TEST(Font, TheDesignSizeScalesAllMeasures) {
    GLibSession glib;
    GFontData data = TestFontData();
    data.metrics.scale = 2;
    TestFont font(data);
    EXPECT_EQ(font->MeasureTextUnscaled("ab"), (GSize{36, 24}));
    EXPECT_EQ(font->GetCharSize('a'), (GSize{20, 24}));
    // A tab on its own measures like a letter, while a line break takes no room at all.
    EXPECT_EQ(font->GetCharSize('\t'), (GSize{20, 24}));
    EXPECT_EQ(font->GetCharSize('\n'), GSize{});
    EXPECT_EQ(font->GetScaledSpacing(), 5);
}

TEST(Font, LaysLinesOutByTheFlags) {
    GLibSession glib;
    TestFont font;
    font->SetTabWidth(40);
    const struct {
        const char* text;
        uint32_t flags;
        const char* expected;
    } cases[] = {
        {"a\n\nb\n", 0, "105,20:a|105,44:b"},
        {"abc\r\nd", kTextCentred, "91,20:abc|101,32:d"},
        {"<u>abc\nd", kTextRightAligned, "77,20:abc|97,32:d"},
        {"<b>", kTextRaw, "105,20:<b>"},
        {"a<b\nc>", 0, "105,20:a<b|105,32:c>"},
        {"\ta", 0, "145,20:a"},  // stops count from the draw's own x
    };
    for (const auto& c : cases) {
        // Calls pile up in the session, so each case needs an empty record.
        glib.calls.Clear();
        // Each line is placed by its own width: "abc" is 28 wide and starts at 105 - 14 when
        // centred and at 105 - 28 when it ends there, while "d" with its 8 starts at 101 and 97.
        // An empty line draws nothing but still moves the next one down by 12. A tag has to close
        // on its own line, or its characters are drawn as text.
        font->DrawTextUnscaled({105, 20}, kWhite, c.text, c.flags);
        EXPECT_EQ(DrawnLines(glib.calls), c.expected) << c.text;
    }
}

// A chat line or a server's text of any length must come out whole, each page's glyphs in few draws.
TEST(Font, DrawsLongTextsPageByPageInBatches) {
    GLibSession glib;
    TestFont font(TestFontData(2));
    std::string text = "<cFF0000>";
    for (int i = 0; i < 200; ++i) text += "Aa";
    GTextStyle style = {kWhite, kWhite};
    // The colour passed here is 0 and plays no part, because the given style brings its own. The
    // style is also written back, so a caller can go on with the next piece of text where this one
    // ended.
    font->DrawText({0, 0}, 0, text + "<b>", {.style = &style});

    const std::vector<DrawnGlyph> glyphs = DrawnGlyphs(glib.calls);
    ASSERT_EQ(glyphs.size(), 400u);
    EXPECT_EQ(glib.calls.draws.size(), 8u);
    EXPECT_EQ(glyphs[199].at.x, 3980);
    // Glyphs are sorted by page and not by their place in the text: the 200 capitals come first,
    // at 0, 20 and so on to 3980, and the small letters follow from 10. Each page takes four
    // draws, so the texture changes between the fourth and the fifth.
    EXPECT_EQ(glyphs[200].at.x, 10);
    EXPECT_EQ(glyphs[200].color, 0xFFFF0000);
    EXPECT_NE(glib.calls.draws[3].state.textures[0], glib.calls.draws[4].state.textures[0]);
    // The last tag has no letter behind it and still counts: bold is set in the style that comes
    // back.
    EXPECT_EQ(style, (GTextStyle{0xFFFF0000, kWhite, 0, true}));
}

TEST(Font, BoldItalicUnderlineAndCursorShapeTheQuads) {
    GLibSession glib;
    TestFont font;
    // The cursor is a position in the string with its tags included, so 5 is the "b" and not a
    // sixth visible letter.
    font->DrawText({10, 20}, 0xC0903010, "a<bi>b", {.z = 0.25f, .cursor = 5});

    const auto places = [&](int draw) {
        std::vector<GPointF> points;
        for (const GVertex2D& v : glib.calls.draws.at(draw).Vertices<GVertex2D>()) points.push_back({v.x, v.y});
        return points;
    };
    const std::vector<GPointF> quads = places(0);
    // Three quads of six vertices: the "a", the "b", and the "b" once more for bold.
    ASSERT_EQ(quads.size(), 18u);
    // Italic moves the bottom edge one pixel to the left and the top edge one to the right, so an
    // upright left side at 19.5 becomes 18.5 and 20.5.
    EXPECT_THAT(std::span(quads).subspan(6, 4),
                ElementsAre(GPointF{18.5f, 32}, GPointF{20.5f, 19.5f}, GPointF{26.5f, 32}, GPointF{28.5f, 19.5f}));
    // The second copy of a bold letter stands one pixel further right, at 18.5 + 1.
    EXPECT_EQ(quads[12], (GPointF{19.5f, 32}));
    // The cursor is a line one pixel high under its letter, in a draw of its own, and it leans
    // with the italic.
    EXPECT_THAT(places(1), ElementsAre(GPointF{19.5f, 31}, GPointF{27.5f, 31}, GPointF{20.5f, 30}, GPointF{28.5f, 30}));

    const GVertex2D underline = glib.calls.draws[1].Vertices<GVertex2D>()[0];
    // The channels are doubled and stop at FF: 90 becomes FF, 30 becomes 60 and 10 becomes 20.
    // Alpha stays C0.
    EXPECT_EQ(underline.diffuse, 0xC0FF6020);
    EXPECT_EQ(underline.z, 0.25f);
}

TEST(Font, LettersComeOutTexelForPixelOnTheScreenAndInAPicture) {
    constexpr GSize kSize = {40, 40};
    GLibSession glib(Drawing::OpenGL, kSize);
    TestFont font(TestFontData(2));
    std::vector<Argb> picture(kSize.width * kSize.height);
    font->target = {picture, kSize.width};

    glib.BeginFrame();
    font->DrawTextUnscaled({3, 5}, 0xFF7F4000, "Ab\nc");
    // A picture takes the final colour, where the screen takes half of it, hence the different
    // arguments. The result lies up to 2 below the colour asked for, as the expected 0xFD7E00
    // shows.
    font->DrawTextToImage({3, 5}, 0xFF8000, "Ab\nc");

    const DrawnGlyph expected[] = {{'A', {3, 5}}, {'b', {13, 5}}, {'c', {3, 17}}};
    const std::vector<uint32_t> screen = glib.Pixels();
    for (int i = 0; i < std::ssize(screen); ++i) {
        // A pixel has ink if one of the three cells covers it and the glyph is set at that spot;
        // elsewhere both images must still be 0.
        const bool ink = std::ranges::any_of(expected, [&](const DrawnGlyph& glyph) {
            const int x = i % kSize.width - glyph.at.x, y = i / kSize.width - glyph.at.y;
            return x >= 0 && x < kGlyphWidth && y >= 0 && y < kGlyphHeight && GlyphHasInk(glyph.character, x, y);
        });
        // ASSERT stops at the first wrong pixel, so a shifted letter does not report hundreds of
        // them.
        ASSERT_EQ(screen[i], ink ? 0xFE8000u : 0) << "at " << i % kSize.width << ", " << i / kSize.width;
        ASSERT_EQ(picture[i], ink ? 0xFD7E00u : 0) << "at " << i % kSize.width << ", " << i / kSize.width;
    }
}

// A server's long text on a small mission picture must not write beside it.
TEST(Font, DrawingIntoAPictureIsCutAtItsEdgesAndAtThePage) {
    GLibSession glib;
    GFontData data = TestFontData();
    // This cell ends at the page's last row and column, so reading one texel too far for bold
    // would leave the page.
    data.metrics.glyphs['z' - kFirstGlyph] = {0, 0.9f, 0.9f, 1, 1};
    TestFont font(data);
    std::vector<Argb> memory(3 * 20 * 20, 0xFF000000);
    // The picture is the middle third. The 400 pixels before and behind it catch writes beyond the
    // first and last row.
    font->target = {std::span(memory).subspan(400, 400), 20};

    // The text starts above and to the left of the picture and ends beyond its other edges, so
    // letters are cut on four sides. The call still reports success.
    EXPECT_EQ(font->DrawTextToImage({-15, -7}, 0xFFFFFFFF, "<bu>AAAAzz\nzAAAAA\nAAAAAA\nAAAAz"), GERR_OK);
    EXPECT_EQ(std::count(&memory[0], &memory[400], 0xFF000000), 400);
    EXPECT_EQ(std::count(memory.begin() + 800, memory.end(), 0xFF000000), 400);
    // The first line starts at -7 and is 12 high, so its underline lies in row 4.
    EXPECT_EQ(memory[400 + 4 * 20 + 6], 0xFFFFFFFF);  // the first line's underline
}

TEST(Font, ABadFileIsRefusedAndLeavesTheFontAsItWas) {
    GLibSession glib;
    TestFont font;
    const Bytes good = EncodeFont(TestFontData());
    const struct {
        const char* what;
        size_t offset;
        uint32_t value;
    } cases[] = {
        {"magic", 0, 0x31544E46}, {"design size", 4, 0}, {"no pages", 8, 0},
        {"missing page", 8, 2},   {"17 pages", 8, 17},
    };
    for (const auto& c : cases) {
        // Each case damages a fresh copy of the good file, so that one fault at a time is tested.
        ByteWriter bad = {good};
        bad.PatchU32(c.offset, c.value);
        EXPECT_EQ(GLib::InitFontFromFile(*font.ref.font, bad.bytes), GERR_FAIL) << c.what;
    }
    // A file that is one byte short counts as damaged too.
    EXPECT_EQ(GLib::InitFontFromFile(*font.ref.font, ByteSpan(good).first(good.size() - 1)), GERR_FAIL);
    font->DrawTextUnscaled({0, 0}, kWhite, "ok");
    // The font must still draw after all the refusals, so loading may replace nothing before the
    // whole file has been checked.
    EXPECT_EQ(DrawnLines(glib.calls), "0,0:ok");
}

// Font tools mark a character that the font lacks in many ways.
TEST(Font, AnOddGlyphIsAnEmptyCellAndTheOthersAreDrawn) {
    GLibSession glib;
    TestFont font;
    const struct {
        const char* what;
        size_t offset;
        uint32_t value;
    } cases[] = {
        {"page behind the last", 52, 1},
        {"negative page", 52, ~0u},
        {"cell off the page", 64, 0x40000000},
        {"not a number", 56, 0x7FC00000},
    };
    for (const auto& c : cases) {
        ByteWriter odd = {EncodeFont(TestFontData())};
        // The offsets lie in the record of "!". As floats the last two values are 2.0, twice the
        // page's width, and a NaN, which makes ordinary comparisons false.
        odd.PatchU32(c.offset, c.value);
        // Unlike a bad header, a bad glyph does not refuse the file: it merely loses its width,
        // and the other letters keep theirs.
        ASSERT_EQ(GLib::InitFontFromFile(*font.ref.font, odd.bytes), GERR_OK) << c.what;
        EXPECT_LT(font->GetCharSize('!').width, font->GetCharSize('a').width) << c.what;
    }
}

TEST(Font, NoDamageToAFileHarmsMeasuringOrDrawing) {
    GLibSession glib;
    const Bytes file = EncodeFont(TestFontData());
    // The header and the first two glyphs hold every kind of field; the page's texels can be anything.
    const Bytes fields(file.begin(), file.begin() + sizeof(GFontFileHeader) + 2 * sizeof(GGlyph));
    std::vector<Argb> picture(32 * 32);
    TestFont font;
    font->target = {picture, 32};

    int accepted = 0;
    ForEachDamage(fields, [&](const Bytes& damaged) {
        Bytes whole = damaged;
        // A copy of unchanged length gets the rest of the good file back, so that the damaged
        // field itself is put to the test. A shortened copy stays short.
        if (damaged.size() == fields.size()) whole.insert(whole.end(), file.begin() + fields.size(), file.end());
        // Refusing a file is a fair answer. Those that are accepted have to get through measuring
        // and both ways of drawing; there is no expected picture to compare.
        if (GLib::InitFontFromFile(*font.ref.font, whole) != GERR_OK) return;
        ++accepted;
        font->GetCharSize('!');
        font->DrawText({5, 5}, kWhite, "<ubt9> !\t!\n! ", {.flags = kTextCentred});
        font->DrawTextToImage({5, 5}, kWhite, "<ubt9> !\t!\n! ", kTextRightAligned);
    });
    // Without this the test would also pass if every file were refused and nothing drawn.
    EXPECT_GT(accepted, 0);
}

// The sweep between levels frees the pages behind the font's back; others then get their addresses.
TEST(Font, OutlivesTheSweepBetweenLevelsWithoutTouchingOthersPages) {
    GLibSession glib;
    TestFont old_font;
    // From here on old_font holds pages that no longer exist, and new_font may be given the same
    // addresses.
    Ghw::DestroyAllObjects();
    TestFont new_font;
    const int textures = GObject::LiveCount(GObjectKind::Texture);

    old_font->DrawTextUnscaled({0, 0}, kWhite, "a");
    // Neither drawing nor freeing through the old font may reach the new one's pages: a single "b"
    // is drawn, and the number of textures stays the same.
    GLib::FreeFontPages(old_font.ref.font);
    new_font->DrawTextUnscaled({0, 0}, kWhite, "b");
    EXPECT_EQ(DrawnLines(glib.calls), "0,0:b");
    EXPECT_EQ(GObject::LiveCount(GObjectKind::Texture), textures);
}

// What a glyph's cell holds: texels of opaque white, visible texels without any blue, and the sum
// of alpha as a measure of how much is covered.
struct Ink {
    int solid_white = 0, dark = 0, alpha_sum = 0;
};

Ink InkOf(const GFontData& font, char character) {
    const GGlyph& glyph = font.metrics.Glyph(character);
    Ink ink;
    // Glyph corners are fractions of the page, so they are multiplied by its side to get texels;
    // the end is exclusive.
    for (int y = glyph.v0 * kFontPageSide; y < glyph.v1 * kFontPageSide; ++y) {
        for (int x = glyph.u0 * kFontPageSide; x < glyph.u1 * kFontPageSide; ++x) {
            const Argb texel = font.pages[glyph.page][y * kFontPageSide + x];
            ink.alpha_sum += texel >> 24;
            ink.solid_white += texel == 0xFFFFFFFF;
            ink.dark += texel >> 24 != 0 && (texel & 0xFF) == 0;
        }
    }
    return ink;
}

TEST(Font, IsBakedFromATypefaceThickenedOrOutlined) {
    const auto plain = font_Bake("Liberation Sans", 16, kFontBold);
    const auto thick = font_Bake("Liberation Sans", 16, kFontBold | kFontThickened);
    const auto outlined = font_Bake("Liberation Sans", 16, kFontBold | kFontItalic | kFontOutlined);
    ASSERT_TRUE(plain && thick && outlined);

    EXPECT_NEAR(plain->metrics.LineHeight(), 12, 1);  // 43 pixels of type, a quarter as large
    EXPECT_GT(plain->metrics.Glyph('W').Width(), 2 * plain->metrics.Glyph('i').Width());
    EXPECT_EQ(plain->metrics.Glyph(255).Width(), 0);
    EXPECT_EQ(InkOf(*plain, ' ').alpha_sum, 0);
    EXPECT_GT(InkOf(*plain, 'H').solid_white, 0);
    // Plain type has no dark texels at all, so the ones counted below in the outlined font come
    // from the outline.
    EXPECT_EQ(InkOf(*plain, 'H').dark, 0);
    // Thickening must add more than half as much ink again, which edge smoothing alone would not
    // explain.
    EXPECT_GT(InkOf(*thick, 'H').alpha_sum, InkOf(*plain, 'H').alpha_sum * 3 / 2);
    EXPECT_GT(InkOf(*outlined, 'H').dark, 10);
    EXPECT_EQ(outlined->metrics.spacing, -4);
}

TEST(Font, AnUnknownFaceIsReplacedAndAnImpossibleSizeRefused) {
    GLibSession glib;
    TestFont font;
    EXPECT_EQ(font->InitFromGdi("No Such Face", 30, 0), GERR_OK);
    EXPECT_GT(GObject::LiveCount(GObjectKind::Texture), 1);  // it needs several pages
    // The sizes 0 and 500 are refused, and unlike a refused file this also drops the pages the
    // font had before, so no texture remains.
    for (const int size : {0, 500}) EXPECT_EQ(font->InitFromGdi("Liberation Sans", size, 0), GERR_NO_TYPEFACE);
    EXPECT_EQ(GObject::LiveCount(GObjectKind::Texture), 0);
    // OpenTypeface accepts no replacement and throws instead, where InitFromGdi above falls back
    // to another face.
    EXPECT_THROW(OpenTypeface({"No Such Face"}, 30), std::runtime_error) << "the sample game is laid out for its own";
}

TEST(Font, TheSampleGameHasEveryFontThatTheGameNames) {
    // The sample game is set up before the session and the fonts, which are then opened by file
    // name alone.
    const SampleGame game;
    GLibSession glib;
    // The second value is the expected height and does not always follow the number in the name:
    // Arials18.fnt is 15 high.
    const std::pair<const char*, int> fonts[] = {
        {"Arial12b.fnt", 12}, {"Arial14n.fnt", 14}, {"Arial14b.fnt", 14}, {"Arial16b.fnt", 16}, {"Arial16n.fnt", 16},
        {"Arials18.fnt", 15}, {"Arial22.fnt", 22},  {"Impac22b.fnt", 22}, {"Impac38b.fnt", 38}, {"couri20b.fnt", 20},
    };
    for (const auto& [file, line_height] : fonts) {
        FontRef font = font_Create(file);
        EXPECT_NEAR(font_CharHeight(font, 'I'), line_height, 2) << file;
        // Two letters beyond ASCII. If the font lacked them, their cells would be empty and the
        // width would fall below this limit.
        EXPECT_GT(font_Measure(font, "\xC4\xDF").width, line_height * 2 / 3) << file;
        font_Release(font);
    }
}

}  // namespace
