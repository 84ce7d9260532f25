// tests/glib/shapes/shapes_test.cpp
#include "glib/shapes/shapes.h"

#include <gtest/gtest.h>

#include <map>

#include "core/math/math.h"
#include "glib/materials/material_flags.h"
#include "platform/gfx/device.h"
#include "tests/support/glib_session.h"
#include "tests/support/test_device.h"

namespace {

using namespace test;

// Checks the flat shapes of the HUD: scaling and clipping by their numbers, drawing by its pixels.
// A Sketch opens a small screen, points the global HudScreen at its size and begins a frame; the
// test then draws, and Text turns the pixels into characters to compare with a drawing in the
// source. Where a pattern would be too coarse, tests look at single pixels or at the recorded draw
// calls. A test may narrow the clip rectangle in HudScreen, which the next Sketch replaces with a
// fresh record.
constexpr Argb kGround = 0x000040, kWhite = 0xFFFFFF, kRed = 0xFF0000;

// A small screen whose pixels are compared with a drawing in characters.
class Sketch {
public:
    explicit Sketch(GSize size) : glib(Drawing::OpenGL, size), width_(size.width) {
        math_InitSinTable();
        HudScreen = ScreenRecord::OfSize(size.width, size.height);
        glib.BeginFrame(kGround);
    }

    std::string Text() const {
        static const std::map<Argb, char> kLegend = {{kGround, '.'},  {kWhite, '#'},   {kRed, 'r'},    {0, ' '},
                                                     {0xC0C0C0, '='}, {0xA0A0A0, '|'}, {0x00FF00, 'g'}};
        std::string text;
        int count = 0;
        for (const Argb pixel : glib.Pixels()) {
            // The break comes before each row, the first included, which is why the expected
            // drawings begin with a line break.
            if (count++ % width_ == 0) text += '\n';
            // A colour that is not in the legend prints as "?", so a blended or wrong shade fails
            // the comparison.
            text += kLegend.contains(pixel) ? kLegend.at(pixel) : '?';
        }
        return text;
    }

    GLibSession glib;

private:
    int width_;
};

TEST(Shapes, VirtualUnitsScaleToTheNearestPixelAndBack) {
    constexpr ScreenRecord kScreen = ScreenRecord::OfSize(800, 600);
    EXPECT_EQ(hud_ScaleRect({512, 384, 1023, 767}, kScreen), (gfx::Rect{400, 300, 799, 599}));
    EXPECT_EQ(hud_ScaleXY({1024, 768}, kScreen), (GPoint{800, 600}));
    // One virtual unit is 0.78125 pixels here. 1.5625 becomes 2, but -1.5625 becomes -1, the
    // result of adding a half and cutting towards zero.
    EXPECT_EQ(hud_ScaleXY({2, -2}, kScreen), (GPoint{2, -1}));
    EXPECT_EQ(hud_UnscaleXY({799, 2}, kScreen), (GPoint{1023, 3}));
    EXPECT_EQ(hud_ScaleRectF({0, 0, 1, 384}, kScreen), (GRectF{0, 0, 0.78125f, 300}));
    EXPECT_EQ(hud_UnscaleXYF({400, 150}, kScreen), (GPointF{512, 192}));
}

TEST(Shapes, LinesAreCutAtTheClipRectangle) {
    const struct {
        GLine line;
        // Empty when no part of the line lies in the rectangle, whose right and bottom edges still
        // belong to it.
        std::optional<GLine> expected;
    } cases[] = {
        {{{10, 20}, {110, 70}}, {{{10, 20}, {110, 70}}}},
        {{{-5, 0}, {9, 90}}, {}},
        {{{50, 30}, {250, 41}}, {{{50, 30}, {110, 34}}}},
        {{{0, 60}, {60, 0}}, {{{10, 50}, {40, 20}}}},
        {{{0, 25}, {25, 0}}, {}},  // passes the corner by
        {{{60, 200}, {63, -100}}, {{{61, 70}, {62, 20}}}},
        {{{60, 45}, {2'000'000'060, 1'000'000'045}}, {{{60, 45}, {110, 70}}}},  // a point projected from far beside
    };
    // In the fourth row x + y stays 60, so the line enters at 10, 50 and leaves at 40, 20. In the
    // last row the products of the differences exceed 32 bits, while the right answer is simply 50
    // across and 25 down.
    for (const auto& c : cases) EXPECT_EQ(hud_ClipLine(c.line, {10, 20, 110, 70}), c.expected) << c.line.to.x;

    constexpr ScreenRecord kScreen = ScreenRecord::OfSize(800, 600);
    EXPECT_FALSE(hud_ClipLineEnd({{-9, 5}, {-1, 9}}, kScreen));
    // The start is cut here but the end is not, and moved speaks of the end alone.
    EXPECT_FALSE(hud_ClipLineEnd({{-9, 384}, {512, 384}}, kScreen)->moved);
    const ScreenLineEnd end = *hud_ClipLineEnd({{512, 384}, {2000, 384}}, kScreen);
    EXPECT_TRUE(end.moved && end.pixel == (GPoint{799, 300}));
}

TEST(Shapes, LinesFramesAndFillsStandOnTheirPixels) {
    Sketch sketch({16, 8});
    hud_DrawFilledFrame({1, 1, 6, 4}, {.fill = kRed, .edge = kWhite});
    // A fill leaves out its right and bottom edge and so covers columns 1 to 3 of row 6, while the
    // frame above includes both and reaches column 6 and row 4.
    hud_FillRect({1, 6, 4, 7}, kRed);
    // On 16 by 8 pixels a pixel is 64 by 96 virtual units, so this is column 5 in rows 6 and 7.
    hud_FillRectScaled({320, 576, 384, 768}, kWhite);
    hud_DrawLineScaled({{512, 672}, {5000, 672}}, kRed);
    HudScreen.clip = {8, 1, 13, 5};
    hud_DrawClippedLine({{7, 0}, {15, 8}}, kWhite);
    // Clipping leaves 13, 1 alone, and the drawing shows bare ground there: a line of no length
    // draws nothing.
    hud_DrawClippedLine({{13, 1}, {20, 1}}, kWhite);  // a single point is left
    hud_DrawClippedLineAlpha({{0, 5}, {9, 5}}, kRed, 0xFF);
    EXPECT_EQ(sketch.Text(), R"(
................
.######.#.......
.#rrrr#..#......
.#rrrr#...#.....
.######....#....
........rr..#...
.rrr.#..........
.....#..rrrrrrrr)");

    hud_DrawClippedLineAlpha({{10, 1}, {12, 1}}, kWhite, 0x80);
    // Half of white over the ground 0x000040 gives 0x80 in red and green and 0xA0 in blue.
    EXPECT_LE(ColorDistance(sketch.glib.Pixel(11, 1), 0x8080A0), 1);
}

TEST(Shapes, ACircleIsFilledBySpansAndOutlinedBySegments) {
    Sketch sketch({20, 9});
    // A circle given one colour draws that part alone: this one has no outline, and the next has
    // no fill.
    hud_DrawCircle({.centre = {4, 4}, .radius = 4, .fill_color = kRed});
    hud_DrawCircle({.centre = {14, 4}, .radius = 3, .outline_color = kWhite});
    EXPECT_EQ(sketch.Text(), R"(
....................
..rrrrr......###....
.rrrrrrr....#...#...
rrrrrrrrr..#.....#..
rrrrrrrrr..#.....#..
rrrrrrrrr..#.....#..
.rrrrrrr....#...#...
..rrrrr......###....
....................)");
}

TEST(Shapes, ARingIsSolidInItsBandAndFadesWithinAPixel) {
    Sketch sketch({64, 64});
    hud_DrawRing({.centre = {32, 32},
                  .radius = 20,
                  .width = 6,
                  .inner_color = 0xFF000000 | kRed,
                  .color = 0xFFFFFFFF,
                  .scale_x = 0.5f},
                 kMatNoDepth);
    // The band is 6 wide around radius 20, so it runs from 17 to 23: 16 below the centre is still
    // red and 24 is ground. Sideways scale_x halves these distances, which puts the band's middle
    // at 10. The points keep away from the borders, where colours fade.
    const std::pair<GPoint, Argb> expected[] = {{{32, 32}, kRed},   {{32, 48}, kRed},    {{32, 51}, kWhite},
                                                {{32, 53}, kWhite}, {{32, 56}, kGround}, {{32, 12}, kWhite},
                                                {{42, 32}, kWhite}, {{22, 32}, kWhite},  {{44, 32}, kGround}};
    for (const auto& [at, color] : expected) EXPECT_EQ(sketch.glib.Pixel(at.x, at.y), color) << at.x << ", " << at.y;
}

TEST(Shapes, ARingHasFourToNinetyFiveSegments) {
    GLibSession glib;
    for (const auto& [radius, segments] : {std::pair{1.0f, 4}, {10, 41}, {100, 95}}) {
        hud_DrawRing({.radius = radius, .width = 2}, 0);
        // The number of segments follows the radius between the two limits, and each segment takes
        // six primitives.
        EXPECT_EQ(glib.calls.draws.back().prim_count, 6 * segments);
    }
}

TEST(Shapes, AGaugeFillsByItsValueFromTheViewportsCorner) {
    Sketch sketch({17, 15});
    // The viewport starts one pixel to the right, so the strip of ground at the left shows that
    // the gauge counts from the viewport and not from the screen.
    sketch.glib.Device().SetViewport({1, 0, 16, 15});
    hud_DrawGauge({.at = {0, 0}, .size = {10, 1}}, 50);
    // Above 100 the bar turns red and runs past the mark that full_length sets at 5, covering it
    // in the bar's own rows.
    hud_DrawGauge({.at = {0, 7}, .size = {10, 2}, .full_length = 5}, 140);
    sketch.glib.Device().SetViewport({0, 0, 17, 15});
    EXPECT_EQ(sketch.Text(),
              "\n"
              ".                \n"
              ". ============== \n"
              ". =            = \n"
              ". = gggggg     = \n"
              ". =            = \n"
              ". ============== \n"
              ".                \n"
              ".                \n"
              ". ============== \n"
              ". =      |     = \n"
              ". = rrrrrrr    = \n"
              ". = rrrrrrr    = \n"
              ". =      |     = \n"
              ". =======|====== \n"
              ".                ");
}

TEST(Shapes, SevenSegmentsShowThreeDigitsWithoutALeadingZero) {
    Sketch sketch({30, 7});
    // A place is 5 pixels wide for a digit of size 3. The 7 comes out as an empty place, a 0 and a
    // 7: only the first of three digits is dropped when it is zero.
    hud_DrawSevenSegment({0, 0}, {3, 6}, 7);
    // Just the last three digits fit, so 1245 reads 245.
    hud_DrawSevenSegment({15, 0}, {3, 6}, 1245);
    EXPECT_EQ(sketch.Text(), R"(
......###..###..###.......###.
.....#..#....#....#.#..#.#....
.....#..#....#....#.#..#.#....
.....#..#....#..###.####.####.
.....#..#....#.#.......#....#.
.....#..#....#.#.......#....#.
.....####....#.####....#..###.)");
}

}  // namespace
