// tests/glib/shapes/panel_box_test.cpp
#include "glib/shapes/panel_box.h"

#include <gtest/gtest.h>

#include "glib/points.h"
#include "tests/support/glib_session.h"
#include "tests/support/scratch_folder.h"
#include "tests/support/test_device.h"
#include "tools/picture.h"

namespace {

using namespace test;

// Draws panel boxes on a screen of 240 by 140 and checks single pixels. The fixture writes small
// pictures into a scratch folder; a test then builds a box from them with box_Create, draws it
// after BeginFrame and reads the screen back. The frame picture is a grid of four by four cells,
// 32 pixels each, and CellColor counts columns in red and rows in green, so a pixel tells which
// cell it came from.
constexpr Argb CellColor(int column, int row) { return 0xFF000020 | (column + 1) * 40 << 16 | (row + 1) * 40 << 8; }

class PanelBoxes : public testing::Test {
protected:
    PanelBoxes() {
        folder.Put("frame.tga",
                   EncodeTga(Picture(128, 128).Paint([](int x, int y) { return CellColor(x / 32, y / 32); })));
        folder.Put("red.tga", EncodeTga(Picture(128, 128, 0xFFC00000)));
        // Two columns, the even one bright and the odd one half as bright, so that a shift of one
        // pixel swaps them.
        folder.Put("stripes.tga",
                   EncodeTga(Picture(2, 2).Paint([](int x, int) { return x ? 0xFF404040 : 0xFF808080; })));
        folder.Put("wide.tga", EncodeTga(Picture(8, 2, 0xFF0000FF)));
        folder.Put("tiny.tga", EncodeTga(Picture(3, 8)));
    }
    // Named boxes outlive a test. The body runs before the members are destroyed, so the boxes let
    // go of their textures while the session still exists.
    ~PanelBoxes() override { box_FreeAll(); }

    void ExpectPixels(std::initializer_list<std::pair<GPoint, Argb>> expected) const {
        const std::vector<uint32_t> pixels = glib.Pixels();
        for (const auto& [at, color] : expected) {
            // 240 is the width given to the session below and must change with it. A distance of 1
            // leaves room for rounding.
            EXPECT_LE(ColorDistance(pixels[at.y * 240 + at.x], color & 0xFFFFFF), 1) << at.x << ", " << at.y;
        }
    }

    ScratchFolder folder;
    GLibSession glib{Drawing::OpenGL, {240, 140}};
};

TEST_F(PanelBoxes, CornersKeepTheirSizeAndEdgesStretchBetweenThem) {
    PanelBox* box = box_Add("stdbox");
    ASSERT_TRUE(box_Create(box, {"frame.tga"}, BoxCentre::kTiled));
    glib.BeginFrame();
    // The name is found in another case than it was added with. Corners are 32 pixels wide, so the
    // left one ends before 42 and the right one starts at 210 - 32 = 178. The bottom row starts at
    // 110 - 32 = 78 and is 28.8 high, so 106 is its last line.
    box_Draw(box_Find("STDBOX"), {10, 10, 210, 110}, {});
    ExpectPixels({{{9, 10}, 0},
                  {{10, 10}, CellColor(0, 0)},
                  {{41, 41}, CellColor(0, 0)},
                  {{42, 10}, CellColor(1, 0)},
                  {{178, 10}, CellColor(2, 0)},
                  {{209, 41}, CellColor(2, 0)},
                  {{210, 41}, 0},
                  {{10, 42}, CellColor(0, 1)},
                  {{100, 60}, CellColor(3, 0)},
                  {{178, 60}, CellColor(2, 1)},
                  {{10, 78}, CellColor(0, 2)},
                  {{100, 106}, CellColor(1, 2)},
                  {{209, 106}, CellColor(2, 2)},
                  {{100, 107}, 0}});  // the bottom row shows nine tenths
}

TEST_F(PanelBoxes, ATitleBarAScaleAndAStretchedCentre) {
    PanelBox box;
    ASSERT_TRUE(box_Create(&box, {"frame.tga"}, BoxCentre::kStretched));
    glib.BeginFrame();
    // At half scale a corner takes 16 pixels. The title bar uses the picture's last row: its
    // middle runs from 16 to 16 + 50 = 66, its right end to 82, and the plain top edge follows.
    box_Draw(&box, {0, 0, 200, 100}, {.title_width = 50, .scale = 0.5f});
    ExpectPixels({{{15, 5}, CellColor(0, 3)},
                  {{16, 5}, CellColor(1, 3)},
                  {{64, 5}, CellColor(1, 3)},
                  {{66, 5}, CellColor(2, 3)},
                  {{82, 5}, CellColor(1, 0)},
                  {{184, 5}, CellColor(2, 0)},
                  {{16, 16}, CellColor(1, 1)}});
}

TEST_F(PanelBoxes, TheTileLiesOnTheScreenAndThePictureKeepsItsShape) {
    PanelBox* box = box_Add("fancy");
    ASSERT_TRUE(box_Create(box, {"red.tga", "stripes.tga", "wide.tga"}, BoxCentre::kTiled));
    glib.BeginFrame();
    box_Draw(box, {1, 0, 153, 140}, {});  // the centre is 120 x 92, so the picture 120 x 30
    ExpectPixels({{{60, 5}, 0xC00000},
                  {{61, 5}, 0x600000},
                  {{70, 54}, 0xBF0000},
                  {{70, 55}, 0xBF0050},
                  {{70, 84}, 0xBF0050},
                  {{70, 85}, 0xBF0000}});
}

// Textures are shared by name, so whatever a rebuilt box kept would come back in place of the new picture.
TEST_F(PanelBoxes, ARebuiltBoxShowsItsNewPicturesAndFreeingLeavesNothing) {
    const int objects = GObject::LiveCount();
    PanelBox* box = box_Add("tips");
    box_Create(box, {"frame.tga", "stripes.tga", "wide.tga"}, BoxCentre::kTiled);
    box_Create(box, {"red.tga"}, BoxCentre::kTiled);
    // Four objects belong to the second build alone; anything kept from the first, with its three
    // pictures, would raise the count.
    EXPECT_EQ(GObject::LiveCount(), objects + 4);
    glib.BeginFrame();
    box_Draw(box, {0, 0, 200, 100}, {});
    ExpectPixels({{{100, 50}, 0xBF0000}});

    for (const char* file : {"tiny.tga", "missing.tga"})
        EXPECT_FALSE(box_Create(box_Add(file), {file}, BoxCentre::kTiled));
    // Counting starts at 3 because "tips" and the two boxes that failed to build each hold a
    // place: a failed box_Create does not give it back.
    for (int i = 3; i < kMaxPanelBoxes; ++i) EXPECT_NE(box_Add("more"), nullptr);
    EXPECT_EQ(box_Add("one too many"), nullptr);

    box_FreeAll();
    EXPECT_EQ(box_Find("tips"), nullptr);
    EXPECT_EQ(GObject::LiveCount(), objects);
}

}  // namespace
